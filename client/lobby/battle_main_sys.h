#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "common/enums.h"

class piecesprite;
struct GC_User_Binding_Rspd;
struct GC_User_ChangeName_Rspd;
struct GC_User_DataChange_Rspd;
struct GC_User_SetHead_Rspd;
struct GC_ActiveCode_Reward_Rspd;

// Drives the lobby: opens its windows, sends the requests about the player's profile. Entering and leaving battles and
// the lobby page are still to come.
class BattleMainSys : public TSingletonHotfix<BattleMainSys>, public IGameSystem {
  public:
    void OnEnter() override;

    void ShowBattleMianView();
    // Plays the gains that nobody has seen yet.
    void ShowGetAsset();
    void ShowSettingView();
    // The rename page of the settings.
    void OpenChangeName();
    void ShowBindView();
    void ShowBindTipsView();
    void ShowWaitLoadingView();

    // Fights. The road into one leads over the daily limit and the search for a rival.
    engine::Ref<engine::Node> m_CurBattlePrefab;  // the battle's scene, once there was a fight
    bool m_IsInbattle = false;                    // from a battle's entry to its exit
    bool _isFriendlyBattleMatch = false;          // how the search looks
    void ShowBattleMatchingView();
    void ShwoFreeBattleMarchingView();
    void ShowChallengeMatchingView(EMatchType type);
    void ShowMatchingView(bool isFriendlyBattleMatch);
    void SetBattleStart();
    // May run more than once for one battle.
    void CloseGameOver(bool isShowMainView, bool isShowHeroView);
    void ShowRoundTip();
    void OpenSkillInfoView(int id, piecesprite* piece);
    void HideSkillInfoView();
    void OpenExitBattleView();

    void UserChangeName(const std::string& newName);
    void ChangeHead(int headId, int headFrame);
    void BuyHead(int headId);
    void CodeRewardRqst(const std::string& code);

  private:
    bool IsLimited(EMatchType type);
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
    void UserBindingRspd(const GC_User_Binding_Rspd& reply);
    void UserChangeNameRspd(const GC_User_ChangeName_Rspd& reply);
    void SetHeadRspd(const GC_User_SetHead_Rspd& reply);
    void CodeRewardRspd(const GC_ActiveCode_Reward_Rspd& reply);
    void ShowRefusal(const std::string& message);
};
