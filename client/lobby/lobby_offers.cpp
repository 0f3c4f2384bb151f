// Buttons of offers and events at both sides of the battle button. If there are too many, the last position has a
// button that opens a panel with all of them.
#include <algorithm>
#include <array>
#include <sstream>

#include "client/account/account_prox.h"
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_view.h"
#include "engine/files/files.h"

using Offers = BattleMainUI::UI_BattleMainUI::Offers;

// Returns the key of the preference that stores this player's offers by position, such as "weekGift,monthcardIcon,,,,".
static std::string offerPositionsKey() {
    // The player's ID is part of the key, so two accounts on one device keep separate positions.
    return "offer_places_" + AccountProx::inst().getUId();
}

// Fills the two lists that PlaceOffers works on. The order of m_offers is the priority: when there
// are too many offers, those at the end lose their place first.
void BattleMainView::PrepareOffers() {
    PATCHABLE(BattleMainView::PrepareOffers);
    const BattleMainUI::UI_BattleMainUI& view = *mContentPane();
    // Free rewards and playable events come first.
    m_offers = {view.m_weekGift,     view.m_freeChest,     view.m_challengeItem,   view.m_fristRecharge,
                view.m_piggy,        view.m_rareHeroFlash, view.m_legendHeroFlash, view.m_LimitedCharge,
                view.m_RemainCharge, view.m_ExtraGemIcon,  view.m_monthcardIcon,   view.m_vipIcon,
                view.m_rebateBtn};
    // Each comma ends one entry, and an empty name adds an entry too, because the index in
    // m_placedOffers is the position. Without a stored preference the list starts empty, and
    // PlaceOffers fills it by priority.
    std::istringstream names(engine::Preferences::getText(offerPositionsKey()).value_or(""));
    for (std::string name; std::getline(names, name, ',');)
        m_placedOffers.push_back(dynamic_cast<ui::Component*>(view.child(name)));
    view.m_showPublicRebate->onChanged.add({this, &BattleMainView::PlaceOffers});  // RebateView.lua changes it
    mContentPane()->onResized.add({this, &BattleMainView::PlaceOffers});
    // Scripts can show and hide other offers at any time.
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &BattleMainView::PlaceOffers);
    view.m_offersBtn->onClick.set({this, &BattleMainView::ShowAllOffers});
    view.m_offersClose->onClick.set({this, &BattleMainView::CloseOffers});
    view.m_offersCover->onClick.set({this, &BattleMainView::CloseOffers});
}

static bool hasBadge(const ui::Component& offer) {
    for (const char* name : {"redPoint", "achieveRedPoint"})
        if (const ui::Widget* badge = offer.child(name); badge && badge->shown()) return true;
    return false;
}

// Needs the offer's current width: an offer 100 wide with its middle at 300 gets x = 250.
static void setTopCentre(ui::Widget& offer, float middle, float top) {
    offer.setPosition(middle - offer.width() / 2, top);
}

// Runs every second as well as after changes, so it must give the same layout when nothing has
// changed.
void BattleMainView::PlaceOffers() {
    PATCHABLE(BattleMainView::PlaceOffers);
    const BattleMainUI::UI_BattleMainUI& view = *mContentPane();
    std::vector<ui::Component*> visibleOffers;
    // Undo the hiding that an earlier call did for lack of room, or an offer could not come back
    // when a place becomes free. An offer that still isn't shown takes no place.
    for (ui::Component* offer : m_offers) {
        offer->setVisible(true);
        if (offer->shown()) visibleOffers.push_back(offer);
    }
    const std::array<const ui::Widget*, 5> places{view.m_offerPlace0, view.m_offerPlace1, view.m_offerPlace2,
                                                  view.m_offerPlace3, view.m_offerPlace4};
    const bool isMany = visibleOffers.size() > places.size();
    // If the open panel's offers drop to five or fewer, the code goes on instead, and the next
    // line leaves the panel state.
    if (isMany && view.m_offers.shows(Offers::all)) return SpreadOffers(visibleOffers);
    view.m_offers.show(isMany ? Offers::many : Offers::few);
    bool hasHiddenBadge = false;
    // With seven visible offers, the button takes the fifth place and room is min(7, 4) = 4, so
    // the last three are hidden. With three offers, room is 3 and none is hidden.
    const size_t room = std::min(visibleOffers.size(), places.size() - (isMany ? 1 : 0));
    for (size_t i = room; i < visibleOffers.size(); ++i) {
        visibleOffers[i]->setVisible(false);
        hasHiddenBadge = hasHiddenBadge || hasBadge(*visibleOffers[i]);
    }
    view.m_offersBtn->m_news.show(hasHiddenBadge);
    visibleOffers.resize(room);
    // Keep each offer in its position, or players who tap it by habit would open another one.
    m_placedOffers.resize(places.size() - (isMany ? 1 : 0));
    for (ui::Component*& placed : m_placedOffers)
        if (std::ranges::count(visibleOffers, placed) == 0) placed = nullptr;
    // A new offer takes the first free position. The search finds one, as there are at least as
    // many positions as offers left in the list.
    for (ui::Component* offer : visibleOffers)
        if (std::ranges::count(m_placedOffers, offer) == 0) *std::ranges::find(m_placedOffers, nullptr) = offer;
    // The comma follows empty positions too, so that PrepareOffers reads each name back at the
    // same index.
    std::string names;
    for (size_t i = 0; i < m_placedOffers.size(); ++i) {
        if (m_placedOffers[i]) {
            names += m_placedOffers[i]->name;
            setTopCentre(*m_placedOffers[i], places[i]->x() + places[i]->width() / 2, places[i]->y());
        }
        names += ',';
    }
    // Write only on a change, since this code runs every second.
    if (engine::Preferences::getText(offerPositionsKey()) != names)
        engine::Preferences::setText(offerPositionsKey(), names);
}

// Places all offers in rows on the panel.
void BattleMainView::SpreadOffers(const std::vector<ui::Component*>& visibleOffers) {
    PATCHABLE(BattleMainView::SpreadOffers, visibleOffers);
    constexpr int columns = 4;
    constexpr float above = 130, below = 30, side = 60, rowHeight = 216;
    ui::Widget& panel = *mContentPane()->m_offersPanel;
    // Rounds up: nine offers give (9 + 3) / 4 = 3 rows and a height of 130 + 3 * 216 + 30 = 808.
    const int rows = (static_cast<int>(visibleOffers.size()) + columns - 1) / columns;
    panel.setHeight(above + static_cast<float>(rows) * rowHeight + below);
    const float columnWidth = (panel.width() - 2 * side) / columns;
    // On a panel 720 wide, columns are (720 - 120) / 4 = 150 wide. The sixth offer (i = 5) is in
    // column 1 of row 1: its middle is 60 + 150 * 1.5 = 285 from the panel's left, its top 130 +
    // 216 = 346 below the panel's top.
    for (int i = 0; i < static_cast<int>(visibleOffers.size()); ++i)
        setTopCentre(*visibleOffers[static_cast<size_t>(i)],
                     panel.x() + side + columnWidth * (static_cast<float>(i % columns) + 0.5f),
                     panel.y() + above + static_cast<float>(i / columns) * rowHeight);
}

void BattleMainView::ShowAllOffers() {
    PATCHABLE(BattleMainView::ShowAllOffers);
    // Set the state before the call, because PlaceOffers reads it to choose between the panel and
    // the places.
    mContentPane()->m_offers.show(Offers::all);
    PlaceOffers();
    mContentPane()->m_showOffers->play();
    // Stop earlier listeners first, so that opening the panel again doesn't leave two of them for
    // the escape key.
    m_menuListens.stop();
    m_menuListens.to(GameEventType::EVENT_CLICK_ESCAPE, this, &BattleMainView::CloseOffers);
}

bool BattleMainView::IsMenuOpen() const {
    PATCHABLE(BattleMainView::IsMenuOpen);
    return mContentPane()->m_showOtherBtn.isOn() || mContentPane()->m_offers.shows(Offers::all);
}

void BattleMainView::CloseOffers() {
    PATCHABLE(BattleMainView::CloseOffers);
    m_menuListens.stop();
    // Any state but "all" keeps PlaceOffers from spreading the offers again. It then switches to
    // "many" itself if more than five are visible.
    mContentPane()->m_offers.show(Offers::few);
    PlaceOffers();
}
