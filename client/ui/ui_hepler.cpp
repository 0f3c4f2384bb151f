/*
 * Helpers that windows and scripts share: paths of icons from config rows, texts, durations and
 * buttons with a waiting time. Most are lookups without state, and many give an empty string for
 * an unknown id. The waiting buttons do have state: SetBtnClickRemainTime() enters them in one
 * map, and OneSecondUpdate() counts them down with the game's second event until it enables them
 * again.
 */
#include "client/ui/ui_hepler.h"

#include <map>

#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/language_config.h"
#include "client/config/rank_config.h"
#include "client/config/skill_config.h"
#include "client/config/string_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/reward_detail_controller.h"
#include "engine/base/format.h"
#include "engine/device/device.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/loader.h"
#include "engine/toolkit/text_field.h"

// Stand in for avatars and frames that have no config row.
static constexpr Parameter standardAvatar{40001}, standardFrame{132};

std::string UIHepler::GetRnakIcon(int level) {
    const Rankconfig* row = RankconfigManager::Instance().GetConfig(level);
    return row ? "RankIcon/" + row->resource : "";
}

std::string UIHepler::GetMainRankIcon(int rank) {
    const Rankconfig* row = RankconfigManager::Instance().GetConfig(rank);
    return row ? "MainRankIcon/" + row->resource : "";
}

std::string UIHepler::GetPathById(int itemId) {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId);
    // An unknown item counts as NONE and gets no folder, like the types without a case.
    switch (row ? row->type : E_ItemType::NONE) {
        case E_ItemType::CHEST:
            return "Chest/";
        case E_ItemType::HERO:
            return "HeroCard/";
        case E_ItemType::HEAD_PORTRAIT:
            return "headicon/";
        default:
            return {};
    }
}

std::string UIHepler::GetItemSmallIcon(int itemId) {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId);
    // Checks the row itself, as GetPathById() can't tell an unknown item from one without a
    // folder. A hero with the icon "a" gives "HeroCard/a".
    return row ? GetPathById(itemId) + row->icon_small : "";
}

std::string UIHepler::GetItemBigIcon(int itemId) {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId);
    return row ? GetPathById(itemId) + row->icon_atlas : "";
}

std::string UIHepler::GetChestOpenIcon(int itemId) {
    const giftconfig* row = giftconfigManager::Instance().GetConfig(itemId);
    return row ? "Chest/" + row->icon_atlas : "";
}

std::string UIHepler::GetHeroBannerIcon(int itemId) {
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(itemId);
    return row ? "HeroBanner/" + row->resource2 : "";
}

std::string UIHepler::GetShopIcon(int shopId) {
    const ShopConfig* row = ShopConfigManager::Instance().GetConfig(shopId);
    return row ? "Shop/" + row->icon_atlas : "";
}

std::string UIHepler::GetChestModelPath(int chestId) {
    const chestConfig* row = ChestconfigManager::Instance().GetConfig(chestId);
    // Unlike the icons, an unknown chest gets a usable path, "Box/Chest_Golden".
    return "Box/" + (row ? row->resource : "Chest_Golden");
}

std::string UIHepler::GetSkillIconPath(int skillId) {
    const std::string folder = "Textures/SkillPieces/";
    if (const SkillConfig* row = SkillInfoConfigManager::Instance().GetConfig(skillId)) return folder + row->icon;
    static const char* const colours[] = {"UniversalChip", "ClasicGreenChip", "ClasicRedChip", "ClasicBlueChip",
                                          "ClasicYealowChip"};
    // The ids 0 to 4 stand for general chips if they have no config row: 2 gives
    // "Textures/SkillPieces/ClasicRedChip". Another unknown id gives an empty string.
    return skillId >= 0 && skillId <= 4 ? folder + colours[skillId] : "";
}

std::string UIHepler::GetGuildBadgePath(std::string_view id) {
    // Accept only digits, because the id comes from other players and becomes part of a path.
    const bool isNumber = !id.empty() && id.find_first_not_of("0123456789") == std::string_view::npos;
    return isNumber ? "GuildBadge/ico_flag_" + std::string(id) : "";
}

std::string UIHepler::GetTalentIcon(int id) {
    const TalentConfig* row = TalentConfigManager::Instance().GetConfig(id);
    return row ? "Talent/" + row->icon : "";
}

std::string UIHepler::GetPowerIcon(int power) {
    static const std::map<int, int> badges = {{1, 0}, {2, 0},  {3, 0},  {4, 3},  {5, 3},  {6, 3},
                                              {8, 4}, {10, 4}, {12, 4}, {15, 5}, {18, 6}, {22, 7}};
    const auto badge = badges.find(power);
    // Pads the number to two digits: power 12 gives level_04. A power missing from the table, such
    // as 7, gives level_08.
    return engine::format("ui://common/level_{0:00}", badge == badges.end() ? 8 : badge->second);
}

std::string UIHepler::CoinSourceIcon(ECoinSource source) {
    switch (source) {
        case ECoinSource::Subscription:
            return "ui://common/source_subscription";
        case ECoinSource::Talent:
            return "ui://common/source_talent";
        case ECoinSource::WinningStreak:
            return "ui://common/source_streak";
        case ECoinSource::MachDamage:
            return "ui://common/source_damage";
        // Sources without an icon of their own, such as FightWin and Base, share this one.
        default:
            return "ui://common/source_fight";
    }
}

int UIHepler::CheckAvatarIconId(int avatarId) {
    return HeadPortraitConfigManager::Instance().GetConfig(avatarId) ? avatarId : valueOf(standardAvatar);
}

int UIHepler::CheckAvatarFrameIconId(int avatarFrameId) {
    // Frames are looked up in the same table as avatars.
    return HeadPortraitConfigManager::Instance().GetConfig(avatarFrameId) ? avatarFrameId : valueOf(standardFrame);
}

void UIHepler::SetAvatarAndFrame(ui::Button* btn, int avatarId, int avatarFrameId) {
    auto* icon = btn->child<ui::Loader>("headIcon");
    auto* frame = btn->child<ui::Loader>("headFrame");
    // If one of the two is missing, the other stays unchanged too.
    if (!icon || !frame) return;
    icon->setUrl(GetAvatarIcon(avatarId));
    frame->setUrl(GetAvatarFrameIcon(avatarFrameId));
}

void UIHepler::ShowRedPoint(ui::Switch<> shown, ui::Component* point, int count, int from) {
    // `from` is the lowest count that shows the point: with 1, a count of 0 hides it. The number
    // is written even while the point is hidden.
    shown.show(count >= from);
    if (auto* text = point->child<ui::TextField>("count")) text->setText(std::to_string(count));
}

std::string UIHepler::GetString(std::string_view key) {
    return StrConfigManager::Translate(key);
}

std::string UIHepler::GetString(int id) {
    return stringTableconfigManager::Instance().GetString(id);
}

static const TextId wonFights = 100301, subscription = 100302, talents = 100303, mine = 100304, mineSize = 100305,
                    winningStreak = 100306, damageDone = 100307;

// The reward details use the result as a format and fill in the amount, such as "+50".
std::string UIHepler::CoinSourceText(ECoinSource source) {
    switch (source) {
        case ECoinSource::FightWin:
            return wonFights;
        case ECoinSource::Subscription:
            return subscription;
        case ECoinSource::Talent:
            return talents;
        case ECoinSource::Base:
            return mine;
        case ECoinSource::BaseLimit:
            return mineSize;
        case ECoinSource::WinningStreak:
            return winningStreak;
        case ECoinSource::MachDamage:
            return damageDone;
    }
    // Can be reached, because ShowRewardDetail() casts numbers from a text to ECoinSource without
    // checking them.
    return GetString(0);
}

std::string UIHepler::GetUnitSizeByByte(int size) {
    return Helper::GetUnitSizeByByte(size);
}

std::array<int, 4> UIHepler::GetTimeFormatValue(int time) {
    if (time < 1) return {};
    // Days, hours, minutes and seconds: 93784 gives 1, 2, 3, 4.
    return {time / 86400, time % 86400 / 3600, time % 3600 / 60, time % 60};
}

// Must keep the order of the values from GetTimeFormatValue(): days, hours, minutes, seconds.
static const TextId timeUnits[] = {10010, 10007, 10008, 10009};  // "{0}d" and so on

std::string UIHepler::GetTimeStr(int time, int maxUnitCount) {
    const std::array<int, 4> values = GetTimeFormatValue(time);
    // Starts at the largest unit that isn't 0. A time below 1 has none, so the text stays empty.
    size_t unit = 0;
    while (unit < 4 && values[unit] < 1) ++unit;
    std::string text;
    // Shows at least one unit, even if maxUnitCount is 0. With 2, 3660 seconds give 1 hour and 1
    // minute, but 3605 give only the hour: its minutes are 0, and the seconds no longer fit.
    for (int shown = 0; unit < 4 && (shown == 0 || shown < maxUnitCount); ++unit, ++shown) {
        // A 0 may stand between other values, but not at the end.
        if (shown > 0 && shown == maxUnitCount - 1 && values[unit] == 0) break;
        text += timeUnits[unit](values[unit]);
    }
    return text;
}

// A button that is disabled for some seconds.
struct BtnClickRemainTime {
    // The button and its text may be destroyed during the wait, so both references are checked
    // before use.
    engine::Ref<ui::Button> btn;
    engine::Ref<ui::TextField> txt;
    // The text from before the countdown, put back at the end.
    std::string originalTxt;
    int remainTime = 0;
    std::function<void()> callBack;
};

// The key is only an address. A new button may get the address of a destroyed one, so the entry's
// `btn` tells whether the entry still holds.
static std::map<ui::Button*, BtnClickRemainTime>& coolDowns() {
    static std::map<ui::Button*, BtnClickRemainTime> all;
    return all;
}

void UIHepler::OpenPage(const std::string& address) {
    static const TextId opensInABrowser = 500009;
    // An empty address does nothing. If no browser opens, the tip shows the address instead.
    if (!address.empty() && !engine::Device::openInBrowser(address))
        FloatTipsController::inst().ShowTips(opensInABrowser(address));
}

void UIHepler::SetBtnClickRemainTime(ui::Button* btn, ui::TextField* txt, int time, std::function<void()> callBack) {
    // A static variable is initialised once, so the handler is added at the first call and not
    // again for each button.
    static const bool isListening = [] {
        EventCtrl::inst().AddHandler<>(GameEventType::TIME_KEEPING_SECOND_EVENT, engine::Action<>(&OneSecondUpdate));
        return true;
    }();
    (void)isListening;
    const auto [entry, isNew] = coolDowns().try_emplace(btn);
    BtnClickRemainTime& button = entry->second;
    // A button that is already waiting shows the countdown, which must not be saved as its
    // original text. A new call for it only replaces the time and the callback.
    if (isNew || !button.btn) button.originalTxt = txt->text();
    button.btn = btn;
    button.txt = txt;
    button.remainTime = time;
    button.callBack = std::move(callBack);
    btn->setEnabled(false);
    txt->setText(GetTimeStr(time, 2));
}

void UIHepler::OneSecondUpdate() {
    // Callbacks run after the loop, because one may call SetBtnClickRemainTime() and so change the
    // map or restart the button whose entry is just being removed.
    std::vector<std::function<void()>> finished;
    for (auto entry = coolDowns().begin(); entry != coolDowns().end();) {
        BtnClickRemainTime& button = entry->second;
        // With a remaining time of 3, the next events show 2, 1 and 0, and the fourth ends the
        // wait.
        if (button.btn && button.txt && --button.remainTime >= 0) {
            button.txt->setText(TimeUtils::SecondsToTimeString(button.remainTime));
            ++entry;
            continue;
        }
        // Also reached when the button or the text is gone. The one that is left is restored.
        if (button.btn) button.btn->setEnabled(true);
        if (button.txt) button.txt->setText(button.originalTxt);
        // The callback is dropped if its button no longer exists.
        if (button.btn && button.callBack) finished.push_back(std::move(button.callBack));
        // erase() returns the next entry, so the loop advances without touching the removed one.
        entry = coolDowns().erase(entry);
    }
    for (const std::function<void()>& callBack : finished) callBack();
}

void UIHepler::SetGTextFlash(ui::TextField* text, bool isFlash) {
    text->setFlashing(isFlash);
}

// One name serves both overloads for scripts: a number is taken as an id, anything else as a key.
OFFER_AS("UIHepler::GetString", [](const engine::ScriptValue& text) {
    const auto id = text.asOptional<int>();
    return id ? UIHepler::GetString(*id) : UIHepler::GetString(text.as<std::string>());
});
OFFER(UIHepler::GetRnakIcon);
OFFER(UIHepler::GetMainRankIcon);
OFFER(UIHepler::GetPathById);
OFFER(UIHepler::GetItemSmallIcon);
OFFER(UIHepler::GetItemBigIcon);
OFFER(UIHepler::GetChestOpenIcon);
OFFER(UIHepler::GetHeroBannerIcon);
OFFER(UIHepler::GetShopIcon);
OFFER(UIHepler::GetChestModelPath);
OFFER(UIHepler::GetSkillIconPath);
OFFER(UIHepler::GetGuildBadgePath);
OFFER(UIHepler::GetTalentIcon);
OFFER(UIHepler::GetPowerIcon);
OFFER(UIHepler::CoinSourceIcon);
OFFER(UIHepler::CoinSourceText);
OFFER(UIHepler::CheckAvatarIconId);
OFFER(UIHepler::CheckAvatarFrameIconId);
OFFER(UIHepler::GetAvatarIcon);
OFFER(UIHepler::GetAvatarFrameIcon);
OFFER_AS("UIHepler::GetTimeFormatValue", [](int time) {
    const std::array<int, 4> parts = UIHepler::GetTimeFormatValue(time);
    // Scripts get the four values as a vector instead of a fixed array.
    return std::vector<int>(parts.begin(), parts.end());
});
OFFER(UIHepler::GetUnitSizeByByte);
OFFER(UIHepler::GetTimeStr);
OFFER(UIHepler::SetGTextFlash);
OFFER(UIHepler::SetBtnClickRemainTime);
