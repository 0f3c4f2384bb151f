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

// Which step of the rune box a question is about.
enum class E_RuneBoxTipsType { Active = 0, Upgrade = 1 };

// Drives the lobby: opens its windows, sends its small requests, shows what the player gained, and leads into battles
// and out of them. Everything here does nothing where its window isn't up.
class BattleMainSys : public TSingletonHotfix<BattleMainSys>, public IGameSystem {
  public:
    void OnEnter() override;

    // The lobby at the page between two fights.
    void ShowBattleMianView();
    // Plays the gains that nobody has seen yet, once nothing lies over the lobby.
    void ShowGetAsset();
    void ShowGetRune();
    // Shows the new place on the road of ranks, once the fight's result has gone.
    void CheckRankSkip();
    void ShowSettingView();
    // The rename page of the settings.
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
    // Windows of other features, which look here for what the player tapped and where.
    void ShowAchievementView();  // tasks/achieve_view.cpp
    void ShowHistoryView();
    void ShowRankInfoView();
    // The same, where the first gift waits that the player can collect.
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
    E_RankingType rankingType = E_RankingType::CupRanking;  // the tab that shows, also the next time

    // The hall of challenges, offered once when it opens (challenges/).
    bool CheckChallengeJoin();
    bool OpenJoinChallengeView();

    // News that open by themselves come one after the other, while the player has nothing but the lobby before him.
    bool MayCelebrate();
    // Each second, and when the lobby comes up. Never at an answer: what was in a chest may come behind it.
    void CelebrateNext();

    // Redraw what shows.
    void RefreshBattleChest();
    void RefreshHeadRedPoint();
    void RefreshRuneBoxView();
    void RefreshActivity();
    void RefreshFriendlyBattleState();
    // The number on the tab of the tasks.
    void CheckTaskRed();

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
    // Other words over a piece, for as long as they take to read.
    void OpenPieceInfoView(const std::string& text, piecesprite* piece);
    void OpenExitBattleView();

    void UserChangeName(const std::string& newName);
    void ChangeHead(int headId, int headFrame);
    void BuyHead(int headId);
    void CodeRewardRqst(const std::string& code);
    // At most once in so many seconds.
    void GetBattleChestInfo(int interval);
    void UnlockBattleChest(int index);

  private:
    bool IsLimited(EMatchType type);
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
    void UserBindingRspd(const GC_User_Binding_Rspd& reply);
    void UserChangeNameRspd(const GC_User_ChangeName_Rspd& reply);
    void SetHeadRspd(const GC_User_SetHead_Rspd& reply);
    void CodeRewardRspd(const GC_ActiveCode_Reward_Rspd& reply);
    // Redraw or close what a reply was about (lobby_replies.cpp).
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
    void ChestRefused(const std::string& message);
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
    bool m_IsShowJoinChallge = false;  // a fight's result was in the way: not again in this run
};
