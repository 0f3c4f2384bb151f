/*
 * Runs the window in which two players draft heroes colour by colour. All it shows comes from
 * m_CurChooseHeroData in PvpDataProxy: while the draft lasts, a routine asks for that state once a
 * second, and RefreshUI() redraws the slots from it and offers a pair of heroes if the player has
 * to choose. A tap sends the choice, and ChooseResultCallBack() then lets both heroes fly to the
 * teams. During the flight m_IsMove holds the requests back. StopDataRqstCor() ends the requests
 * and fades the window out.
 */
#include "client/fight_ui/choose_hero_view.h"

#include "client/account/account_prox.h"
#include "client/config/hero_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "ui_packages/pvpplay/UI_xuankaHeroItem.h"

using engine::Routine;
using engine::Seconds;
using engine::Vec2;
using pvpplay::UI_ChooseHeroUI;
using Slot = pvpplay::UI_xuankaHeroItem;

REGISTER_WINDOW(ChooseHeroView, Layer::Draft);

static constexpr int secondsToWarn = 11;

// Returns the two heroes to choose from, for a colour from 1 to 4.
static const ChooseHero& heroPair(int color) {
    const ChooseHeroData& draft = PvpDataProxy::inst().m_CurChooseHeroData;
    // The array holds pointers, so the returned reference leads into the proxy's own data and not
    // to a copy. at() throws for a colour outside 1 to 4; 0 wraps around to a huge index.
    const std::array pairs = {&draft.heroColour1, &draft.heroColour2, &draft.heroColour3, &draft.heroColour4};
    return *pairs.at(static_cast<size_t>(color - 1));
}
static bool isOwnChoice(const ChooseHero& pair) {
    return pair.userId == AccountProx::inst().getUId();
}

static void showSlot(Slot* slot, Slot::UnknownCon state, int hero = 0) {
    slot->m_unknownCon.show(state);
    // Without a hero the slot keeps its former icon, and only its state changes.
    if (hero > 0) slot->m_icon->setUrl(UIHepler::GetItemBigIcon(hero));
}

void ChooseHeroView::OnInit() {
    // Remember the places from the layout before a flight moves the heroes. ResetHerosState() puts
    // them back there.
    m_originLeft = mContentPane()->m_leftHero->position();
    m_originRight = mContentPane()->m_rightHero->position();
}

void ChooseHeroView::OnShown() {
    delayTimeContinue = engine::startRoutine(this, ChooseHeroDataRqst());
}

Routine ChooseHeroView::ChooseHeroDataRqst() {
    PATCHABLE_ROUTINE(ChooseHeroView::ChooseHeroDataRqst);
    PvpDataProxy& fight = PvpDataProxy::inst();
    while (fight.m_CurChooseHeroData.isChoosing > 0) {
        co_await Seconds(1);
        // RefreshUI() cuts a flight short, so ask for no new state during one. Fly() asks for it
        // at the end instead.
        if (fight.m_IsChooseHeroChallenge && !m_IsMove) fight.ChooseHeroToFightData();
    }
}

void ChooseHeroView::ResetHerosState() {
    PATCHABLE(ChooseHeroView::ResetHerosState);
    m_IsMove = false;  // a hero that is still moving stops here
    UI_ChooseHeroUI& view = *mContentPane();
    for (ui::Loader* hero : {view.m_leftHero, view.m_rightHero}) {
        // Stop the animations first, as a running one would overwrite the scale and the position
        // set below.
        engine::Tween::killAll(hero);
        hero->setScale(1, 1);
    }
    view.m_leftHero->setPosition(m_originLeft.x, m_originLeft.y);
    view.m_rightHero->setPosition(m_originRight.x, m_originRight.y);
}

void ChooseHeroView::RefreshUI() {
    PATCHABLE(ChooseHeroView::RefreshUI);
    ResetHerosState();
    UI_ChooseHeroUI& view = *mContentPane();
    const ChooseHeroData& draft = PvpDataProxy::inst().m_CurChooseHeroData;
    // This must come before the loop, because Offer() switches the window to `choosing` from
    // within it.
    view.m_selectType.show(UI_ChooseHeroUI::SelectType::waiting);
    // Go from the last colour to the first, so that the first colour that the player still has to choose is shown in
    // the end.
    for (int color = 4; color > 0; --color) ShowSlots(color);
    // When the draft is over, the window shows only the teams for a moment: nobody chooses, and no time runs.
    const bool isOver = draft.isChoosing < 1;
    view.m_waitTitle->setAlpha(isOver ? 0 : 1);
    view.m_n141->setAlpha(isOver ? 0 : 1);  // the sign and the time
    if (isOver) return;
    view.m_timeBar->setMax(draft.remainTimeLimit);
    view.m_timeBar->tweenValue(draft.chooseRemainTime, 0.3);
    view.m_timenumber->setVar("time", std::to_string(draft.chooseRemainTime))->applyVars();
    // The warning starts at 10 seconds, as 11 is not below the limit.
    view.m_timeCon.show(draft.chooseRemainTime < secondsToWarn);
    view.m_timeBar->m_typeCon->setSelectedIndex(view.m_timeCon->selectedIndex());
}

// Shows what was chosen for a colour. The rival's own choices stay hidden.
void ChooseHeroView::ShowSlots(int color) {
    PATCHABLE(ChooseHeroView::ShowSlots, color);
    const ChooseHero& pair = heroPair(color);
    auto* own = mContentPane()->m_downherolist->row<Slot>(color - 1);
    auto* rival = mContentPane()->m_topherolist->row<Slot>(color - 1);
    const bool picked = pair.choseHeroId > 0;
    if (!picked || !isOwnChoice(pair)) {
        showSlot(own, picked ? Slot::UnknownCon::hidden : Slot::UnknownCon::open);
        showSlot(rival, picked ? Slot::UnknownCon::hidden : Slot::UnknownCon::open);
        // A later call replaces this offer. If colours 2 and 4 are both still open for the player,
        // 4 is offered first and then 2 takes its place.
        if (!picked && isOwnChoice(pair)) Offer(color, pair);
        return;
    }
    showSlot(own, Slot::UnknownCon::shown, pair.choseHeroId);
    // The rival gets what is left: from heroes 7 and 9, a choice of 9 gives the rival 7.
    showSlot(rival, Slot::UnknownCon::shown, pair.choseHeroId == pair.heroId1 ? pair.heroId2 : pair.heroId1);
}

void ChooseHeroView::Offer(int color, const ChooseHero& pair) {
    PATCHABLE(ChooseHeroView::Offer, color, pair);
    UI_ChooseHeroUI& view = *mContentPane();
    view.m_selectType.show(UI_ChooseHeroUI::SelectType::choosing);
    const auto offer = [color](ui::Loader* picture, ui::TextField* name, int hero) {
        const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero);
        name->setText(row ? UIHepler::GetString(row->name) : "");
        picture->setUrl(UIHepler::GetItemBigIcon(hero));
        // The handler runs long after this method, so it holds its own copies of the colour and
        // the hero.
        picture->onClick.set([color, hero] { PvpDataProxy::inst().ChooseHeroToFight(color, hero); });
    };
    offer(view.m_leftHero, view.m_leftName, pair.heroId1);
    offer(view.m_rightHero, view.m_rightName, pair.heroId2);
}

void ChooseHeroView::ChooseResultCallBack(int whitch) {
    PATCHABLE(ChooseHeroView::ChooseResultCallBack, whitch);
    m_IsMove = false;
    if (whitch < 1 || whitch > 4) return;
    m_IsMove = true;
    UI_ChooseHeroUI& view = *mContentPane();
    const ChooseHero& pair = heroPair(whitch);
    // Offer() puts heroId1 on the left. The proxy must already hold the choice here, since any
    // other value of choseHeroId counts as the right hero.
    const bool left = pair.choseHeroId == pair.heroId1;
    Fly(view.m_leftHero, left ? view.m_downherolist : view.m_topherolist, whitch - 1);
    Fly(view.m_rightHero, left ? view.m_topherolist : view.m_downherolist, whitch - 1);
}

void ChooseHeroView::Fly(ui::Widget* hero, ui::List* team, int slot) {
    PATCHABLE(ChooseHeroView::Fly, hero, team, slot);
    const ui::Widget* goal = team->childAt(slot);
    if (!goal) return;
    // The hero shrinks to half its size and stops at the lower edge of the slot.
    const Vec2 at = goal->localToWidget(mContentPane(),
                                        {goal->width() / 2 - hero->width() / 4, goal->height() - hero->height() / 2});
    // The sums assume that the hero shrinks towards its upper left corner. With a slot of 120 by
    // 150 and a hero of 200 by 200, x is 60 - 50 = 10 and y is 150 - 100 = 50, so the picture of
    // 100 by 100 is centred and ends at 150.
    hero->moveTo(at.x, at.y, 0.5);
    hero->scaleTo(0.5f, 0.5f, 0.5)->onComplete({this, [this] {
                                                    m_IsMove = false;
                                                    PvpDataProxy::inst().ChooseHeroToFightData();
                                                }});
}

void ChooseHeroView::StopDataRqstCor() {
    PATCHABLE(ChooseHeroView::StopDataRqstCor);
    delayTimeContinue.stop();
    // A second call restarts the wait, so two routines never hide the window side by side.
    hideContinue.stop();
    hideContinue = engine::startRoutine(this, HideChooseView());
}

Routine ChooseHeroView::HideChooseView() {
    PATCHABLE_ROUTINE(ChooseHeroView::HideChooseView);
    co_await Seconds(1);
    mContentPane()->m_hide->play({this, &ChooseHeroView::Hide});
}
