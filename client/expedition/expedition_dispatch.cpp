/*
 * Prepares the selected expedition and sends it off. RefreshView draws the reward, the team and
 * the helper from the data in ExpeditionProxy, and runs again when the expeditions or the heroes
 * change. The seats and helper buttons lead to the windows that change the team, and these call
 * back through ExpeditionSys for a redraw. The start button turns the same data into a request.
 * Hiding the window resets the selection, so an expedition must be selected before it is shown
 * again.
 */
#include "client/expedition/expedition_dispatch.h"

#include <algorithm>

#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/expedition/expedition_rows.h"
#include "client/expedition/expedition_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/lobby/main_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using ExpeditionUI::UI_ExpeditionDispatchView;

REGISTER_WINDOW(ExpeditionDispatchView, Layer::Notice);

static const TextId choiceOpensAtLevel = 100903, nobodyIsStrongEnough = 100904, noHelpLeft = 100911, askAGuild = 100912,
                    joinAGuild = 100913, seeGuilds = 100914;

// The 92 is a key and not the level itself: valueOf returns the level that is needed.
static constexpr Parameter levelOfTheChoice{92};

void ExpeditionDispatchView::OnInit() {
    UI_ExpeditionDispatchView& view = *mContentPane();
    view.m_closeBtn->onClick.set({this, &ExpeditionDispatchView::CloseView});
    view.m_cover->onClick.set({this, &ExpeditionDispatchView::CloseView});
    view.m_quickSelectBtn->onClick.set({this, &ExpeditionDispatchView::OnQuictSelectBtnClick});
    view.m_startBtn->onClick.set({this, &ExpeditionDispatchView::OnDispatchBtnClick});
    // All four seats open the same window, since it shows the heroes of all colours side by side.
    for (ui::Widget* seat : {view.m_hero1, view.m_hero2, view.m_hero3, view.m_hero4})
        seat->onClick.set([] { ExpeditionSys::inst().ShowExpeditionHeroView(); });
    view.m_assistBtn->onClick.set({this, &ExpeditionDispatchView::OnAssistBtnClick});
    // Opens the helper window directly, without the guild and limit checks of OnAssistBtnClick.
    // SetAssistInfo puts the helper's avatar on this button.
    view.m_assistHeroBtn->onClick.set([] { ExpeditionSys::inst().ShowExpeditionAssistView(); });
}

void ExpeditionDispatchView::AddListeners() {
    CloseOnEscape();
    m_listening.to(GameEventType::EVENT_EXPEDITION_UPDATE, this, &ExpeditionDispatchView::RefreshView);
    m_listening.to(heroProxy::inst().changed, this, &ExpeditionDispatchView::RefreshView);
}

void ExpeditionDispatchView::OnShown() {
    RefreshView();
}

void ExpeditionDispatchView::OnHide() {
    ExpeditionProxy& expeditions = ExpeditionProxy::inst();
    // Must run before the index is reset, because the index is what leads to the expedition. The
    // heroes aren't cleared here; CloseView does that.
    if (const ExpeditionRef expedition = expeditions.GetCurrSelectExpeditionData()) expedition->ClearAssist();
    expeditions.currSelectExpeditionIndex = -1;
}

void ExpeditionDispatchView::RefreshView() {
    PATCHABLE(ExpeditionDispatchView::RefreshView);
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    if (!expedition) return Hide();
    SetErrand(*expedition);
    SetTeamInfo(*expedition);
    SetAssistInfo(*expedition);
}

void ExpeditionDispatchView::SetErrand(const ExpeditionData& expedition) {
    PATCHABLE(ExpeditionDispatchView::SetErrand, expedition);
    UI_ExpeditionDispatchView& view = *mContentPane();
    view.m_titleTxt->setText(UIHepler::GetString(expedition.cfg->reward));
    // The grey look is a hint for the player. OnQuictSelectBtnClick tests the same level again and
    // explains it with a tip.
    view.m_quickSelectBtn->setGreyed(ExpeditionProxy::inst().data.level < valueOf(levelOfTheChoice));
    view.m_qualityCtrl->setSelectedIndex(expedition.cfg->star);
    ExpeditionUIExtension::ShowReward(expedition, view.m_rewardIsHero, view.m_heroItem, view.m_itemIcon);
    view.m_itemCountTxt->setText(engine::format("{0:N0}", expedition.count));
    view.m_expeditionTimeTxt->setVar("time", ExpeditionUIExtension::HoursOf(expedition))->applyVars();
}

// A helper adds power, but doesn't replace a hero of a missing colour.
void ExpeditionDispatchView::SetTeamInfo(const ExpeditionData& expedition) {
    PATCHABLE(ExpeditionDispatchView::SetTeamInfo, expedition);
    UI_ExpeditionDispatchView& view = *mContentPane();
    const HeroTeamData& team = *expedition.dispatchHeroTeam;
    // Ties each colour to its seat and its switch in one place, so that the loop treats all four
    // alike.
    const struct {
        E_HeroColor colour;
        ExpeditionUI::UI_HeroCom* seat;
        ui::Switch<> isTaken;
    } seats[] = {{E_HeroColor::GREEN, view.m_hero1, view.m_greenHeroCheckCtrl},
                 {E_HeroColor::RED, view.m_hero2, view.m_redHeroCheckCtrl},
                 {E_HeroColor::BLUE, view.m_hero3, view.m_blueHeroCheckCtrl},
                 {E_HeroColor::YELLOW, view.m_hero4, view.m_yellowHeroCheckCtrl}};
    for (const auto& [colour, seat, isTaken] : seats) {
        const HeroRef& hero = team.heroes.at(colour);
        ExpeditionUIExtension::ShowSeat(seat, hero);
        isTaken.show(hero != nullptr);
    }
    // The helper counts in full. With 5000 needed, a team of 3000 and a helper of 1500 make 4500,
    // which is shown in red. A helper of 2000 makes exactly 5000, and that is enough.
    const int needed = expedition.power(), power = team.GetTeamPower() + expedition.helperPower();
    const std::string text = power < needed ? "[color=#ff0000]{0}[/color]/{1}" : "{0}/{1}";
    view.m_meetTeamPowerCtrl.show(power >= needed);
    // Stricter than the switch above: three heroes with 6000 power against 5000 needed turn that
    // one on, but this one stays off until the team is full.
    view.m_canDispatch.show(team.CheckTeamFull() && power >= needed);
    view.m_targetPowerTxt->setVar("teamPower", engine::format(text, power, needed))->applyVars();
    view.m_targetTeamPowerTxt->setVar("power", Helper::GetMoneyStr(power))
        ->setVar("targetPower", Helper::GetMoneyStr(needed))
        ->applyVars();
    ExpeditionUIExtension::ShowPower(*view.m_powerBar, needed, team.GetTeamPower(), expedition.helperPower());
}

void ExpeditionDispatchView::SetAssistInfo(const ExpeditionData& expedition) {
    PATCHABLE(ExpeditionDispatchView::SetAssistInfo, expedition);
    UI_ExpeditionDispatchView& view = *mContentPane();
    const ExpeditionModel& all = ExpeditionProxy::inst().data;
    view.m_assistUnlockCtrl.show(!gameDataPorx::inst()._data.guildId.empty());
    // Goes by power and not by name, so a helper without power counts as none.
    view.m_assistCtrl.show(expedition.helperPower() > 0);
    // Never shows a negative number: with a limit of 3 and a count of 4, the result is 0 and the
    // text is a red 0/3.
    const int left = std::max(all.guildAssistLimit - all.guildAssistCount, 0);
    view.m_assistCountTxt
        ->setVar("txt", engine::format("[color={0}]{1}/{2}[/color]", left > 0 ? "#60ff00" : "#ff0000", left,
                                       all.guildAssistLimit))
        ->applyVars();
    const auto helper =
        std::ranges::find(all.assistPlayerDatas, expedition.guildAssistUid, &ExpeditionAssistPlayerData::uid);
    // Just the avatar comes from the list of helpers. Name and power are stored in the expedition,
    // so they still show if the helper is no longer in the list; the avatar is then left as it
    // was.
    if (helper != all.assistPlayerDatas.end())
        UIHepler::SetAvatarAndFrame(view.m_assistHeroBtn, helper->avatarId, helper->avatarFrameId);
    view.m_assistNicknameTxt->setVar("nickname", expedition.guildAssistNickName)->applyVars();
    view.m_helperPowerTxt->setVar("power", Helper::GetMoneyStr(expedition.helperPower()))->applyVars();
}

void ExpeditionDispatchView::CloseView() {
    PATCHABLE(ExpeditionDispatchView::CloseView);
    // Must come before Hide: OnHide sets the index to -1, and then it no longer tells which team
    // to clear.
    ExpeditionProxy::inst().ClearDispatchTeamDatas(ExpeditionProxy::inst().currSelectExpeditionIndex);
    Hide();
}

void ExpeditionDispatchView::OnQuictSelectBtnClick() {
    PATCHABLE(ExpeditionDispatchView::OnQuictSelectBtnClick);
    ExpeditionProxy& expeditions = ExpeditionProxy::inst();
    const int level = valueOf(levelOfTheChoice), index = expeditions.currSelectExpeditionIndex;
    if (expeditions.data.level < level) return FloatTipsController::inst().ShowTips(choiceOpensAtLevel(level));
    const auto team = expeditions.GetHeroTeamDataByExpeditionTask(index);
    // No team means that the proxy found none that could do it. The team chosen so far stays as it
    // is.
    if (!team) return FloatTipsController::inst().ShowTips(nobodyIsStrongEnough);
    expeditions.SetExpeditionSelectTeam(index, team);
    RefreshView();
}

// Sends the team without checking it. If it isn't complete, the server refuses it and explains why.
void ExpeditionDispatchView::OnDispatchBtnClick() {
    PATCHABLE(ExpeditionDispatchView::OnDispatchBtnClick);
    const ExpeditionRef expedition = ExpeditionProxy::inst().GetCurrSelectExpeditionData();
    if (!expedition) return Hide();
    ExpeditionDispatch dispatch;
    dispatch.taskIndex = expedition->index;
    // Empty seats are left out, so the list can be shorter than four and a position in it doesn't
    // tell the colour. Without a red hero, the yellow one is third.
    for (const auto& [colour, hero] : expedition->dispatchHeroTeam->heroes)
        if (hero) dispatch.heroList.push_back(hero->ID);
    dispatch.helperUserId = expedition->guildAssistUid;
    // An ID of 0 stands for no helper.
    dispatch.helperHeroId = expedition->guildAssistHero ? expedition->guildAssistHero->ID : 0;
    // The request takes a list, here with a single entry. The window stays open and follows the
    // next update event.
    ExpeditionProxy::inst().ExpeditionDispatchRqst({dispatch});
}

void ExpeditionDispatchView::OnAssistBtnClick() {
    PATCHABLE(ExpeditionDispatchView::OnAssistBtnClick);
    constexpr Parameter rankOfGuilds{40004};
    const ExpeditionModel& all = ExpeditionProxy::inst().data;
    const gameData& player = gameDataPorx::inst()._data;
    // Members of a guild either get the helper window or learn that their limit is used up. The
    // code below is for players without a guild.
    if (!player.guildId.empty()) {
        if (all.guildAssistCount >= all.guildAssistLimit) return FloatTipsController::inst().ShowTips(noHelpLeft);
        return ExpeditionSys::inst().ShowExpeditionAssistView();
    }
    // A player below this rank gets just a tip. From this rank on, the message box offers the way
    // to the guilds.
    if (player.rank < valueOf(rankOfGuilds)) return FloatTipsController::inst().ShowTips(joinAGuild);
    MsgBoxController::inst().ShowMsgBox(
        {.title = askAGuild, .content = joinAGuild, .btnText = seeGuilds, .okBtnClick = [] {
             // Runs later, when the player presses the button, so it finds the window by its type
             // instead of capturing it. The window closes before the main view opens its page.
             uiWindowManager::inst().HideWindow<ExpeditionDispatchView>();
             MainView::Open(E_MainViewRelevanceView::UNION);
         }});
}
