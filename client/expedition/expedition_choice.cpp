/*
 * Fills the teams of expeditions in three windows: one for the player's own heroes, one for a
 * helper from the guild, and one that shows the teams that are ready to leave together. The first
 * two work on the expedition that ExpeditionProxy reports as selected and hide themselves if there
 * is none. The hero window writes a tap straight into that expedition's team, while the helper
 * window collects the choice in its temp fields until the OK button copies it over. All three
 * redraw on EVENT_EXPEDITION_UPDATE, so their draw methods must cope with data that has changed
 * since the last call.
 */
#include "client/expedition/expedition_choice.h"

#include <algorithm>

#include "client/account/account_prox.h"
#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/expedition/expedition_rows.h"
#include "client/expedition/expedition_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

using ExpeditionUI::UI_AssistPlayerItem;
using ExpeditionUI::UI_ExpeditionAssistView;
using ExpeditionUI::UI_ExpeditionHeroView;
using ExpeditionUI::UI_HeroCom;
using ExpeditionUI::UI_QuickDispatchItem;
using Status = UI_HeroCom::StausCtrl;

REGISTER_WINDOW(ExpeditionHeroView, Layer::Notice);
REGISTER_WINDOW(ExpeditionAssistView, Layer::Notice);
REGISTER_WINDOW(ExpeditionQuickDispatchView, Layer::Notice);

static const TextId noGuildsName = 50007, fightersStay = 100915;

// Both the number of columns in the hero list and the number of seats in a helper's row. Loops run
// from 0 to 3 and add 1 to get the E_HeroColor value.
static constexpr int colourCount = 4;

// ---- Heroes

void ExpeditionHeroView::OnInit() {
    UI_ExpeditionHeroView& view = *mContentPane();
    // The OK button merely closes the window, because SelectHero has already changed the team.
    CloseBy({view.m_closeBtn, view.m_cover, view.m_okBtn});
}

void ExpeditionHeroView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ExpeditionHeroView::UpdateRemainTime);
    m_listening.to(GameEventType::EVENT_EXPEDITION_UPDATE, this, &ExpeditionHeroView::UpdateUI);
    m_listening.to(heroProxy::inst().changed, this, &ExpeditionHeroView::UpdateUI);
}

void ExpeditionHeroView::OnShown() {
    UpdateUI();
}

// The window below shows the team, so redraw it.
void ExpeditionHeroView::OnHide() {
    ExpeditionSys::inst().RefreshDispatchView();
}

void ExpeditionHeroView::UpdateUI() {
    PATCHABLE(ExpeditionHeroView::UpdateUI);
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    // An update can take the selected expedition away while the window is open, so this is checked
    // at each redraw.
    if (!expedition) return Hide();
    // Put the heroes who can't go at the end. The others stay sorted by power.
    m_queues.assign(colourCount, {});
    size_t longest = 0;
    for (int i = 0; i < colourCount; ++i) {
        std::vector<HeroRef>& queue = m_queues[static_cast<size_t>(i)];
        // Copies the list, so that the reordering below doesn't touch the one in heroProxy. If
        // there is no list for a colour, its queue stays empty.
        if (const auto* heroes = heroProxy::inst().GetHeroesListByColor(static_cast<E_HeroColor>(i + 1)))
            queue = *heroes;
        // The partition has to be stable: a plain one could mix up the order by power within the
        // two groups.
        std::ranges::stable_partition(queue, [](const HeroRef& hero) { return ExpeditionProxy::MayGo(*hero); });
        longest = std::max(longest, queue.size());
    }
    UI_ExpeditionHeroView& view = *mContentPane();
    // The list is filled row by row, so it needs four cells for each place of the longest queue.
    // With queues of 5, 2, 0 and 3 heroes it gets 4 * 5 = 20 cells, of which 10 stay without a
    // hero.
    view.m_heroList->show(colourCount * longest, this, &ExpeditionHeroView::HeroItemRender);
    const HeroTeamData& team = *expedition->dispatchHeroTeam;
    // The team needs an entry for each of the four colours, with null for an empty seat.
    view.m_greenHeroCheckCtrl.show(team.heroes.at(E_HeroColor::GREEN) != nullptr);
    view.m_redHeroCheckCtrl.show(team.heroes.at(E_HeroColor::RED) != nullptr);
    view.m_blueHeroCheckCtrl.show(team.heroes.at(E_HeroColor::BLUE) != nullptr);
    view.m_yellowHeroCheckCtrl.show(team.heroes.at(E_HeroColor::YELLOW) != nullptr);
    view.m_powerTXt->setText(Helper::GetMoneyStr(expedition->power()));
    // The helper's power counts towards the total here, although this window can't change the
    // helper.
    view.m_targetTeamPowerTxt->setVar("power", Helper::GetMoneyStr(team.GetTeamPower() + expedition->helperPower()))
        ->setVar("targetPower", Helper::GetMoneyStr(expedition->power()))
        ->applyVars();
}

// Turns a cell number into a column and a place in its queue. Cell 9 gives column 9 % 4 = 1, which
// is red, and place 9 / 4 = 2, the third red hero. If there are just two red heroes, the result is
// null.
HeroRef ExpeditionHeroView::GetHeroInfoByListIndex(int index) const {
    PATCHABLE(ExpeditionHeroView::GetHeroInfoByListIndex, index);
    const std::vector<HeroRef>& queue = m_queues.at(static_cast<size_t>(index % colourCount));
    const auto place = static_cast<size_t>(index / colourCount);
    return place < queue.size() ? queue[place] : nullptr;
}

void ExpeditionHeroView::HeroItemRender(int index, UI_HeroCom& card) {
    PATCHABLE(ExpeditionHeroView::HeroItemRender, index, card);
    const HeroRef hero = GetHeroInfoByListIndex(index);
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    // A cell without a hero is hidden but keeps its place in the list. Otherwise the cards after
    // it would move into the wrong column.
    card.setVisible(hero && expedition);
    if (!hero || !expedition) return;
    ExpeditionUIExtension::SetBaseInfo(&card, *hero);
    // A card is drawn many times, so the old handler must go first. The branch for heroes who are
    // away sets no new one and would otherwise keep a tap from an earlier state.
    card.onClick.clear();
    // Must come before the other branches, since this is the one that shows the remaining time.
    if (hero->state == E_HeroState::ExpeditionDispatch) {
        card.m_stausCtrl.show(Status::away);
        card.m_dispatchRemainTimeTtx->setText(TimeUtils::SecondsToTimeString(hero->expeditionRemainTime));
    } else if (!ExpeditionProxy::MayGo(*hero)) {
        card.m_stausCtrl.show(Status::fights);
        card.onClick.set([] { FloatTipsController::inst().ShowTips(fightersStay); });
    } else {
        const HeroRef& chosen = expedition->dispatchHeroTeam->heroes.at(hero->colour);
        // Compares IDs, so the mark doesn't depend on both references pointing to the same object.
        card.m_stausCtrl.show(chosen && chosen->ID == hero->ID ? Status::chosen : Status::hero);
        // Captures the hero and not the index, because after a redraw the same index can belong to
        // another hero.
        card.onClick.set([this, hero] { SelectHero(hero); });
    }
}

// Puts a hero into the team, or removes this hero if already chosen.
void ExpeditionHeroView::SelectHero(const HeroRef& hero) {
    PATCHABLE(ExpeditionHeroView::SelectHero, hero);
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    if (!expedition) return Hide();
    // A reference to the seat inside the team, so the assignment below changes the expedition
    // itself. There is one seat for each colour: if hero 7 sits there, a tap on hero 9 of the same
    // colour replaces him, and a second tap on hero 9 empties the seat.
    HeroRef& place = expedition->dispatchHeroTeam->heroes.at(hero->colour);
    place = place && place->ID == hero->ID ? nullptr : hero;
    // Nothing is sent to the server here, so the window redraws itself without waiting for an
    // event.
    UpdateUI();
}

void ExpeditionHeroView::UpdateRemainTime() {
    PATCHABLE(ExpeditionHeroView::UpdateRemainTime);
    const ExpeditionModel& all = ExpeditionProxy::inst().data;
    // Runs once a second. It skips the redraw if both counts are zero; otherwise HeroItemRender
    // reads the remaining times again.
    if (all.dispatchCount > 0 || all.canRewardCount > 0) mContentPane()->m_heroList->refreshVirtualList();
}

// ---- Helpers

void ExpeditionAssistView::OnInit() {
    UI_ExpeditionAssistView& view = *mContentPane();
    // The OK button isn't in this list, because it has to store the choice before the window
    // closes. Closing in the other two ways drops the choice.
    CloseBy({view.m_closeBtn, view.m_cover});
    view.m_okBtn->onClick.set({this, &ExpeditionAssistView::OnOkBtnClick});
}

void ExpeditionAssistView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ExpeditionAssistView::UpdateRemainTime);
    m_listening.to(GameEventType::EVENT_EXPEDITION_UPDATE, this, &ExpeditionAssistView::RefreshView);
}

void ExpeditionAssistView::OnShown() {
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    if (!expedition) return Hide();
    // Starts from the helper the expedition already has. He is marked as chosen, and OK without a
    // further tap keeps him if he is still in the list.
    tempUid = expedition->guildAssistUid;
    tempNickName = expedition->guildAssistNickName;
    tempHeroData = expedition->guildAssistHero;
    // Fills in the time at once, so that the text isn't out of date until the next tick.
    UpdateRemainTime();
    RefreshView();
}

void ExpeditionAssistView::RefreshView() {
    PATCHABLE(ExpeditionAssistView::RefreshView);
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    if (!expedition) return Hide();
    UI_ExpeditionAssistView& view = *mContentPane();
    // Counts the helper from the temp fields, not the one stored in the expedition, so the player
    // sees the effect before confirming. With 5000 needed and a team of 3000, a helper of 2500
    // gives 5500 and the goal is met; without him it stays at 3000.
    const int needed = expedition->power(), team = expedition->dispatchHeroTeam->GetTeamPower(),
              help = tempHeroData ? tempHeroData->combat : 0;
    view.m_powerTXt->setText(Helper::GetMoneyStr(needed));
    view.m_meetTeamPowerCtrl.show(team + help >= needed);
    view.m_targetTeamPowerTxt->setVar("power", Helper::GetMoneyStr(team + help))
        ->setVar("targetPower", Helper::GetMoneyStr(needed))
        ->applyVars();
    ExpeditionUIExtension::ShowPower(*view.m_powerBar, needed, team, help);
    view.m_assistPlayerList->show(ExpeditionProxy::inst().data.assistPlayerDatas.size(), this,
                                  &ExpeditionAssistView::AssistPlayerItemRenderer);
}

void ExpeditionAssistView::AssistPlayerItemRenderer(int index, UI_AssistPlayerItem& row) {
    PATCHABLE(ExpeditionAssistView::AssistPlayerItemRenderer, index, row);
    const auto& helpers = ExpeditionProxy::inst().data.assistPlayerDatas;
    // The helper list can change between two draws, so an index past its end is ignored.
    if (static_cast<size_t>(index) >= helpers.size()) return;
    const ExpeditionAssistPlayerData& helper = helpers[static_cast<size_t>(index)];
    UIHepler::SetAvatarAndFrame(row.m_headIcon, helper.avatarId, helper.avatarFrameId);
    row.m_nameText->setText(helper.nickName);
    row.m_rankScoreText->setText(Helper::GetMoneyStr(helper.cup));
    const std::string badge = UIHepler::GetGuildBadgePath(helper.guildId);
    row.m_guildName->setText(helper.guildId.empty() ? std::string(noGuildsName) : helper.guildName);
    // An empty path means there is no badge to show, so a fixed picture takes its place.
    row.m_guild_badgeicon->setUrl(badge.empty() ? "ui://0al9flw1w3wibw" : badge);
    // The player's own row appears in the list too, but its cards don't react to taps. So nobody
    // can choose himself as a helper.
    const bool isOther = helper.uid != AccountProx::inst().getUId();
    UI_HeroCom* const cards[] = {row.m_hero1, row.m_hero2, row.m_hero3, row.m_hero4};
    for (int i = 0; i < colourCount; ++i) {
        cards[i]->setTouchable(isOther);
        // The cards follow the order of the colours: index 0 becomes colour 1 for m_hero1, and
        // index 3 becomes colour 4 for m_hero4.
        SetHeroInfoView(*cards[i], helper.heroes.heroes.at(static_cast<E_HeroColor>(i + 1)), index);
    }
}

void ExpeditionAssistView::SetHeroInfoView(UI_HeroCom& card, const HeroRef& hero, int index) {
    PATCHABLE(ExpeditionAssistView::SetHeroInfoView, card, hero, index);
    // Comes before the return for an empty seat, which must not keep the handler of a hero shown
    // there earlier.
    card.onClick.clear();
    ExpeditionUIExtension::ShowSeat(&card, hero);
    if (!hero) return;
    // The caller has already checked the index against this list.
    const auto& helper = ExpeditionProxy::inst().data.assistPlayerDatas.at(static_cast<size_t>(index));
    // The player must match as well as the hero, so that an equal hero ID in another player's row
    // isn't marked.
    const bool isChosen = tempHeroData && tempUid == helper.uid && tempHeroData->ID == hero->ID;
    // Set after ShowSeat, so that the drawing of the seat can't replace this status.
    if (isChosen) card.m_stausCtrl.show(Status::chosen);
    // The handler of the chosen hero passes null, which makes a second tap cancel the choice. It
    // keeps the index and not the helper, so OnHeroItemClick checks the range again when the tap
    // comes.
    card.onClick.set([this, chosen = isChosen ? nullptr : hero, index] { OnHeroItemClick(chosen, index); });
}

// `hero` is null if the player cancels the choice.
void ExpeditionAssistView::OnHeroItemClick(const HeroRef& hero, int index) {
    PATCHABLE(ExpeditionAssistView::OnHeroItemClick, hero, index);
    const auto& helpers = ExpeditionProxy::inst().data.assistPlayerDatas;
    if (static_cast<size_t>(index) >= helpers.size()) return;
    const ExpeditionAssistPlayerData& helper = helpers[static_cast<size_t>(index)];
    tempHeroData = hero;
    // The three temp fields change together, so the name and the ID don't outlive a cancelled
    // hero.
    tempUid = hero ? helper.uid : "";
    tempNickName = hero ? helper.nickName : "";
    RefreshView();
}

void ExpeditionAssistView::UpdateRemainTime() {
    PATCHABLE(ExpeditionAssistView::UpdateRemainTime);
    const int left = ExpeditionProxy::inst().data.guildAssistRemainTime;
    mContentPane()->m_remainTime->setVar("time", TimeUtils::SecondsToTimeString(left))->applyVars();
}

// Sets the chosen helper. If the helper has left the guild meanwhile, the expedition gets none.
void ExpeditionAssistView::OnOkBtnClick() {
    PATCHABLE(ExpeditionAssistView::OnOkBtnClick);
    const auto& helpers = ExpeditionProxy::inst().data.assistPlayerDatas;
    // Searches by uid, because the position in the list may have changed since the tap.
    const auto helper = std::ranges::find(helpers, tempUid, &ExpeditionAssistPlayerData::uid);
    if (const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData()) {
        // Clears the old helper in any case. This is how a cancelled choice takes effect, and no
        // part of the old helper is left beside the new one.
        expedition->ClearAssist();
        if (tempHeroData && helper != helpers.end()) {
            // The position in the list as it is now: the third helper gives 2.
            expedition->guildAssistPlayerIndex = static_cast<int>(helper - helpers.begin());
            expedition->guildAssistUid = tempUid;
            expedition->guildAssistNickName = tempNickName;
            expedition->guildAssistHero = tempHeroData;
        }
    }
    // Has to follow the assignments above, because the window below draws the helper from the
    // expedition.
    ExpeditionSys::inst().RefreshDispatchView();
    Hide();
}

// ---- All teams together

void ExpeditionQuickDispatchView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_cover});
    // Doesn't close the window. RefreshView hides it as soon as no team is ready any more.
    mContentPane()->m_okBtn->onClick.set([] { ExpeditionProxy::inst().QuickDispatchTask(); });
}

void ExpeditionQuickDispatchView::AddListeners() {
    m_listening.to(GameEventType::EVENT_EXPEDITION_UPDATE, this, &ExpeditionQuickDispatchView::RefreshView);
    m_listening.to(heroProxy::inst().changed, this, &ExpeditionQuickDispatchView::RefreshView);
}

void ExpeditionQuickDispatchView::OnShown() {
    RefreshView();
}

void ExpeditionQuickDispatchView::OnHide() {
    // Runs however the window closes, also when RefreshView hides it. The teams shown here
    // therefore don't stay behind if the player backs out.
    ExpeditionProxy::inst().ClearAllDispatchTeam();
}

void ExpeditionQuickDispatchView::RefreshView() {
    PATCHABLE(ExpeditionQuickDispatchView::RefreshView);
    // Kept in a member because DispatchItemRenderer looks up its rows by index. The number of rows
    // and their content must come from the same call, so the renderer doesn't ask the proxy again.
    dispatchList = ExpeditionProxy::inst().ReadyToLeave();
    if (dispatchList.empty()) return Hide();
    ui::List& list = *mContentPane()->m_itemList;
    list.show(dispatchList.size(), this, &ExpeditionQuickDispatchView::DispatchItemRenderer);
    constexpr int highestOnScreen = 4;
    // Comes after show, because the fit depends on the new number of rows.
    list.resizeToFit(highestOnScreen);
}

void ExpeditionQuickDispatchView::DispatchItemRenderer(int index, UI_QuickDispatchItem& row) {
    PATCHABLE(ExpeditionQuickDispatchView::DispatchItemRenderer, index, row);
    const ExpeditionData& expedition = *dispatchList.at(static_cast<size_t>(index));
    ExpeditionUIExtension::ShowReward(expedition, row.m_isHero, row.m_heroItem, row.m_itemIcon);
    row.m_qualityCtrl->setSelectedIndex(expedition.cfg->star);
    row.m_itemNameTxt->setText(UIHepler::GetString(expedition.cfg->reward));
    row.m_powerValueTxt->setText(Helper::GetMoneyStr(expedition.power()));
    row.m_itemCountTxt->setText("x" + Helper::GetMoneyStr(expedition.count));
    const auto& team = expedition.dispatchHeroTeam->heroes;
    // The seats have fixed colours, in the same order as in the window that prepares a single
    // expedition.
    ExpeditionUIExtension::ShowSeat(row.m_hero1, team.at(E_HeroColor::GREEN));
    ExpeditionUIExtension::ShowSeat(row.m_hero2, team.at(E_HeroColor::RED));
    ExpeditionUIExtension::ShowSeat(row.m_hero3, team.at(E_HeroColor::BLUE));
    ExpeditionUIExtension::ShowSeat(row.m_hero4, team.at(E_HeroColor::YELLOW));
}
