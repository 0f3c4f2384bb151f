/*
 * Shows the guild's card requests and the week's donation rewards, and lets the player give cards
 * or ask for them. GuildProxy holds the data: when a new list arrives, RefreshUI is called through
 * GuildSys, and SetInfo merges the list into m_rows before it draws. Taps go the other way, as
 * requests to GuildProxy, and the rows change when its data does. Between replies, a one-second
 * event keeps the ages and the request button current. The hero picked for a request is kept in
 * GuildSys.
 */
#include "client/guild/guild_donation_view.h"

#include <algorithm>
#include <utility>

#include "client/account/account_prox.h"
#include "client/config/hero_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/guild/guild_window_helpers.h"
#include "client/guild/score_detail_view.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/scene/routine.h"

REGISTER_WINDOW(GuildDonationView, Layer::Result);
REGISTER_WINDOW(GuildDonateRqstView, Layer::Result);
REGISTER_WINDOW(GuildDonateTipView, Layer::Result);

static const TextId nextRequest = 60010, youLabel = 60011, donationLimitReached = 91003, noCardToGive = 91005;

static constexpr Parameter plainCards{40012}, rareCards{40013}, dailyPoints{50328};

// ---- Requests of the members

void GuildDonationView::OnInit() {
    Guild::UI_Guild_DonationUI& view = *mContentPane();
    const auto explain = [] { uiWindowManager::inst().ShowWindow<GuildDonateTipView>(); };
    CloseBy({view.m_close, view.m_retipbg});
    view.m_tipBtn->onClick.set(explain);
    view.m_bg0di->onClick.set(explain);
    view.m_createBtn->onClick.set({this, &GuildDonationView::AskForCards});
}

void GuildDonationView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &GuildDonationView::UpdateTime);
}

void GuildDonationView::RefreshUI() {
    PATCHABLE(GuildDonationView::RefreshUI);
    SetInfo();
}

void GuildDonationView::SetInfo() {
    PATCHABLE(GuildDonationView::SetInfo);
    Guild::UI_Guild_DonationUI& view = *mContentPane();
    // Must run first: the list, the sign for an empty list and the ages below are all drawn from
    // m_rows.
    KeepPlaces();
    view.m_donationList->show(m_rows.size(), this, &GuildDonationView::DonationRender);
    view.m_norecordCon.show(m_rows.empty());
    UpdateTime();
    ShowWeek();
}

static int secondsSince(int serverTime) {
    // The clamp keeps an age from being negative if madeAt is slightly ahead of the server time
    // known here.
    return std::max(static_cast<int>(TimeUtils::ServerTime()) - serverTime, 0);
}

// Shows how old the requests are, and whether the player can make the next one.
void GuildDonationView::UpdateTime() {
    PATCHABLE(GuildDonationView::UpdateTime);
    const Guild::UI_Guild_DonationUI& view = *mContentPane();
    view.m_createBtn->setGreyed(GuildProxy::inst().SecondsToNextRequest() > 0);
    // The index moves on for every request, even if the list has no row object for it at the
    // moment, so that texts and requests stay in step.
    for (int index = 0; const Row& request : m_rows)
        if (const auto* row = view.m_donationList->row<Guild::UI_donationRqstItem>(index++))
            row->m_item_time->setText(ChangeTimeTo(secondsSince(request.madeAt)));
}

// Updates the rows without moving any, because the player might be about to tap one. Rows of completed requests stay
// until the window closes.
void GuildDonationView::KeepPlaces() {
    PATCHABLE(GuildDonationView::KeepPlaces);
    const GC_Guild_DonateList_Rspd& list = GuildProxy::inst().DonateList;
    // A copy, because matched requests are erased from it below and the proxy's list has to stay
    // whole.
    std::vector<GuildDonateData> open = list.donateList;
    for (Row& row : m_rows) {
        const auto updated = std::ranges::find(open, row.request.requestId, &GuildDonateData::requestId);
        row.isOver = updated == open.end();
        if (row.isOver) {
            // A request that is missing from the new list counts as completed, so its bar is drawn
            // full whatever the last known count was.
            row.request.donateItemCount = row.request.requestItemCount;
            continue;
        }
        // Copy before erasing, because the erase invalidates the iterator. madeAt keeps its first
        // value.
        row.request = *updated;
        open.erase(updated);
    }
    // What is left in the copy is new and goes to the end. requestTime is used as an age in
    // seconds: with a timestamp of 1000 and an age of 120, madeAt is 880, and at server time 1060
    // the row shows 180 seconds.
    for (const GuildDonateData& request : open) m_rows.push_back({request, list.timestamp - request.requestTime});
}

void GuildDonationView::ShowWeek() {
    PATCHABLE(GuildDonationView::ShowWeek);
    Guild::UI_Guild_DonationUI& view = *mContentPane();
    const GC_Guild_DonateList_Rspd& model = GuildProxy::inst().DonateList;
    const DonationActivityData& week = model.donationData;
    // Kept as a copy, so that a later tap in OnTierClick uses the rewards that were drawn, even if
    // the proxy has replaced its list since.
    configList = model.donationConfig.configList;
    view.m_remainTime->setVar("time", Helper::FormatThreeUnitDHM(TimeSpan::seconds(week.resetTime)))->applyVars();
    view.m_rewardCon.show(week.resetTime > 0);
    view.m_curtxt->setText(Helper::GetMoneyStr(week.score));

    const struct {
        Guild::UI_toprewardItem* gift;
        ui::TextField* score;
        int state;
    } tiers[] = {{view.m_reward1, view.m_rewardTxt1, week.rewardFlag1},
                 {view.m_reward2, view.m_rewardTxt2, week.rewardFlag2},
                 {view.m_reward3, view.m_rewardTxt3, week.rewardFlag3},
                 {view.m_reward4, view.m_rewardTxt4, week.rewardFlag4}};
    for (int index = 0; const auto& [gift, score, state] : tiers) {
        const int tier = index++;
        // There are four places for rewards. If the server configures fewer, the remaining places
        // are hidden and keep no part in the loop.
        const bool isThere = static_cast<size_t>(tier) < configList.size();
        gift->setVisible(isThere);
        score->setVisible(isThere);
        if (!isThere) continue;
        const DonationActivityConfigItem& row = configList[static_cast<size_t>(tier)];
        gift->setIcon(row.iconAtlas);
        gift->m_states->setSelectedIndex(state);
        gift->m_itemcount->setText(row.itemList.empty() ? "" : Helper::GetMoneyStr(row.itemList[0].count));
        // The handler keeps the tier's number, not a reference to its row, because configList is
        // assigned again at each refresh.
        gift->onClick.set([this, tier] { OnTierClick(tier); });
        score->setText(Helper::GetMoneyStr(row.score));
    }

    // The rewards for 10, 20, 30 and 50 points hang at equal distances, so the bar slows down after 30.
    constexpr int length = 40, slower = 30;
    view.m_numbar1->setMax(length);
    // A score of 20 stays 20, 40 becomes 30 + 10 / 2 = 35, and 50 becomes 40, which fills the bar.
    // Integer division drops a half, so 31 still shows as 30.
    view.m_numbar1->setValue(week.score < slower ? week.score : slower + (week.score - slower) / 2);
}

void GuildDonationView::DonationRender(int index, Guild::UI_donationRqstItem& row) {
    PATCHABLE(GuildDonationView::DonationRender, index, row);
    const auto& [request, madeAt, isOver] = m_rows.at(static_cast<size_t>(index));
    const bool isOwn = request.requesterUserId == AccountProx::inst().getUId();
    row.m_donateBar->setMax(request.requestItemCount);
    row.m_donateBar->setValue(request.donateItemCount);
    row.m_targetIcon->setUrl(UIHepler::GetItemSmallIcon(request.requestItemId));
    row.m_item_time->setText(ChangeTimeTo(secondsSince(madeAt)));
    if (const Heroconfig* hero = HeroconfigManager::Instance().GetConfig(request.requestItemId)) {
        // Colours and qualities count from 1, while the controllers' pages count from 0.
        row.m_colortype->setSelectedIndex(static_cast<int>(hero->colour) - 1);
        row.m_heroquality->setSelectedIndex(hero->quality - 1);
    }
    row.m_card_num->setText(Helper::GetMoneyStr(ItemProxy::inst().GetItemCount(request.requestItemId)));
    row.m_selfCon.show(isOwn);
    row.m_memberName->setText(isOwn ? std::string(youLabel) : request.requesterNickName);
    UIHepler::SetGTextFlash(row.m_memberName, request.activePassport == 1);
    row.m_waiting->setVisible(!isOver);
    row.m_donateBtn->setGreyed(isOver);
    // A row object is drawn many times, so the handler of an earlier drawing has to go. A
    // completed request gets no new one, and its button does nothing.
    row.m_donateBtn->onClick.clear();
    // The handler owns a copy of the request, because KeepPlaces may add rows and so move the
    // elements of m_rows in memory.
    if (!isOver) row.m_donateBtn->onClick.set([this, request = request, &row] { Donate(request, row); });
    UIHepler::SetAvatarAndFrame(row.m_requestHead, request.requesterHead, request.requesterHeadFrame);
}

std::string GuildDonationView::ChangeTimeTo(int secondes) {
    PATCHABLE(GuildDonationView::ChangeTimeTo, secondes);
    return Helper::FormatHoursAndMinutes(secondes);
}

void GuildDonationView::Donate(const GuildDonateData& request, Guild::UI_donationRqstItem& row) {
    PATCHABLE(GuildDonationView::Donate, request, row);
    const GuildData& guild = GuildProxy::inst().mData;
    if (ItemProxy::inst().GetItemCount(request.requestItemId) < 1)
        return FloatTipsController::inst().ShowTips(noCardToGive);
    // The limit is checked before giving, so the last card may take the player past it.
    // cardsPerDay rounds up for the same reason.
    if (guild.donateCoin >= guild.donateCoinMax) return FloatTipsController::inst().ShowTips(donationLimitReached);
    // This can run twice, after a successful reply and after the delay below. The window may be
    // closed by then, hence both checks.
    const auto refresh = [self = engine::Ref<GuildDonationView>(this)] {
        if (self && self->isShowing()) self->SetInfo();
    };
    GuildProxy::inst().DonateRqst(request.requestId, request.requesterUserId, request.requestItemId, 1, refresh);
    row.m_donateBtn->setGreyed(true);
    // A refused donation doesn't call the callback, so this delayed redraw is what gives the
    // button its normal look back.
    engine::runAfter(row.m_donateBtn, 1, refresh);
}

void GuildDonationView::AskForCards() {
    PATCHABLE(GuildDonationView::AskForCards);
    const int wait = GuildProxy::inst().SecondsToNextRequest();
    // When no wait is left, the form opens; otherwise the tip tells how long it still takes.
    if (wait < 1)
        uiWindowManager::inst().ShowWindow<GuildDonateRqstView>();
    else
        FloatTipsController::inst().ShowTips(nextRequest(Helper::FormatThreeUnit(TimeSpan::seconds(wait))));
}

void GuildDonationView::OnTierClick(int tier) {
    PATCHABLE(GuildDonationView::OnTierClick, tier);
    Guild::UI_Guild_DonationUI& view = *mContentPane();
    Guild::UI_toprewardItem* const gifts[] = {view.m_reward1, view.m_reward2, view.m_reward3, view.m_reward4};
    const DonationActivityConfigItem& row = configList.at(static_cast<size_t>(tier));
    constexpr int ready = 1;
    // The state drawn by ShowWeek decides what a tap does: a reward that is ready is collected,
    // and in any other state its contents are shown. The tier is from 0 to 3, as only the four
    // gifts of ShowWeek call this.
    if (gifts[tier]->m_states->selectedIndex() == ready)
        GuildProxy::inst().GetDonateRewardEvent(row.donationId);
    else
        ScoreDetailController::inst().ShowRewardDetail(row.itemList, gifts[tier]);
}

// ---- A request of the player

void GuildDonateRqstView::OnInit() {
    Guild::UI_Guild_DonateRqstUI& view = *mContentPane();
    CloseBy({view.m_close});
    // The window stays open after sending. GuildSys::RefreshDonateRqst closes it when the server
    // has accepted the request, so a refused player can try again.
    view.m_searchBtn->onClick.set([] {
        constexpr int cards = 5;
        GuildProxy::inst().DonateRequestRqst(GuildSys::inst().requestedHero, cards);
    });
}

void GuildDonateRqstView::OnShown() {
    SortHeroConfigs();
}

void GuildDonateRqstView::RefreshUI() {
    PATCHABLE(GuildDonateRqstView::RefreshUI);
    SortHeroConfigs();
}

// Lists the heroes that can be asked for: the player must own the hero, and legends are left out.
// The list is built anew each time, and the earlier choice is found again by its ID, as its
// position may have changed.
void GuildDonateRqstView::SortHeroConfigs() {
    PATCHABLE(GuildDonateRqstView::SortHeroConfigs);
    hConfig.clear();
    int chosen = -1;
    for (const Heroconfig* hero : HeroconfigManager::Instance().GetAllConfig()) {
        if (!ItemProxy::inst().CheckHavingItem(hero->ID) || hero->quality == static_cast<int>(E_HeroQulity::Legend))
            continue;
        // The size before the push is the index this hero is about to get.
        if (hero->ID == GuildSys::inst().requestedHero) chosen = static_cast<int>(hConfig.size());
        hConfig.push_back(hero);
    }
    ui::List& list = *mContentPane()->m_up_List;
    list.show(hConfig.size(), this, &GuildDonateRqstView::HeroListRender, [this](int index) { ChooseHero(index); });
    // The value is -1 if the requested hero isn't in the list, so no row is selected and the list
    // isn't scrolled.
    list.setSelectedIndex(chosen);
    if (chosen >= 0) list.scrollToView(chosen);
}

void GuildDonateRqstView::HeroListRender(int index, Guild::UI_donateItem& row) {
    PATCHABLE(GuildDonateRqstView::HeroListRender, index, row);
    const Heroconfig& hero = *hConfig.at(static_cast<size_t>(index));
    const OneItem* item = ItemProxy::inst().GetItemData(hero.ID);
    const int level = item ? item->level : 0, cards = item ? item->count : 0;
    // A cost of 0 means there is no level to collect cards for. Then the bar's maximum is raised
    // to 1, and the text is the bare card count. With 12 cards and a cost of 50 the text is
    // "12/50", and the level-up sign appears from 50 cards on.
    const int needed = LevelUpconfigManager::Instance().GetCost(hero.ID, level).cards;
    GuildWindowHelpers::ShowHero(row, {hero.ID, level}, static_cast<int>(hero.colour) - 1);
    row.m_number1->setMax(std::max(needed, 1));
    row.m_number1->setValue(cards);
    row.m_number1->m_number->setText(needed > 0 ? engine::format("{0:N0}/{1:N0}", cards, needed)
                                                : Helper::GetMoneyStr(cards));
    row.m_number1->m_canlevelCon.show(needed > 0 && cards >= needed);
}

void GuildDonateRqstView::ChooseHero(int index) {
    PATCHABLE(GuildDonateRqstView::ChooseHero, index);
    // Stored outside the window, so the choice is still there when the window is opened again.
    GuildSys::inst().requestedHero = hConfig.at(static_cast<size_t>(index))->ID;
}

// ---- Rules

void GuildDonateTipView::OnInit() {
    CloseBy({mContentPane()->m_retipbg, mContentPane()->m_close});
}

// Returns how many cards the player can give in a day. Without talents, this is `cards`.
static int cardsPerDay(Parameter cards) {
    // For example, 100 daily points and 10 cards make 10 points a card. With a donateCoinMax of
    // 125 the result is (125 + 9) / 10 = 13: after 12 cards the player has 120 points, still below
    // the limit, and may give one more. The max avoids dividing by zero when a parameter is 0.
    const int pointsPerCard = valueOf(dailyPoints) / std::max(valueOf(cards), 1);
    if (pointsPerCard < 1) return valueOf(cards);  // the server hasn't sent dailyPoints
    return (GuildProxy::inst().mData.donateCoinMax + pointsPerCard - 1) / pointsPerCard;
}

void GuildDonateTipView::OnShown() {
    Guild::UI_Guild_DonateTipUI& view = *mContentPane();
    view.m_mid3_1Txt->setVar("count1", Helper::GetMoneyStr(cardsPerDay(plainCards)))->applyVars();
    view.m_mid3_2Txt->setVar("count2", Helper::GetMoneyStr(cardsPerDay(rareCards)))->applyVars();
}
