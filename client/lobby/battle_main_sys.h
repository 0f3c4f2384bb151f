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
struct GC_Ad_End_Rspd;
struct GC_Chest_Info_Rspd;
struct GC_Chest_KeyOpen_Rspd;
struct GC_Chest_Open_Rspd;
struct GC_Chest_Queue_Rspd;
struct GC_Chest_Unlock_Rspd;
struct GC_Fight_History_Rspd;
struct GC_Item_Change_Rspd;
struct GC_Item_New_Rspd;
struct GC_RankList_Data_Rspd;
struct GC_RuneBox_Active_Rspd;
struct GC_RuneBox_Data_Rspd;
struct GC_RuneBox_LevelUp_Rspd;
struct GC_RuneBox_Open_Rspd;
struct GC_Pay_Balance_Rspd;
struct GC_Season_Data_Rspd;
struct GC_Season_Reward_Rspd;
struct GC_Season_Unlock_Rspd;
struct GC_User_Data_Rspd;
struct GC_User_UnlockHead_Rspd;

enum class E_OrderFrom;
enum class E_RankingType { CupRanking, SeasonRanking, GuildRanking };
enum class E_SeasonRankingState { Underway, Accounting, Reward };
enum class EWeekRankStatus;

// What RuneBoxTipsView asks the player to confirm.
enum class E_RuneBoxTipsType { Active = 0, Upgrade = 1 };

// Controller of the lobby: opens its windows, sends short requests, shows what the player has gained, and starts and
// ends battles. Functions that refresh a window do nothing while it is closed.
class BattleMainSys : public TSingletonHotfix<BattleMainSys>, public IGameSystem {
  public:
    void OnEnter() override;

    void ShowBattleMianView();
    // Animates new gold, gems and runes, unless another window covers the lobby.
    void ShowGetAsset();
    void ShowGetRune();
    // Opens the list of ranks if the player has a new rank to see and no other window is open.
    void CheckRankSkip();
    void ShowSettingView();
    // Opens the settings on the page for a new name.
    void OpenChangeName();
    void ShowBindView();
    void ShowBindTipsView();
    void ShowWaitLoadingView();
    void ShowHeadView();
    void ShowBattleInfoView(int chestPos);
    void ShowRuneBoxView();
    E_RuneBoxTipsType currType = E_RuneBoxTipsType::Active;
    void ShowRuneBoxTipeView(E_RuneBoxTipsType type);
    void ShowHeroUpgradeTips();
    void ShowLackOfPowerView();
    void ShowBattleLimitView(EMatchType type);
    bool ShowUnlockNewModeView();
    // Windows of other features. The rankings show what seasonState and rankingType say.
    void ShowAchievementView();  // tasks/achieve_view.cpp
    void ShowHistoryView();
    void ShowRankInfoView();
    // Opens the list of ranks at the first reward that the player can claim.
    void ShowWaitingGifts();
    void ShowRankingView(E_RankingType type);
    void ShowMazePassView(E_OrderFrom from);
    void ShowHeroFlashUpgrad(E_HeroQulity quality);
    void ShowRankAwardView(int rank);
    void ShowWeekRewardView();
    bool ShowSeasonRankingTipsView(E_SeasonRankingState state);
    bool CheckAutoShowSeasonRankingView(EWeekRankStatus status);
    void RefeshRankInfoView();
    void RefrshRankingView();
    void RefrshWeekRewardView();
    E_SeasonRankingState seasonState = E_SeasonRankingState::Underway;
    E_RankingType rankingType = E_RankingType::CupRanking;  // the open tab, kept for the next time

    // The invitation to the challenges (challenges/join_prompt.cpp).
    bool CheckChallengeJoin();
    bool OpenJoinChallengeView();

    // Returns whether a window may open by itself: the player sees only the lobby, and nothing is being celebrated.
    bool MayCelebrate();
    // Shows the next news, such as a new rank or an offer. Runs each second and when the lobby opens, but not when a
    // reply arrives: the reply after it may bring the contents of a chest, which come first.
    void CelebrateNext();

    void RefreshBattleChest();
    void RefreshHeadRedPoint();
    void RefreshRuneBoxView();
    void RefreshActivity();
    void RefreshFriendlyBattleState();
    // Counts what the player can claim on the task tab, and shows it as the tab's badge.
    void CheckTaskRed();

    // Battles. First comes the check of the daily limit, then the search for a rival.
    engine::Ref<engine::Node> m_CurBattlePrefab;  // the scene of all battles; null before the first one
    bool m_IsInbattle = false;                    // from SetBattleStart() to CloseGameOver()
    bool _isFriendlyBattleMatch = false;          // the search is for a friend who was invited, not for any rival
    void ShowBattleMatchingView();
    void ShwoFreeBattleMarchingView();
    void ShowChallengeMatchingView(EMatchType type);
    void ShowMatchingView(bool isFriendlyBattleMatch);
    void SetBattleStart();
    // Closes the battle, and opens the lobby or the hero page. A second call for the same battle does no harm.
    void CloseGameOver(bool isShowMainView, bool isShowHeroView);
    void ShowRoundTip();
    void OpenSkillInfoView(int id, piecesprite* piece);
    void HideSkillInfoView();
    // Shows a text above a piece for a few seconds.
    void OpenPieceInfoView(const std::string& text, piecesprite* piece);
    void OpenExitBattleView();

    void UserChangeName(const std::string& newName);
    void ChangeHead(int headId, int headFrame);
    void BuyHead(int headId);
    void CodeRewardRqst(const std::string& code);
    // Does nothing if the last request was less than `interval` seconds ago.
    void GetBattleChestInfo(int interval);
    void UnlockBattleChest(int index);

  private:
    bool IsLimited(EMatchType type);
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
    void UserBindingRspd(const GC_User_Binding_Rspd& reply);
    void UserChangeNameRspd(const GC_User_ChangeName_Rspd& reply);
    void SetHeadRspd(const GC_User_SetHead_Rspd& reply);
    void CodeRewardRspd(const GC_ActiveCode_Reward_Rspd& reply);
    // Handlers that refresh or close windows (lobby_replies.cpp).
    void ListenForLobby();
    void RefreshUser();
    template <class Reply>
    void FeatureChanged(const Reply& reply);
    template <class Reply>
    void TasksChanged(const Reply& reply);
    void UserData(const GC_User_Data_Rspd& reply);
    void UnlockHeadRspd(const GC_User_UnlockHead_Rspd& reply);
    void ItemChangeRspd(const GC_Item_Change_Rspd& reply);
    void NewItemRspd(const GC_Item_New_Rspd& reply);
    void ChestInfoRspd(const GC_Chest_Info_Rspd& reply);
    void ChestUnlockRspd(const GC_Chest_Unlock_Rspd& reply);
    void ChestOpenRspd(const GC_Chest_Open_Rspd& reply);
    void ChestKeyOpenRspd(const GC_Chest_KeyOpen_Rspd& reply);
    void ChestQueueRspd(const GC_Chest_Queue_Rspd& reply);
    void AdEndRspd(const GC_Ad_End_Rspd& reply);
    void RuneBoxDataRspd(const GC_RuneBox_Data_Rspd& reply);
    void RuneBoxActiveRspd(const GC_RuneBox_Active_Rspd& reply);
    void RuneBoxLevelUpRspd(const GC_RuneBox_LevelUp_Rspd& reply);
    void RuneBoxOpenRspd(const GC_RuneBox_Open_Rspd& reply);

    // ---- ranking/ranking_sys.cpp
    void ListenForRankings();
    void RankListDataRspd(const GC_RankList_Data_Rspd& reply);
    void FightHistoryRspd(const GC_Fight_History_Rspd& reply);

    // ---- payment/pass_windows.cpp
    void ListenForPass();
    void MazeDataRspd(const GC_Season_Data_Rspd& reply);
    void SeasonUnlockRspd(const GC_Season_Unlock_Rspd& reply);
    void SeasonRewardRspd(const GC_Season_Reward_Rspd& reply);
    void PayBalanceRspd(const GC_Pay_Balance_Rspd& reply);

    // ---- challenges/join_prompt.cpp
    void ListenForChallenges();
    bool m_IsShowJoinChallge =
        false;  // the invitation came while a fight's result was open: don't repeat it before the next start
};
