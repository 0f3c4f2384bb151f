#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/guide/guide_step.h"
#include "common/tables/guide_rows.h"
#include "engine/toolkit/widget.h"

struct GC_User_Data_Rspd;

// Interface of windows that look up some of the tutorial's targets with their own code, such as the cells of a list.
// All other targets are found by the names of their widgets.
class GuideTargets {
  public:
    virtual ~GuideTargets() = default;
    virtual ui::Widget* GetGObject(const std::string& name) = 0;
};

// The tutorial, which the code calls guide. The main tutorial leads a new player from the first fight to the first
// rival, step by step. Short explanations appear when a window opens for the first time. Other parts of the game call
// OfferStep(), which shows the current step if its window is open. A step closes if its target disappears, so that the
// player never gets stuck.
class GuideSys : public TSingletonHotfix<GuideSys>, public IGameSystem {
  public:
    int m_CurGuideIndex = 0;     // next step of the main tutorial; 1 to 8 are the first fight; 0 before the login
    bool m_IsMouseMove = false;  // the hand is moving to its target

    void OnEnter() override;
    void OnUpdate() override;
    void Forget() override;

    // The player's progress in the main tutorial.
    bool isAt(int step) const { return m_CurGuideIndex == step; }
    bool isPast(int step) const { return m_CurGuideIndex > step; }
    bool isOpeningFight() const { return m_CurGuideIndex >= GuideStep::first && !isPast(GuideStep::lastOfOpening); }
    // The first fight is over, and its result was shown.
    bool isOpeningOver() const { return isPast(GuideStep::openingIsWon); }
    bool hasRivals() const { return isPast(GuideStep::secondFight); }  // fights have rivals whom the server finds
    bool isLearningToFight() const { return !isPast(GuideStep::lastOfSecondFight); }
    // The number beside a line includes the hero's power.
    bool showsPower() const { return m_CurGuideIndex >= GuideStep::powerShown; }
    bool isInLobby() const { return m_CurGuideIndex >= GuideStep::lobby; }
    bool isTurnGuided() const { return !isPast(GuideStep::lastGuidedTurn); }

    // Shows the current step. With an argument, only if it is that step.
    void OfferStep() { ShowGuideView(m_CurGuideIndex); }
    void OfferStep(int step) {
        if (isAt(step)) OfferStep();
    }
    void ShowGuideView(int index, const engine::Action<>& callback = {});
    void HideGuideView();
    // Saves the next step of a group on the server.
    void SetNetGuideIndex(int index, int groupId);

    // Used by GuideView, the tutorial's window.
    ui::Widget* NameGetObj(const GuideConfig& step);
    static bool isWindowOpen(const std::string& window);
    // Goes back to a step of the main tutorial that closed before the player did what it shows.
    void TakeBack(const GuideConfig& step);
    // Stores that the player has tapped the target of this step of the main tutorial.
    void NoteTap(int step);
    // Pauses the main tutorial until OfferStep() is called.
    void Rest() { m_resting = true; }
    int m_PressIndex = 0;  // number of taps outside the highlighted target, counted over several steps
    // Runs when the player has read an explanation. Shows the next one of its group, if its window is open.
    void GuideComplete();
    const GuideConfig* currGuideCfg = nullptr;

  private:
    void InitGuideData(const GC_User_Data_Rspd& reply);
    void GoOn();
    void RepeatLast();
    void PassBy();
    void Save();
    void DelayCheckTriggerGuide();
    void CheckGuide();
    bool CheckTriggerGuide(const GuideConfig& step);
    void GuideTrigger(const GuideConfig& step);
    const GuideConfig* Understood(const GuideConfig& step);

    std::vector<const GuideConfig*> currGuideCfgs;  // the next step of each group of explanations
    std::map<int, int> m_unsaved;                   // steps to save on the server, by group
    bool m_resting = false;
    bool m_returns = false;  // the player logged in again in the middle of the main tutorial
    double m_quiet = 0;      // seconds since a step was on the screen
    engine::RoutineHandle delayTimeContinue, m_check;
};
