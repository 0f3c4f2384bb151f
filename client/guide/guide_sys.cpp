#include "client/guide/guide_sys.h"

#include <algorithm>
#include <tuple>

#include "client/account/sdk_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/guide_config.h"
#include "client/config/world_par_config.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_view.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/guide.h"
#include "common/messages/player.h"
#include "engine/base/clock.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/root.h"

static constexpr int mainLine = 1;
static constexpr int firstInLobby = 29;  // step of the main line, behind the opening fight
static constexpr const char* theBattle = "play";

void GuideSys::OnEnter() {
    PATCHABLE(GuideSys::OnEnter);
    m_listening.to(this, &GuideSys::InitGuideData);
    m_listening.to(GameEventType::EVENT_PLAYER_LOGIN, this, &GuideSys::Forget);
    m_listening.to(GameEventType::EVENT_SHOWWINDOW, this, &GuideSys::DelayCheckTriggerGuide);
    constexpr int lobbyIsFree = 28;
    AutoPopViewSys::inst().MayPop = [] { return GuideSys::inst().m_CurGuideIndex >= lobbyIsFree; };
}

void GuideSys::Forget() {
    PATCHABLE(GuideSys::Forget);
    m_CurGuideIndex = 0;
    m_IsMouseMove = m_resting = m_returns = false;
    m_quiet = 0;
    currGuideCfg = nullptr;
    currGuideCfgs.clear();
    m_unsaved.clear();
    delayTimeContinue.stop();
    m_check.stop();
}

// The experienced find their way alone.
static bool isExperienced() {
    constexpr Parameter cupsOfTheExperienced{12006};
    return gameDataPorx::inst()._data.cup > valueOf(cupsOfTheExperienced);
}

static bool leads() {
    return GameConfig::m_IsGuide && !isExperienced();
}

void GuideSys::InitGuideData(const GC_User_Data_Rspd& reply) {
    PATCHABLE(GuideSys::InitGuideData, reply);
    // What comes later, as after a sleep, may be older than the step that he is at.
    if (reply.errorCode != 0 || m_CurGuideIndex != 0) return;
    // An unfinished opening fight starts over. Whoever has won so much has finished it, whatever was stored.
    constexpr int behindTheGuide = 34;
    const bool unfinished = reply.guideId <= GuideStep::openingIsWon;
    m_CurGuideIndex = !unfinished ? reply.guideId : isExperienced() ? behindTheGuide : GuideStep::first;
    if (unfinished && isExperienced()) SetNetGuideIndex(behindTheGuide, mainLine);
    m_returns = m_CurGuideIndex >= firstInLobby;

    const GuideconfigManager& table = GuideconfigManager::Instance();
    for (const int group : table.groupList) {
        if (group == mainLine) continue;
        const auto known = std::ranges::find(reply.guideList, group, &GuideData::guideGroup);
        const int step = known == reply.guideList.end() ? 1 : known->guideId;
        if (const GuideConfig* row = table.GetConfigByGroup(group, step)) currGuideCfgs.push_back(row);
    }
}

bool GuideSys::isUp(const std::string& window) {
    if (window == theBattle) return BattleMainSys::inst().m_IsInbattle;
    return uiWindowManager::inst().IsAlreadyShowed(window);
}

void GuideSys::ShowGuideView(int index, const engine::Action<>& callback) {
    PATCHABLE(GuideSys::ShowGuideView, index, callback);
    const GuideConfig* step = GuideconfigManager::Instance().GetOneGroupConfig(index);
    if (!leads() || !step || !isUp(step->uiName)) return;
    m_resting = false;
    // Of several offers in one frame the last one counts.
    delayTimeContinue.stop();
    delayTimeContinue = engine::afterFrames(1, [index, callback] {
        const GuideConfig* step = GuideconfigManager::Instance().GetOneGroupConfig(index);
        // What can't be tapped yet is shown when it can.
        if (index >= firstInLobby && !(step && ui::Root::inst().reaches(GuideSys::inst().NameGetObj(*step)))) return;
        if (GuideView* view = uiWindowManager::inst().ShowWindow<GuideView>()) view->ShowOneGroupGuide(index, callback);
    });
}

void GuideSys::OnUpdate() {
    PATCHABLE(GuideSys::OnUpdate);
    Save();
    constexpr double pause = 0.5;
    if (GuideView* view = uiWindowManager::inst().Showing<GuideView>()) {
        m_quiet = 0;
        return view->Follow();
    }
    if (m_CurGuideIndex < firstInLobby || m_resting || BattleMainSys::inst().m_IsInbattle || !leads()) return;
    m_quiet += engine::Clock::deltaTime();
    if (m_quiet < pause) return;
    m_quiet = 0;
    GoOn();
}

static const GuideConfig* stepBefore(int index) {
    for (const GuideConfig* row : GuideconfigManager::Instance().GetAllConfig())
        if (row->group == mainLine && row->nextID == index && row->step >= firstInLobby) return row;
    return nullptr;
}

// The features offer a step where it fits. This finds the player who came there on another way, and leads back whoever
// left the window of his step.
void GuideSys::GoOn() {
    PATCHABLE(GuideSys::GoOn);
    const GuideconfigManager& table = GuideconfigManager::Instance();
    if (!table.GetOneGroupConfig(m_CurGuideIndex)) return;
    if (m_returns && isUp("BattleMainView")) RepeatLast();
    const GuideConfig* step = table.GetOneGroupConfig(m_CurGuideIndex);
    while (step && !isUp(step->uiName)) step = stepBefore(step->step);
    if (!step) return;
    m_CurGuideIndex = step->step;
    const ui::Widget* target = NameGetObj(*step);
    if (!target) return PassBy();
    if (ui::Root::inst().reaches(target)) ShowGuideView(m_CurGuideIndex);
}

// The step that is stored lies behind the one that was on the screen.
void GuideSys::RepeatLast() {
    PATCHABLE(GuideSys::RepeatLast);
    m_returns = false;
    const GuideConfig* before = stepBefore(m_CurGuideIndex);
    if (before && (!isUp(before->uiName) || NameGetObj(*before))) m_CurGuideIndex = before->step;
}

// What a step points at isn't there, or done already: on to the next one that can be shown here.
void GuideSys::PassBy() {
    PATCHABLE(GuideSys::PassBy);
    const GuideconfigManager& table = GuideconfigManager::Instance();
    int next = m_CurGuideIndex;
    for (const GuideConfig* step = table.GetOneGroupConfig(next); step; step = table.GetOneGroupConfig(next)) {
        if (isUp(step->uiName) && NameGetObj(*step)) break;
        next = step->nextID;
    }
    m_CurGuideIndex = next;
    SetNetGuideIndex(next, mainLine);
}

void GuideSys::TakeBack(const GuideConfig& step) {
    PATCHABLE(GuideSys::TakeBack, step);
    if (step.group != mainLine || step.step < firstInLobby || m_CurGuideIndex != step.nextID) return;
    m_CurGuideIndex = step.step;
    SetNetGuideIndex(step.step, mainLine);
}

void GuideSys::HideGuideView() {
    PATCHABLE(GuideSys::HideGuideView);
    delayTimeContinue.stop();
    uiWindowManager::inst().HideWindow<GuideView>();
}

void GuideSys::SetNetGuideIndex(int index, int groupId) {
    PATCHABLE(GuideSys::SetNetGuideIndex, index, groupId);
    SDKManager::inst().AppsFlyerEvent(GameEventType::SDKEvent::GUIDE_STEP, std::to_string(index));
    m_unsaved[groupId] = index;
    Save();
}

// One at a time: while it is on its way, the newest of each group waits.
void GuideSys::Save() {
    PATCHABLE(GuideSys::Save);
    if (m_unsaved.empty() || NetManager::inst().isQueued(CG_User_SetGuide_Rqst::wCmd)) return;
    CG_User_SetGuide_Rqst request;
    std::tie(request.guideGroup, request.guideId) = *m_unsaved.begin();
    m_unsaved.erase(m_unsaved.begin());
    request.Send(0);
}

ui::Widget* GuideSys::NameGetObj(const GuideConfig& step) {
    PATCHABLE(GuideSys::NameGetObj, step);
    if (step.uiName == theBattle) {
        GamePlayController& battle = GamePlayController::inst();
        if (step.special == 1)
            battle.CheckSelfGuide(UIHepler::GetString(step.desc));
        else
            battle.HideSelfGuide();
        battle.SetGuidePieceLight();
        return battle.ui && battle.ui->mView ? battle.ui->mView->m_guidepos : nullptr;
    }
    if (!isUp(step.uiName) || step.targetName.empty()) return nullptr;
    auto* window = dynamic_cast<FeatureWindow*>(uiWindowManager::inst().GetWindow(step.uiName));
    if (!window || !window->contentPane()) return nullptr;
    auto* targets = dynamic_cast<GuideTargets*>(window);
    ui::Widget* target = targets ? targets->GetGObject(step.targetName) : window->contentPane()->child(step.targetName);
    return target && target->onScreen() ? target : nullptr;
}

void GuideSys::DelayCheckTriggerGuide() {
    PATCHABLE(GuideSys::DelayCheckTriggerGuide);
    constexpr double untilItSettled = 0.5;
    if (!m_check.isRunning()) m_check = engine::after(untilItSettled, [this] { CheckGuide(); });
}

// A tab whose page is open.
static bool isChosen(const ui::Widget* target) {
    const auto* tab = dynamic_cast<const ui::Button*>(target);
    return tab && tab->mode == ui::Button::Mode::Radio && tab->selected();
}

void GuideSys::CheckGuide() {
    PATCHABLE(GuideSys::CheckGuide);
    if (currGuideCfg || uiWindowManager::inst().IsAlreadyShowed<GuideView>()) return;
    // Whoever has found the way alone needs nobody to point at it.
    for (const GuideConfig* step : std::vector(currGuideCfgs))
        if (CheckTriggerGuide(*step) && isChosen(NameGetObj(*step))) {
            SetNetGuideIndex(step->step + 1, step->group);
            Understood(*step);
        }
    // What lies under another window is explained another time. Pages lie under the frame.
    const auto isInView = [this](const GuideConfig& step) {
        if (!step.targetName.empty()) return ui::Root::inst().reaches(NameGetObj(step));
        uiWindowManager& windows = uiWindowManager::inst();
        return windows.IsOnTop(step.uiName) || windows.IsOnTop("MainView");
    };
    for (const GuideConfig* step : currGuideCfgs)
        if (CheckTriggerGuide(*step) && isInView(*step)) return GuideTrigger(*step);
}

bool GuideSys::CheckTriggerGuide(const GuideConfig& step) {
    PATCHABLE(GuideSys::CheckTriggerGuide, step);
    if (step.type == E_GuideTriggerType::ACHIEVE_RANK && gameDataPorx::inst()._data.rank < step.type_value)
        return false;
    return isUp(step.uiName) && (step.targetName.empty() || NameGetObj(step));
}

void GuideSys::GuideTrigger(const GuideConfig& step) {
    PATCHABLE(GuideSys::GuideTrigger, step);
    currGuideCfg = &step;
    if (GuideView* view = uiWindowManager::inst().ShowWindow<GuideView>()) view->ShowGuide();
}

// Gives what its group explains next; null at its end.
const GuideConfig* GuideSys::Understood(const GuideConfig& step) {
    PATCHABLE(GuideSys::Understood, step);
    const GuideConfig* next = GuideconfigManager::Instance().GetNextGuideCfg(step);
    const auto place = std::ranges::find(currGuideCfgs, &step);
    if (place == currGuideCfgs.end()) return next;
    if (next)
        *place = next;
    else
        currGuideCfgs.erase(place);
    return next;
}

void GuideSys::GuideComplete() {
    PATCHABLE(GuideSys::GuideComplete);
    const GuideConfig* done = std::exchange(currGuideCfg, nullptr);
    const GuideConfig* next = done ? Understood(*done) : nullptr;
    if (next && CheckTriggerGuide(*next)) return GuideTrigger(*next);
    HideGuideView();
    DelayCheckTriggerGuide();  // there may be more to explain here
}
