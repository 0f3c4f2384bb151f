/*
 * Fills the lobby page that shows the player's team above a grid of all configured heroes. SortBy
 * builds hConfig, a flat list with one cell for each colour in each line. The grid's renderer and
 * the tutorial lookup both index into it, so a position in the grid is a position in hConfig.
 * Opening the page and the sort button go through SortBy, while a change of the hero data goes
 * through RefreshUI, which swaps records but keeps the order. A click on a card that isn't locked
 * ends in HeroSys, which shows the hero's details.
 */
#include "client/heroes/hero_view.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "client/config/hero_config.h"
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/heroes/hero_card.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/talent_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using HeroUI::UI_heroitem;

REGISTER_WINDOW(HeroView, Layer::Page);
static const bool heroesAreOnTab = LobbyPage::Register(E_MainViewRelevanceView::HERO, [] { return "HeroView"; });

// Both the places in the team and the columns of the grid. Colours are numbered from 1 to 4 and
// places from 0, so the code below adds or subtracts 1 between them.
static constexpr int colours = 4;
static const TextId byRank = 9, byQuality = 5, byPower = 4, opensAtRank = 96001;

void HeroView::OnInit() {
    isBase = true;
    hero_Pane = static_cast<HeroUI::UI_HeroUI_Content*>(mContentPane()->m_ui_box->childAt(0));
    hero_Pane->m_sorttype->onClick.set({this, &HeroView::SortHeroConfigs});
    hero_Pane->m_traing_btn->onClick.set({this, &HeroView::Traing_Event});
    // Scripts make this button open the talents. Hide it if they don't.
    hero_Pane->m_talentBtn->setVisible(!hero_Pane->m_talentBtn->onClick.empty());
    mContentPane()->onSwipe.set({this, &HeroView::OnSwipeGesture});
}

void HeroView::AddListeners() {
    m_listening.to(heroProxy::inst().changed, this, &HeroView::RefreshUI);
    m_listening.to(TalentProxy::inst().changed, this, &HeroView::ShowTalentPoints);
    m_listening.to(heroProxy::inst().joined, this, &HeroView::Joined);
}

// Each opening starts with the order by rank, whatever was chosen before. SortBy must come first,
// because it fills hConfig. The talent points known so far appear at once; the request at the end
// brings newer ones, and the proxy's event then calls ShowTalentPoints again.
void HeroView::OnShown() {
    SortBy(Order::Rank);
    InitTopHerolist();
    ShowTalentPoints();
    HeroSys::inst().HideHeroInfo();
    TalentProxy::inst().GetTalentData();
}

// The talent window lies over this page, so it has to go when the page does.
void HeroView::OnHide() {
    HeroSys::inst().HideHeroInfo();
    uiWindowManager::inst().HideWindow("TalentView");
}

// Switches to the next of the three orders.
void HeroView::SortHeroConfigs() {
    PATCHABLE(HeroView::SortHeroConfigs);
    // The 3 is the number of values in Order. From Combat, (2 + 1) % 3 gives 0, which is Rank
    // again. A new order has to raise this number and needs a title in SortBy.
    SortBy(static_cast<Order>((static_cast<int>(curSortType) + 1) % 3));
}

// Sorts the heroes of each colour. Those that the player owns always come first.
void HeroView::SortBy(Order order) {
    PATCHABLE(HeroView::SortBy, order);
    // The titles stand in the sequence of the enum, since the order's number picks the title.
    const std::array titles = {&byRank, &byQuality, &byPower};
    hero_Pane->m_sorttype->setTitle(std::string(*titles.at(static_cast<size_t>(order))));
    curSortType = order;

    std::array<std::vector<HeroRef>, colours> columns;
    for (const Heroconfig* row : HeroconfigManager::Instance().GetAllConfig()) {
        HeroRef hero = heroProxy::inst().GetHeroById(row->ID);
        // The proxy has no record of a hero that the player hasn't got, so one found by the hero's
        // id takes its place in the grid.
        if (!hero) hero = HeroInfoData::GetHeroInfoData(row->ID);
        // A colour outside 1 to 4 would index past the columns, so 0 goes to the first column and
        // 6 to the last.
        const int column = std::clamp(static_cast<int>(row->colour), 1, colours) - 1;
        columns[static_cast<size_t>(column)].push_back(hero);
    }
    // Tuples compare from left to right and false comes before true, so !owned puts the player's
    // heroes first. The minus signs make quality and power descend. By rank, an owned hero with
    // limit_rank 3 and quality 2 gives (false, 3, -2), which precedes (false, 3, -1).
    const auto sortKey = [order](const HeroRef& hero) {
        const bool owned = ItemProxy::inst().CheckHavingItem(hero->ID);
        // Owned heroes compare by their present strength and the others by their base value. The
        // two scales never meet, because ownership is compared first.
        const int power = owned ? hero->combat : hero->power_base;
        if (order == Order::Rank) return std::tuple(!owned, hero->limit_rank, -hero->quality);
        return std::tuple(!owned, order == Order::Quality ? -hero->quality : -power, hero->limit_rank);
    };
    size_t longest = 0;
    for (std::vector<HeroRef>& column : columns) {
        // A stable sort keeps heroes with equal keys in the order of the table, so they don't swap
        // places from one sorting to the next.
        std::ranges::stable_sort(column, {}, sortKey);
        longest = std::max(longest, column.size());
    }
    hConfig.clear();
    // Turns the columns into lines of four cells. Columns of 3, 1, 2 and 2 heroes give 3 lines and
    // 12 cells, 4 of them null. Without these nulls, the heroes after a gap would slip into
    // another colour's column.
    for (size_t line = 0; line < longest; ++line)
        for (const std::vector<HeroRef>& column : columns)
            hConfig.push_back(line < column.size() ? column[line] : nullptr);
    InitAllHeroList();
}

// Keeps the order of the last sorting, even if a hero's new strength would now place it elsewhere.
// The next SortBy moves it.
void HeroView::RefreshUI() {
    PATCHABLE(HeroView::RefreshUI);
    // For heroes that the player has got since the last sorting, use the records of the player's collection.
    for (HeroRef& shown : hConfig)
        if (const HeroRef known = shown ? heroProxy::inst().GetHeroById(shown->ID) : nullptr) shown = known;
    InitTopHerolist();
    InitAllHeroList();
}

void HeroView::InitTopHerolist() {
    PATCHABLE(HeroView::InitTopHerolist);
    // Asks for four cards even when the team has gaps; TopRender hides the empty ones, so the
    // others keep their places.
    hero_Pane->m_topherolist->show(colours, this, &HeroView::TopRender);
    hero_Pane->m_combat->setVar("count", Helper::GetMoneyStr(HeroSys::inst().GetCurCombat()))->applyVars();
}

void HeroView::InitAllHeroList() {
    PATCHABLE(HeroView::InitAllHeroList);
    ui::List& grid = *hero_Pane->m_herolist;
    grid.show(hConfig.size(), this, &HeroView::HeroListRender);
    // The list takes the height of its content first, because the pane's height is then computed
    // from it.
    grid.resizeToFit();
    constexpr float margin = 40;
    hero_Pane->setHeight(grid.y() + grid.height() + margin);
    // The total comes from the table, since hConfig also counts its null cells: 8 heroes in 12
    // cells must show as "/8".
    const auto all = HeroconfigManager::Instance().GetAllConfig().size();
    const auto owned = std::ranges::count_if(
        hConfig, [](const HeroRef& hero) { return hero && ItemProxy::inst().CheckHavingItem(hero->ID); });
    hero_Pane->m_gottxt->setVar("count", engine::format("{0}/{1}", owned, all))->applyVars();
}

void HeroView::TopRender(int index, UI_heroitem& card) {
    PATCHABLE(HeroView::TopRender, index, card);
    const auto& team = heroProxy::inst().HeroData.battleTeam.heroes;
    const HeroRef hero = team.at(static_cast<E_HeroColor>(index + 1));
    card.setVisible(hero != nullptr);
    if (!hero) return;
    HeroCard::Show(card, *hero);
    // The handler holds its own copy of the reference, because the local one is gone by the time
    // of the click.
    card.onClick.set([this, hero] { HeroItemClick(hero); });
}

void HeroView::HeroListRender(int index, UI_heroitem& card) {
    PATCHABLE(HeroView::HeroListRender, index, card);
    const HeroRef hero = hConfig.at(static_cast<size_t>(index));
    card.setVisible(hero != nullptr);
    if (!hero) return;
    HeroCard::Show(card, *hero);
    // The state is read after HeroCard::Show has filled the card. A locked hero only tells the
    // rank that opens it. Both branches set a handler, so a card drawn again for another hero
    // doesn't keep the old one.
    if (card.m_herostate.shows(UI_heroitem::Herostate::locked))
        card.onClick.set([hero] { FloatTipsController::inst().ShowTips(opensAtRank(hero->limit_rank)); });
    else
        card.onClick.set([this, hero] { HeroItemClick(hero); });
}

void HeroView::HeroItemClick(const HeroRef& hero) {
    PATCHABLE(HeroView::HeroItemClick, hero);
    HeroSys::inst().ShowHeroInfo(hero);
}

// Scrolls to the top first, so that the team's card is in view when it glows. The colour gives the
// place: a hero of colour 3 has the card at index 2. If the hero isn't known there is no glow, but
// the sound still plays.
void HeroView::Joined(int heroId) {
    PATCHABLE(HeroView::Joined, heroId);
    const HeroRef hero = heroProxy::inst().GetHeroById(heroId);
    mContentPane()->m_ui_box->scrollToView(0, true, true);
    if (ui::Widget* card = hero ? hero_Pane->m_topherolist->childAt(static_cast<int>(hero->colour) - 1) : nullptr)
        HeroCard::Glow(*static_cast<UI_heroitem*>(card), hero->colour);
    MusicManager::inst().PlaySound("HeroAdd2");
}

void HeroView::ShowTalentPoints() {
    PATCHABLE(HeroView::ShowTalentPoints);
    hero_Pane->m_talentBtn->m_news.show(TalentProxy::inst().data.TalentPoint > 0);
}

void HeroView::Traing_Event() {
    PATCHABLE(HeroView::Traing_Event);
    PvpDataProxy::inst().m_matchType = EMatchType::Training;
    BattleMainSys::inst().ShowMatchingView(false);
    PvpDataProxy::inst().MatchRegisterRqst(EMatchType::Training);
}

void HeroView::OnSwipeGesture(engine::Vec2 way) {
    PATCHABLE(HeroView::OnSwipeGesture, way);
    if (MainView* frame = uiWindowManager::inst().Showing<MainView>()) frame->SwipeView(way);
}

void HeroView::CrossMovie(MovieType type) {
    PATCHABLE(HeroView::CrossMovie, type);
    // The talent window covers this page and slides with it.
    if (uiWindowManager::inst().IsAlreadyShowed("TalentView"))
        if (auto* talents = dynamic_cast<LobbyPage*>(uiWindowManager::inst().GetWindow("TalentView")))
            talents->CrossMovie(type);
    Slide(*this, type, [] { GuideSys::inst().OfferStep(); });
}

// Real widgets win over the special names, because the pane and then the window are searched
// first.
ui::Widget* HeroView::GetGObject(const std::string& name) {
    PATCHABLE(HeroView::GetGObject, name);
    if (ui::Widget* part = hero_Pane->child(name)) return part;
    if (ui::Widget* part = mContentPane()->child(name)) return part;
    if (name == "readyToRise" || name == "newcomer") return GuideTarget(name == "newcomer");
    // Accepts a single digit from 0 to 3: "2" gives the third card of the team, while "4" and "12"
    // give null.
    const bool isPlace = name.size() == 1 && name[0] >= '0' && name[0] < '0' + colours;
    return isPlace ? hero_Pane->m_topherolist->childAt(name[0] - '0') : nullptr;
}

// Returns the card that the tutorial points to. `outside` false: the first hero of the team that can level up.
// `outside` true: the first hero outside the team whose level is at least that of the team's hero of the same colour.
ui::Widget* HeroView::GuideTarget(bool outside) {
    PATCHABLE(HeroView::GuideTarget, outside);
    const auto& team = heroProxy::inst().HeroData.battleTeam.heroes;
    // Both loops test `outside` in their conditions, so just one of them runs.
    for (int place = 0; place < colours && !outside; ++place)
        if (const HeroRef hero = team.at(static_cast<E_HeroColor>(place + 1)); hero && hero->CheckLevelUp())
            return hero_Pane->m_topherolist->childAt(place);
    for (size_t i = 0; i < hConfig.size() && outside; ++i) {
        // Empty cells and heroes without an item are passed over, and so are heroes whose colour
        // has no teammate to compare with.
        const OneItem* item = hConfig[i] ? ItemProxy::inst().GetItemData(hConfig[i]->ID) : nullptr;
        const HeroRef teammate = item ? team.at(hConfig[i]->colour) : nullptr;
        const OneItem* teammateItem = teammate ? ItemProxy::inst().GetItemData(teammate->ID) : nullptr;
        // The teammate stands in the grid too and would pass the level test against itself, so its
        // id is ruled out. An equal level is enough: 5 against 5 returns the card.
        if (teammateItem && teammate->ID != hConfig[i]->ID && item->level >= teammateItem->level)
            return hero_Pane->m_herolist->childAt(static_cast<int>(i));
    }
    return nullptr;
}
