/*
 * Runs reward adverts from the player's tap to the server's confirmation, with a pause between two
 * of them. playAdReward() notes what the advert is for, and onPlayAd() asks the server for
 * permission. AdStartRspd() keeps the returned id and starts the video, and onReward() reports it
 * with the noted data and starts the pause. These steps share adType, fightId and adId, so a new
 * advert must not overwrite them while a request is pending. The SDK reports its progress through
 * events, which also keep isAdLoaded up to date.
 */
#include "client/account/game_ad_manager.h"

#include <algorithm>

#include "client/account/sdk_manager.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/net/net_manager.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/msg_box_view.h"
#include "client/ui/ui_window_manager.h"

using SdkEvent = GameEventType::SDKEvent;

static constexpr Parameter secondsBetweenVideos{10035};

static const TextId noVideo = 95001, nextVideo = 95002;

std::string GameAdManager::NameOf(EAdType type) {
    static const char* const names[] = {"",
                                        "FreeChest",
                                        "GoldCar",
                                        "FightReward",
                                        "ChestSpeedUp",
                                        "ChestOpen",
                                        "AdChest",
                                        "AdCupProtect",
                                        "AdRankProtect",
                                        "ChestFullOpen",
                                        "ChestFullReplace",
                                        "LotteryRefreshCommon",
                                        "LotteryRefreshHigh",
                                        "TaskRefresh",
                                        "ExpeditionRefresh",
                                        "ShopCardRefresh"};
    // The position in the table is the value of the enum, so 4 gives "ChestSpeedUp". Entry 0 is a
    // filler, and values outside 1 to 15 give an empty string instead of reading past the table. A
    // new type needs its name at the matching position and a higher limit here.
    const int index = static_cast<int>(type);
    return index >= 1 && index <= 15 ? names[index] : "";
}

void GameAdManager::AddListeners() {
    m_listening.to(SdkEvent::RewardAdReady, this, &GameAdManager::onRewardAdReady);
    m_listening.to(SdkEvent::RewardAdPlayStart, this, &GameAdManager::onRewardAdPlayStart);
    m_listening.to(SdkEvent::RewardAdPlayEnd, this, &GameAdManager::onRewardAdPlayEnd);
    m_listening.to(SdkEvent::RewardAdPlayFailed, this, &GameAdManager::onRewardAdPlayFailed);
    m_listening.to(SdkEvent::RewardAdClosed, this, &GameAdManager::onRewardAdClosed);
    m_listening.to(SdkEvent::Reward, this, &GameAdManager::onReward);
    m_listening.to(SdkEvent::PlayAd, this, &GameAdManager::onPlayAd);
    m_listening.to(SdkEvent::ShowLoadTips, this, &GameAdManager::onShowLoadTips);
    m_listening.to(this, &GameAdManager::AdStartRspd);
    m_listening.to(this, &GameAdManager::AdEndRspd);
}

void GameAdManager::playAdReward(EAdType type, int fight) {
    // During the pause, the tap shows the remaining seconds and changes nothing else.
    if (cooltime > 0) return ShowCoolTime();
    // An advert is about to start, and its reward needs the data below.
    if (NetManager::inst().MustWaitFor(CG_Ad_Start_Rqst::wCmd)) return;
    // Both values are stored before the branch, because onPlayAd() may run later, on the PlayAd
    // event, and has no other source for the type.
    adType = type;
    fightId = std::to_string(fight);
    if (isAdLoaded)
        onPlayAd();
    else
        SDKManager::inst().CheckAdLoad();
}

void GameAdManager::onPlayAd() {
    // The video doesn't start here. The server first has to answer with an id, without which the
    // reward couldn't be claimed.
    CG_Ad_Start_Rqst{.adType = adType}.Send(2);
}

void GameAdManager::AdStartRspd(const GC_Ad_Start_Rspd& reply) {
    // After a refusal, no video starts and the earlier id stays untouched.
    if (reply.errorCode != 0) return;
    adId = reply.adId;
    SDKManager::inst().PlayAds(reply.adType);
}

void GameAdManager::onReward() {
    // Sent when the SDK grants the reward, not when the video ends or closes, so an advert that is
    // broken off claims nothing. The multiple is read at this moment, whereas type, id and fight
    // were noted earlier.
    CG_Ad_End_Rqst{.adType = adType,
                   .adId = adId,
                   .fightId = fightId,
                   .multiple = PvpDataProxy::inst().Multiple,
                   .chestIdx = chestIndex}
        .Send(0);
    // Stop the old countdown before starting a new one. Two running at once would both lower
    // cooltime, and the pause would pass twice as fast. cooltime must be set first too, since the
    // routine ends at once if it finds 0.
    dis.stop();
    cooltime = valueOf(secondsBetweenVideos);
    dis = engine::startRoutine(CoolDown());
}

void GameAdManager::AdEndRspd(const GC_Ad_End_Rspd& reply) {
    // On an error, the id is kept and the player sees the server's message. It is cleared only
    // after a success.
    if (reply.errorCode != 0) return FloatTipsController::inst().ShowRefusal(reply.message);
    adId.clear();
}

// Counts the seconds down, also in the message box if it shows them.
engine::Routine GameAdManager::CoolDown() {
    while (cooltime > 0) {
        // The number drops before the wait, not after it. Starting from 3, the routine goes to 2,
        // 1 and 0 with a second after each, and then closes the box. New adverts are possible as
        // soon as 0 is reached, one second before that.
        --cooltime;
        const bool isShown = MsgBoxController::inst().box.flag == E_MsgFlag::NextAdvert;
        // The flag describes the last box requested, even if it is closed by now. Without the
        // second check, a box that the player has dismissed would pop up again each second.
        if (isShown && uiWindowManager::inst().IsAlreadyShowed<MsgBoxView>()) ShowCoolTime();
        co_await engine::Seconds(1);
    }
    // Passing the flag limits this to the countdown box, so another message that has taken its
    // place stays open.
    MsgBoxController::inst().CloseMsgBox(E_MsgFlag::NextAdvert);
}

void GameAdManager::ShowCoolTime() {
    // CoolDown() calls this again each second to renew the number in the text. The flag is how it
    // recognises the box as its own, so keep the two in step.
    MsgBoxController::inst().ShowMsgBox({.content = nextVideo(cooltime),
                                         .btnText = MsgBoxContent::ok,
                                         .okBtnClick = [] {},  // without it, the box would have no buttons
                                         .cancelBtnText = MsgBoxContent::cancel,
                                         .flag = E_MsgFlag::NextAdvert});
}

void GameAdManager::onShowLoadTips() {
    MsgBoxController::inst().ShowMsgBox({.content = noVideo, .btnText = MsgBoxContent::ok, .allCancel = true});
}

void GameAdManager::onRewardAdReady() {
    // Lets the next playAdReward() ask the server directly, without CheckAdLoad().
    isAdLoaded = true;
}
void GameAdManager::onRewardAdPlayStart() {
    Logger::info("广告播放开始");
}
void GameAdManager::onRewardAdPlayEnd() {
    // A loaded video serves once. End, closing and failure each reset the flag, since a video that
    // fails or is closed early may not report an end, and the next tap then checks for a new one.
    isAdLoaded = false;
    Logger::info("广告播放结束");
}
void GameAdManager::onRewardAdClosed() {
    isAdLoaded = false;
    Logger::info("广告关闭");
}
void GameAdManager::onRewardAdPlayFailed(const std::string&) {
    isAdLoaded = false;
    Logger::info("广告播放失败");
}
