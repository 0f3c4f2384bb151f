/*
 * Draws a road of ranks and gifts with a progress bar behind it, and scrolls to the player's place
 * on it. InitItemDatas builds one sorted list, highest cups first; the other methods turn it into
 * rows counted from the bottom, marker heights and finally m_place. SetCup stores m_place, which
 * scrolling and row drawing read, so it has to run after the list is built and before both. Ticks
 * and gift messages only update rows; they neither rebuild the list nor move m_place.
 */
#include "client/ranking/rank_info_view.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "client/activities/activity_proxy.h"
#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/toolkit/scroll_pane.h"
#include "ui_packages/BattleMainUI/UI_roadHero.h"

using BattleMainUI::UI_rankCupRwardItem;
using BattleMainUI::UI_RankinfoItem;

REGISTER_WINDOW(RankInfoView, Layer::Dialog);

// Sizes in the layout: the height of a row, the bar's part below its first marker, and the heights of a row's markers.
static constexpr int ITEM_HIGHT = 1488, MIN_VARLUE = 29;
// cupRewardPos runs from the lowest marker up. MarksOf returns at most this many marks, and
// hideMarkersNearLabel relies on that when it indexes the four marker widgets of a row.
static constexpr int rankPos = 715, cupRewardPos[] = {200, 534, 935, 1286};

static const gameData& player() {
    return gameDataPorx::inst()._data;
}

void RankInfoView::OnInit() {
    ui::List& list = *mContentPane()->m_content->m_RnakInfoList;
    // A virtual list reuses its row widgets for other entries, so RnakItemRenderer has to set each
    // state both ways. Otherwise a row would keep traces of the rank it showed before.
    list.setVirtual();
    list.scrollPane()->onScroll.add({this, &RankInfoView::onScroll});
    CloseBy({mContentPane()->m_closeBtn});
}

void RankInfoView::AddListeners() {
    m_listening.to(this, &RankInfoView::GiftsChanged);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &RankInfoView::SetBuffCD);
}

void RankInfoView::OnShown() {
    using League = BattleMainUI::UI_RankInfoView::League;
    BattleMainProxy& model = BattleMainProxy::inst();
    rankChange = std::exchange(model.rankChange, false);  // reset, so that the window opens by itself only once
    const Rankconfig* rank = RankconfigManager::Instance().GetConfig(player().rank);
    mContentPane()->m_league.show(rank ? static_cast<League>(rank->group) : League::unknown);
    InitItemDatas();
    mContentPane()->m_content->m_RnakInfoList->show(itemDataList.size(), this, &RankInfoView::RnakItemRenderer);
    SetCup();
    RefreshView();  // hides the markers behind the label with the player's cups
    const int row = GetItemIndex(player().cup);
    if (!rankChange) return SkipToView(row, false);
    // Jumps to one row below the player's, then scrolls up with animation, so that a new rank is
    // seen as a climb.
    SkipToView(row - 1, false);
    SkipToView(row, true);
    model.WeekRankDataRqst();
    MusicManager::inst().PlaySound("field_next", 1, false, true);
}

// After the window has closed, the lobby shows what else a new rank gives.
void RankInfoView::OnHide() {
    if (uiWindowManager::inst().isHideAllWindow) return;
    if (BattleMainView* lobby = uiWindowManager::inst().Showing<BattleMainView>()) lobby->RefreshUserInfo();
    BattleMainSys::inst().ShowGetAsset();
    BattleMainSys::inst().CelebrateNext();
}

// Leaves itemDataList and m_place alone. The renderer asks ActivityProxy for the gifts again, so
// changed gift states appear without a new list.
void RankInfoView::RefreshView() {
    PATCHABLE(RankInfoView::RefreshView);
    mContentPane()->m_content->m_RnakInfoList->refreshVirtualList();
}

// Redraws the gifts, because the player may have collected some on another device.
void RankInfoView::GiftsChanged(const GC_Activity_Data_Rspd& reply) {
    PATCHABLE(RankInfoView::GiftsChanged, reply);
    RefreshView();
}

// ---- The list of ranks

void RankInfoView::InitItemDatas() {
    PATCHABLE(RankInfoView::InitItemDatas);
    itemDataList.clear();  // scripts can call this method again
    for (const Rankconfig* row : RankconfigManager::Instance().GetAllConfig()) {
        itemDataList.push_back({row->rank, row->cup, E_RankItemType::RankInfo});
        const std::vector<GloryRoadData> gifts = ActivityProxy::inst().GetGloryRoadDataByRank(row->rank);
        // All gifts of a rank share one row, which begins at the cups of the first gift. A rank
        // without gifts adds no such row, so row numbers differ from ranks.
        if (!gifts.empty()) itemDataList.push_back({row->rank, gifts[0].cfg->value, E_RankItemType::CupReward});
    }
    // GetItemIndex depends on this descending order. At equal cups the greater type, CupReward,
    // comes first, so gifts that start at 300 stand above a rank that starts at 300.
    std::ranges::stable_sort(itemDataList, [](const RankItemData& one, const RankItemData& other) {
        return one.Cup != other.Cup ? one.Cup > other.Cup : one.type > other.type;
    });
}

// Returns the row that a player with this number of cups has reached. Row 1 is at the bottom.
int RankInfoView::GetItemIndex(int cup) const {
    PATCHABLE(RankInfoView::GetItemIndex, cup);
    // The first entry at or below the cups is the highest one reached. With entries at 600, 300
    // and 0, 450 cups find index 1, which gives 3 - 1 = row 2. If nothing matches, the result is
    // 0, which is not a valid row for MarksOf, so callers raise it to 1 first.
    const auto row = std::ranges::find_if(itemDataList, [cup](const RankItemData& one) { return one.Cup <= cup; });
    return static_cast<int>(itemDataList.end() - row);
}

float RankInfoView::RowPitch() const {
    PATCHABLE(RankInfoView::RowPitch);
    return ITEM_HIGHT + mContentPane()->m_content->m_RnakInfoList->lineGap();
}

float RankInfoView::RoadHeight() const {
    PATCHABLE(RankInfoView::RoadHeight);
    return static_cast<float>(itemDataList.size()) * RowPitch() - mContentPane()->m_content->m_RnakInfoList->lineGap();
}

// Returns a row's markers from low to high. The row must lie between 1 and the number of entries,
// or at() throws. Without a line gap, a rank in row 3 has its marker at 2 * 1488 + 715 = 3691. The
// result is never empty, because SetCup takes front() and back() without a check.
std::vector<RankInfoView::Mark> RankInfoView::MarksOf(int row) const {
    PATCHABLE(RankInfoView::MarksOf, row);
    const RankItemData& data = itemDataList.at(itemDataList.size() - static_cast<size_t>(row));
    const float rowBottom = static_cast<float>(row - 1) * RowPitch();
    if (data.type == E_RankItemType::RankInfo) return {{data.Cup, rowBottom + rankPos}};
    std::vector<Mark> marks;
    for (const GloryRoadData& gift : ActivityProxy::inst().GetGloryRoadDataByRank(data.rank))
        if (marks.size() < std::size(cupRewardPos))
            marks.push_back({gift.cfg->value, rowBottom + static_cast<float>(cupRewardPos[marks.size()])});
    // The gifts may have been removed since the list was made.
    if (marks.empty()) marks.push_back({data.Cup, rowBottom + cupRewardPos[0]});
    return marks;
}

// Fills the bar up to the player's cups. Between two markers, the height is proportional to the cups.
void RankInfoView::SetCup() {
    PATCHABLE(RankInfoView::SetCup);
    BattleMainUI::UI_RankInfoContent& content = *mContentPane()->m_content;
    if (itemDataList.empty()) return;
    const int rows = static_cast<int>(itemDataList.size()), cups = player().cup;
    const float top = itemDataList[0].type == E_RankItemType::RankInfo ? rankPos : cupRewardPos[0];
    const float height = RoadHeight() - top + MIN_VARLUE;
    content.m_bar->setHeight(height);
    content.m_bar->setMax(height);

    const int row = std::max(GetItemIndex(cups), 1);
    // The first marker of the row above is added as a goal for cups beyond this row's last marker.
    // The top row has none above it and gets a goal of twice the cups: 10000 after a marker at
    // 5000.
    std::vector<Mark> marks = MarksOf(row);
    if (row < rows)
        marks.push_back(MarksOf(row + 1).front());
    else
        marks.push_back({2 * marks.back().cup, height});
    // Finds the two markers around the cups. With 250 cups and gifts at 100, 200, 300 and 400 in
    // row 1, next stops at 2: last is 200 at height 534, goal is 300 at height 935.
    size_t next = 1;
    while (next + 1 < marks.size() && marks[next].cup <= cups) ++next;
    const Mark &last = marks[next - 1], &goal = marks[next];
    // Markers with equal cups would divide by zero, so they count as no progress. For the 250 cups
    // above, share is 0.5 and m_place becomes 534 + trunc(200.5) = 734.
    const float share =
        goal.cup > last.cup ? static_cast<float>(cups - last.cup) / static_cast<float>(goal.cup - last.cup) : 0;
    m_place = last.height + std::trunc(std::clamp(share, 0.f, 1.f) * (goal.height - last.height));

    content.m_cupNumTxt->setText(Helper::GetMoneyStr(cups));
    const float below = top - MIN_VARLUE;
    // The bar starts at the last marker passed and grows from there, with the label following at
    // each step. m_place already holds the final height, so scrolling doesn't depend on the
    // animation.
    content.m_bar->setValue(last.height - below);
    content.m_bar->tweenValue(m_place - below, 0.5, [this](double) { RefreshCupGroupPos(); });
    RefreshCupGroupPos();
}

// Scrolls to a row. Centres the player's cups in their own row, and the same height in any other row.
void RankInfoView::SkipToView(int rank, bool ani) {
    PATCHABLE(RankInfoView::SkipToView, rank, ani);
    // The parameter is a row number as GetItemIndex returns it, not a rank. For the row below the
    // player's, the target is m_place minus one pitch.
    LookAt(m_place - static_cast<float>(GetItemIndex(player().cup) - rank) * RowPitch(), ani);
}

void RankInfoView::LookAt(float height, bool ani) {
    PATCHABLE(RankInfoView::LookAt, height, ani);
    ui::ScrollPane& pane = *mContentPane()->m_content->m_RnakInfoList->scrollPane();
    // Scroll positions count from the top, heights from the bottom. With a road of 10000, a height
    // of 4000 and a view of 1200, the position is 10000 - 4000 - 600 = 5400.
    pane.setPos(0, RoadHeight() - height - pane.viewHeight() / 2, ani);
}

void RankInfoView::GoToWaitingGift() {
    PATCHABLE(RankInfoView::GoToWaitingGift);
    const std::vector<GloryRoadData> gifts = ActivityProxy::inst().WaitingOnTheRoad();
    if (gifts.empty() || itemDataList.empty()) return;
    // Looks up the row by the gift's cups instead of the player's. If no marker there has exactly
    // these cups, the view stays where it is.
    const int cups = gifts[0].cfg->value;
    for (const Mark& mark : MarksOf(std::max(GetItemIndex(cups), 1)))
        if (mark.cup == cups) return LookAt(mark.height, false);
}

void RankInfoView::onScroll() {
    PATCHABLE(RankInfoView::onScroll);
    BattleMainUI::UI_RankInfoContent& content = *mContentPane()->m_content;
    // The bar is not part of the list's content, so it has to be shifted by the same distance to
    // stay level with the markers.
    content.m_bar->setY(-content.m_RnakInfoList->scrollPane()->posY());
    RefreshCupGroupPos();
}

// Moves the label that shows the player's cups to the end of the bar's filled part.
void RankInfoView::RefreshCupGroupPos() {
    PATCHABLE(RankInfoView::RefreshCupGroupPos);
    BattleMainUI::UI_RankInfoContent& content = *mContentPane()->m_content;
    const float end = content.m_bar->m_bar_v->localToWidget(&content, engine::Vec2{}).y;
    float y = end - content.m_cupGroup->height() / 2;
    const float minY = -content.height() / 2, maxY = 1.5f * content.height();
    const auto isNear = [&](float at) { return at >= minY && at <= maxY; };
    // Skips the move only if both the new and the old place are far outside. If just the old one
    // is near, the label must still move, or it would stay in sight. With a content height of
    // 1000, near means -500 to 1500.
    if (!isNear(y) && !isNear(content.m_cupGroup->y())) return;
    if (content.m_bar->y() == 0) y = std::max(y, 0.f);
    content.m_cupGroup->setY(y);
}

// ---- Rows

// Hides the markers behind the label with the player's cups. Their ends would stick out beside the label.
static void hideMarkersNearLabel(const std::vector<ui::Widget*>& markers, const auto& marks, float labelHeight) {
    constexpr float above = 105, below = 75;
    for (size_t i = 0; i < marks.size(); ++i) {
        // Positive if the marker is above the label. With the label at 3000, markers from 2925 to
        // 3105 disappear. Alpha is separate from setVisible, which SetGloryRoadItem uses for
        // markers without a gift.
        const float distance = marks[i].height - labelHeight;
        markers[i]->setAlpha(distance < -below || distance > above ? 1.f : 0.f);
    }
}

void RankInfoView::RnakItemRenderer(int index, UI_RankinfoItem& row) {
    PATCHABLE(RankInfoView::RnakItemRenderer, index, row);
    const RankItemData& data = itemDataList.at(static_cast<size_t>(index));
    // This m_place belongs to the row and selects a page; it is not the window's height of the
    // same name. With 10 pages, rank 12 gets the last one, index 9.
    row.m_place->setSelectedIndex(std::clamp(data.rank, 1, row.m_place->pageCount()) - 1);
    row.m_typeCtrl.show(data.type == E_RankItemType::CupReward);
    const std::vector<Mark> marks = MarksOf(static_cast<int>(itemDataList.size()) - index);
    if (data.type == E_RankItemType::RankInfo) {
        SetRankInfoItem(index, row);
        return hideMarkersNearLabel({row.m_BarCupNumTxt}, marks, m_place);
    }
    SetGloryRoadItem(data, row);
    hideMarkersNearLabel({row.m_barGizmo1, row.m_barGizmo2, row.m_barGizmo3, row.m_barGizmo4}, marks, m_place);
}

void RankInfoView::SetRankInfoItem(int index, UI_RankinfoItem& row) {
    PATCHABLE(RankInfoView::SetRankInfoItem, index, row);
    static const TextId speedUp = 100401;
    const Rankconfig* cfg = RankconfigManager::Instance().GetConfig(itemDataList.at(static_cast<size_t>(index)).rank);
    if (!cfg) return;
    const bool isCurrentRank = cfg->rank == player().rank;
    row.m_rankNameText->setText(UIHepler::GetString(cfg->name));
    row.m_rankLevel->setVar("level", std::to_string(cfg->rank))->applyVars();
    row.m_BarCupNumTxt->m_BarCupNumTxt->setText(engine::format("{0:N0}", cfg->cup));
    row.m_rankIcon->setUrl(UIHepler::GetMainRankIcon(cfg->rank));
    row.m_boxInfoBtn->onClick.set([this, rank = cfg->rank] { ShowBoxView(rank); });
    row.m_unlock.show(player().rank >= cfg->rank);
    row.m_hasGift.show(player().rankMax >= cfg->rank);  // each rank gives its gift only once
    row.m_selected.show(isCurrentRank);
    row.m_ShowVfx.show(isCurrentRank);
    row.m_n41->setText(speedUp);
    // Page 1 marks ranks above rankMax, page 0 the others. The current rank can change this below:
    // a new highest rank puts it on page 1 and takes precedence over the countdown on page 2.
    row.m_showBuff->setSelectedIndex(cfg->rank > player().rankMax ? 1 : 0);
    if (isCurrentRank) {
        itemIndex = index;
        UIVfxDatas::PlaceOnce(row.m_vfx, "ui_star_up", 50);
        const auto& chests = BattleMainProxy::inst().battleMainData.battleChestInfo;
        if (player().rankMaxChange && rankChange) {
            row.m_showBuff->setSelectedIndex(1);
            LoadSpeedUpVFX(row.m_keyvfx);
        } else if (chests && chests->rankUpSpeedRemainTime > 0) {
            row.m_showBuff->setSelectedIndex(2);
            LoadSpeedUpVFX(row.m_buffvfx);
            row.m_n41->setText(UIHepler::GetTimeStr(chests->rankUpSpeedRemainTime, 2));
        }
    }
    // Effects stay in the holders of a reused row, so they are hidden unless the row now shows the
    // current rank.
    row.m_vfx->setVisible(isCurrentRank);
    row.m_keyvfx->setVisible(isCurrentRank && row.m_showBuff->selectedIndex() == 1);
    row.m_buffvfx->setVisible(isCurrentRank && row.m_showBuff->selectedIndex() == 2);
    SetHeroes(cfg->unlock, player().rankMax >= cfg->rank, row);
}

void RankInfoView::SetHeroes(const std::vector<int>& heroes, bool isReached, UI_RankinfoItem& row) {
    PATCHABLE(RankInfoView::SetHeroes, heroes, isReached, row);
    using BattleMainUI::UI_roadHero;
    const bool hasNoHeroes = heroes == std::vector{0};
    row.m_isHero.show(!hasNoHeroes);
    row.m_heroList->show<UI_roadHero>(hasNoHeroes ? std::vector<int>() : heroes,
                                      [isReached](UI_roadHero& card, int hero) {
                                          const Heroconfig* cfg = HeroconfigManager::Instance().GetConfig(hero);
                                          card.setVisible(cfg);
                                          if (!cfg) return;
                                          card.m_colorCtr->setSelectedIndex(static_cast<int>(cfg->colour) - 1);
                                          card.m_Quality->setSelectedIndex(cfg->quality - 1);
                                          card.m_lock.show(isReached);
                                          card.m_heroIcon->setUrl(UIHepler::GetItemSmallIcon(hero));
                                          UIVfxDatas::ShowShine(card.m_LegendVfx, cfg->quality);
                                      });
}

void RankInfoView::SetBuffCD() {
    PATCHABLE(RankInfoView::SetBuffCD);
    static const TextId speedUp = 100401;
    constexpr int speedUpPage = 2;
    const auto& chests = BattleMainProxy::inst().battleMainData.battleChestInfo;
    // Only reads the time left and changes the text. At 0 the plain label returns, while the page
    // stays until the row is drawn again.
    auto* row = mContentPane()->m_content->m_RnakInfoList->row<UI_RankinfoItem>(itemIndex);
    if (!chests || !row || row->m_showBuff->selectedIndex() != speedUpPage) return;
    const int left = chests->rankUpSpeedRemainTime;
    row->m_n41->setText(left > 0 ? UIHepler::GetTimeStr(left, 2) : std::string(speedUp));
}

void RankInfoView::LoadSpeedUpVFX(ui::Graph* holder) {
    PATCHABLE(RankInfoView::LoadSpeedUpVFX, holder);
    // From the left to the right edge of the row below the gift.
    if (!holder->hasSceneObject()) UIVfxDatas::Place(holder, "ui_m_glow", {-130, 0, 0}, 0.35f);
}

void RankInfoView::ShowBoxView(int rank) {
    PATCHABLE(RankInfoView::ShowBoxView, rank);
    BattleMainSys::inst().ShowRankAwardView(rank);
}

void RankInfoView::SetGloryRoadItem(const RankItemData& data, UI_RankinfoItem& row) {
    PATCHABLE(RankInfoView::SetGloryRoadItem, data, row);
    // Marker, cell and gift with the same index belong together, in the order in which MarksOf
    // assigns the heights. Gifts after the fourth are not drawn.
    BattleMainUI::UI_barGizmoItem* const markers[] = {row.m_barGizmo1, row.m_barGizmo2, row.m_barGizmo3,
                                                      row.m_barGizmo4};
    UI_rankCupRwardItem* const cells[] = {row.m_rankCupRwardItem1, row.m_rankCupRwardItem2, row.m_rankCupRwardItem3,
                                          row.m_rankCupRwardItem4};
    const std::vector<GloryRoadData> gifts = ActivityProxy::inst().GetGloryRoadDataByRank(data.rank);
    for (size_t i = 0; i < std::size(cells); ++i) {
        const bool hasGift = i < gifts.size();
        markers[i]->setVisible(hasGift);
        cells[i]->setVisible(hasGift);
        if (!hasGift) continue;
        markers[i]->m_BarCupNumTxt->setText(Helper::GetMoneyStr(gifts[i].cfg->value));
        SetGift(gifts[i], *cells[i]);
    }
}

void RankInfoView::SetGift(const GloryRoadData& gift, UI_rankCupRwardItem& cell) {
    PATCHABLE(RankInfoView::SetGift, gift, cell);
    static const TextId notYet = 99001;
    enum Status { locked, ready, taken };
    const gloryroadconfig& cfg = *gift.cfg;
    const Itemconfig* item = ItemconfigManager::Instance().GetConfig(cfg.item_id);
    const bool isHero = item && item->type == E_ItemType::HERO;
    cell.m_isHero.show(isHero);
    if (isHero) cell.m_heroQuality->setSelectedIndex(item->quality - 1);
    (isHero ? cell.m_heroIcon : cell.m_icon)->setUrl(UIHepler::GetItemSmallIcon(cfg.item_id));
    cell.m_numTxt->setText(cfg.item_sum == 1 ? "" : Helper::GetMoneyStr(cfg.item_sum));
    // A collected gift stays taken even if the cups drop below its value. Otherwise the current
    // cups decide: a gift at 300 is locked with 299 cups and ready with 300.
    const Status status = gift.rewarded ? taken : cfg.value > player().cup ? locked : ready;
    cell.m_statusCtrl->setSelectedIndex(status);
    // The cell may still hold another gift's handler, and a taken gift gets none. The new handlers
    // copy the cups or the ID, because the list of gifts ends with SetGloryRoadItem.
    cell.onClick.clear();
    if (status == locked)
        cell.onClick.set(
            [cups = cfg.value] { FloatTipsController::inst().ShowTips(notYet(Helper::GetMoneyStr(cups))); });
    if (status == ready) cell.onClick.set([id = cfg.ID] { ActivityProxy::inst().ClaimRoadReward(id); });
}
