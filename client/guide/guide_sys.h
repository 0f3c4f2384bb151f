#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/guide/guide_step.h"
#include "common/tables/guide_rows.h"
#include "engine/toolkit/widget.h"

struct GC_User_Data_Rspd;

// A window whose parts the guide can't find by their names alone, such as the cells of a list.
class GuideTargets {
  public:
    virtual ~GuideTargets() = default;
    virtual ui::Widget* GetGObject(const std::string& name) = 0;
};

// Leads a new player: the main line from the opening fight to the first rival, step by step, and short explanations
// when a window opens for the first time. Features offer the current step where it fits; it shows when its window is
// up. Nobody is ever locked in: a step whose target is gone lets go.
class GuideSys : public TSingletonHotfix<GuideSys>, public IGameSystem {
  public:
    int m_CurGuideIndex = 0;     // the main line's next step; 1 to 8 are the opening fight; 0: not told yet
    bool m_IsMouseMove = false;  // the hand is on its way

    void OnEnter() override;
    void OnUpdate() override;
    void Forget() override;

    // How far the player is. GuideStep has the steps that a single place asks for.
    bool isAt(int step) const { return m_CurGuideIndex == step; }
    bool isPast(int step) const { return m_CurGuideIndex > step; }
    bool isOpeningFight() const { return m_CurGuideIndex >= GuideStep::first && !isPast(GuideStep::lastOfOpening); }
    bool isOpeningOver() const { return isPast(GuideStep::openingIsWon); }  // with its results
    bool hasRivals() const { return isPast(GuideStep::secondFight); }       // whom the server finds
    bool isLearningToFight() const { return !isPast(GuideStep::lastOfSecondFight); }
    bool showsPower() const { return m_CurGuideIndex >= GuideStep::powerCounts; }  // of heroes, beside a line
    bool isInLobby() const { return m_CurGuideIndex >= GuideStep::lobby; }
    bool isTurnGuided() const { return !isPast(GuideStep::lastGuidedTurn); }

    // Shows the current step, or does so if it is this one.
    void OfferStep() { ShowGuideView(m_CurGuideIndex); }
    void OfferStep(int step) {
        if (isAt(step)) OfferStep();
    }
    void ShowGuideView(int index, const engine::Action<>& callback = {});
    void HideGuideView();
    // Progress, kept by the server.
    void SetNetGuideIndex(int index, int groupId);

    // For the guide's window.
    ui::Widget* NameGetObj(const GuideConfig& step);
    static bool isUp(const std::string& window);
    // A step of the main line ended before the player did what it shows.
    void TakeBack(const GuideConfig& step);
    // Until the next offer.
    void Rest() { m_resting = true; }
    // The explanation on the screen is understood.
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

    std::vector<const GuideConfig*> currGuideCfgs;  // the next step of each explanation
    std::map<int, int> m_unsaved;                   // the newest position of each group that waits
    bool m_resting = false;
    bool m_returns = false;  // the player comes back in the middle of the main line
    double m_quiet = 0;      // seconds without a step on the screen
    engine::RoutineHandle delayTimeContinue, m_check;
};
