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
#include "engine/files/preference.h"
#include "engine/toolkit/button.h"
#include "engine/toolkit/root.h"

static constexpr int mainLine = 1;
static constexpr int firstInLobby = 29;  // first step of the main tutorial after the first fight
static constexpr const char* battleWindow = "play";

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
    delayTimeContinue.stop();
    m_check.stop();
    *this = GuideSys();
}

static bool isExperienced() {
    constexpr Parameter cupsOfTheExperienced{12006};
    return gameDataPorx::inst()._data.cup > valueOf(cupsOfTheExperienced);
}

static bool isTutorialOn() {
    return GameConfig::m_IsGuide && !isExperienced();
}

void GuideSys::InitGuideData(const GC_User_Data_Rspd& reply) {
    PATCHABLE(GuideSys::InitGuideData, reply);
    // Use the first reply only. Later ones, for example after the device slept, may be older than the current step.
    if (reply.errorCode != 0 || m_CurGuideIndex != 0) return;
    // The first fight starts again if it wasn't finished. Experienced players skip the tutorial, whatever step the
    // server has stored.
    constexpr int afterTutorial = 34;
    const bool unfinished = reply.guideId <= GuideStep::openingIsWon;
    m_CurGuideIndex = !unfinished ? reply.guideId : isExperienced() ? afterTutorial : GuideStep::first;
    if (unfinished && isExperienced()) SetNetGuideIndex(afterTutorial, mainLine);
    m_returns = m_CurGuideIndex >= firstInLobby;

    const GuideconfigManager& table = GuideconfigManager::Instance();
    for (const int group : table.groupList) {
        if (group == mainLine) continue;
        const auto known = std::ranges::find(reply.guideList, group, &GuideData::guideGroup);
        const int step = known == reply.guideList.end() ? 1 : known->guideId;
        if (const GuideConfig* row = table.GetConfigByGroup(group, step)) currGuideCfgs.push_back(row);
    }
}

bool GuideSys::isWindowOpen(const std::string& window) {
    if (window == battleWindow) return BattleMainSys::inst().m_IsInbattle;
    return uiWindowManager::inst().IsAlreadyShowed(window);
}

void GuideSys::ShowGuideView(int index, const engine::Action<>& callback) {
    PATCHABLE(GuideSys::ShowGuideView, index, callback);
    const GuideConfig* step = GuideconfigManager::Instance().GetOneGroupConfig(index);
    if (!isTutorialOn() || !step || !isWindowOpen(step->uiName)) return;
    m_resting = false;
    // Show only the last step that was requested in a frame.
    delayTimeContinue.stop();
    delayTimeContinue = engine::runAfterFrames(1, [index, callback] {
        const GuideConfig* step = GuideconfigManager::Instance().GetOneGroupConfig(index);
        // Skip a step whose target can't be tapped yet. OnUpdate() tries it again later.
        if (index >= firstInLobby && !(step && ui::Root::inst().canTap(GuideSys::inst().NameGetObj(*step)))) return;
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
    if (m_CurGuideIndex < firstInLobby || m_resting || BattleMainSys::inst().m_IsInbattle || !isTutorialOn()) return;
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

// Shows the current step if no feature has offered it. If the player has left the step's window, goes back to the step
// that leads there.
void GuideSys::GoOn() {
    PATCHABLE(GuideSys::GoOn);
    const GuideconfigManager& table = GuideconfigManager::Instance();
    if (!table.GetOneGroupConfig(m_CurGuideIndex)) return;
    if (m_returns && isWindowOpen("BattleMainView")) RepeatLast();
    const GuideConfig* step = table.GetOneGroupConfig(m_CurGuideIndex);
    while (step && !isWindowOpen(step->uiName)) step = stepBefore(step->step);
    if (!step) return;
    m_CurGuideIndex = step->step;
    const ui::Widget* target = NameGetObj(*step);
    if (!target) return PassBy();
    if (ui::Root::inst().canTap(target)) ShowGuideView(m_CurGuideIndex);
}

// The last step of the main tutorial whose target the player has tapped. The server stores only which step comes next.
static constexpr engine::Preference<int> lastTappedStep{"tutorialTappedStep"};

void GuideSys::NoteTap(int step) {
    PATCHABLE(GuideSys::NoteTap, step);
    lastTappedStep.set(step);
}

// After a new login, goes back to the step that was on the screen last, unless the player has done what it shows.
void GuideSys::RepeatLast() {
    PATCHABLE(GuideSys::RepeatLast);
    m_returns = false;
    const GuideConfig* before = stepBefore(m_CurGuideIndex);
    if (!before) return;
    // While the step's window is closed, its target can't be checked.
    const bool isOpen = isWindowOpen(before->uiName);
    if (isOpen ? NameGetObj(*before) != nullptr : lastTappedStep.get() != before->step) m_CurGuideIndex = before->step;
}

// Runs when the target of a step is missing or already used. Skips to the next step that can be shown here.
void GuideSys::PassBy() {
    PATCHABLE(GuideSys::PassBy);
    const GuideconfigManager& table = GuideconfigManager::Instance();
    int next = m_CurGuideIndex;
    for (const GuideConfig* step = table.GetOneGroupConfig(next); step; step = table.GetOneGroupConfig(next)) {
        if (isWindowOpen(step->uiName) && NameGetObj(*step)) break;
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
    uiWindowManager::inst().ForceClose<GuideView>();
}

void GuideSys::SetNetGuideIndex(int index, int groupId) {
    PATCHABLE(GuideSys::SetNetGuideIndex, index, groupId);
    SDKManager::inst().AppsFlyerEvent(GameEventType::SDKEvent::GUIDE_STEP, std::to_string(index));
    m_unsaved[groupId] = index;
    Save();
}

// Sends one request at a time. Meanwhile, a newer step replaces the waiting one of its group.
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
    if (step.uiName == battleWindow) {
        GamePlayController& battle = GamePlayController::inst();
        if (step.special == 1)
            battle.CheckSelfGuide(UIHepler::GetString(step.desc));
        else
            battle.HideSelfGuide();
        battle.SetGuidePieceLight();
        return battle.ui ? battle.ui->mView->m_guidepos : nullptr;
    }
    if (!isWindowOpen(step.uiName) || step.targetName.empty()) return nullptr;
    auto* window = dynamic_cast<FeatureWindow*>(uiWindowManager::inst().GetWindow(step.uiName));
    if (!window || !window->contentPane()) return nullptr;
    auto* targets = dynamic_cast<GuideTargets*>(window);
    ui::Widget* target = targets ? targets->GetGObject(step.targetName) : window->contentPane()->child(step.targetName);
    return target && target->onScreen() ? target : nullptr;
}

void GuideSys::DelayCheckTriggerGuide() {
    PATCHABLE(GuideSys::DelayCheckTriggerGuide);
    constexpr double settlingSeconds = 0.5;
    if (!m_check.isRunning()) m_check = engine::runAfter(settlingSeconds, [this] { CheckGuide(); });
}

static bool isOpenTab(const ui::Widget* target) {
    const auto* tab = dynamic_cast<const ui::Button*>(target);
    return tab && tab->mode == ui::Button::Mode::Radio && tab->selected();
}

void GuideSys::CheckGuide() {
    PATCHABLE(GuideSys::CheckGuide);
    if (currGuideCfg || uiWindowManager::inst().IsAlreadyShowed<GuideView>()) return;
    // Skip explanations that point to a tab which the player has already opened.
    for (const GuideConfig* step : std::vector(currGuideCfgs))
        if (CheckTriggerGuide(*step) && isOpenTab(NameGetObj(*step))) {
            SetNetGuideIndex(step->step + 1, step->group);
            Understood(*step);
        }
    // Explain nothing that another window covers. Pages are below the main frame, MainView.
    const auto isInView = [this](const GuideConfig& step) {
        if (!step.targetName.empty()) return ui::Root::inst().canTap(NameGetObj(step));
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
    return isWindowOpen(step.uiName) && (step.targetName.empty() || NameGetObj(step));
}

void GuideSys::GuideTrigger(const GuideConfig& step) {
    PATCHABLE(GuideSys::GuideTrigger, step);
    currGuideCfg = &step;
    if (GuideView* view = uiWindowManager::inst().ShowWindow<GuideView>()) view->ShowGuide();
}

// Marks an explanation as read. Returns the next one of its group, or null.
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
    DelayCheckTriggerGuide();  // this window may have more explanations
}
