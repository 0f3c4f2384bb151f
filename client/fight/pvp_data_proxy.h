#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/system_registry.h"
#include "client/net/ask_again.h"
#include "common/enums.h"
#include "common/messages/fight.h"

struct GC_Ad_End_Rspd;
struct GuideBoardConfig;

// One of the two players of a fight.
struct RoleInfo {
    std::string uRoleId, name;
    int headIcon = 0, avatarFrame = 0;
    int hp = 0, maxHp = 0;  // of the base
    std::vector<int> buffId;
    bool isActivePassport = false;
    std::vector<OneHero> heroList;
};

struct PvpData {
    RoleInfo mSelfInfo, mEnemyInfo;
    int currBouts = 0;                   // rounds so far
    CampType currCamp = CampType::NONE;  // whose turn it is
    CampType inCamp = CampType::Camp_A;
    Board board;  // as the player sees it
};

struct MatchResultModel {
    int result = 0;
    std::string matchUserId, roomKey, matchUserNickName, matchUserGuildName, matchUserGuildBadge;
    int matchUserHead = 0, matchUserAvatarFrame = 0, matchUserCup = 0;
    std::vector<OneHero> matchUserHeroList, selfHeroList;
};

// The state of a fight and of the search for a rival.
struct FightState {
    PvpData currPvpData;
    EMatchType m_matchType = EMatchType::Fight;  // of the current search or fight, else of the last one
    MatchResultModel MatchResultData;            // its room key goes into every request of the fight
    std::string heroesTakenIn;                   // room key of the last fight in which a hero joined the rival's side
    GC_Fight_Refresh_Rspd RefreshData;           // the round, and the events that wait to be played
    GC_Fight_Result_Rspd GameOverResult;
    std::optional<GC_Fight_Guide_Rspd> GuideMovelists;  // a line that the tutorial shows; the board clears it then
    ChooseHeroData m_CurChooseHeroData;
    std::vector<FightSlot> m_ReconnectHeros;  // heroes to place again after a reload
    bool m_StartRefreshRqst = true;           // the server is polled
    bool m_IsResetBoard = false;              // the board is being reloaded
    bool isWin = false;
    EForfeit forfeit = EForfeit::None;  // how the loser of the last fight gave up
    bool m_ExtraTime = false;
    bool m_IsPvpGuide = false, isSkillGuide = false;  // a tutorial fight: for the input, and for the hints
    bool m_IsShowGiveUp = false;                      // the fight's menu is open, and the board ignores input
    bool m_ShowEmo = true;                            // the rival's emotes are shown
    bool m_IsChooseHeroChallenge = false, m_isChallenge = false, m_isFriendlyBattle = false;
    int m_RefreshTime = 0;  // seconds left in the turn
    int m_MatchTime = 12;
    bool m_ReceivedMatchResult = true;
    std::optional<std::string> matchKey;
    CG_Match_Register_Rqst sought;  // the last search's request, to repeat it
    int Multiple = 0;               // multiplier of the last fight's reward
    int fightId = 0;
    int m_chatID = 0;
    bool m_GuideMove = false;                        // the server has sent the tutorial's first line
    std::deque<const GuideBoardConfig*> guideboard;  // the next pieces of the tutorial's board

    // The reply without which the fight can't go on, and when it is requested again.
    enum class Awaited { Nothing, FightData, Result } awaited = Awaited::Nothing;
    double askAgainAt = 0;
    int asked = 0;
    double lineSentAt = 0, searchAskedAt = 0;
    bool timeIsUp = false;  // input was blocked because the turn's time ran out
    bool isOver = false;    // the fight has ended; its result may still be missing
    double quietSince = 0;  // since when nothing is played, polled or awaited
};

// Searches for a rival, and exchanges lines, events and results with the server. Also holds the fight's state for the
// battle, its screen and the lobby.
class PvpDataProxy : public TSingletonHotfix<PvpDataProxy>, public IModleProx, public FightState {
  public:
    void OnEnter() override;
    // Repeats requests whose replies were lost, so that a fight never gets stuck.
    void OnUpdate() override;
    void Forget() override;

    // The search for a rival.
    void MatchRegisterRqst(EMatchType type, int heroId = 0, int guildbattletype = 0, const std::string& heroIds = {});
    void MatchResultRqst();
    void MatchCancelRqst();
    void StopSearch();
    void FriendlyBattleMatch(const std::string& key);

    // The fight.
    void FightDataRqst();  // loads its whole state
    void FightRefreshRqst();
    void FightMovePieceRqst(const std::vector<engine::Ref<piecesprite>>& line);
    void RoundEndRqst();
    void ResulrRqst();
    void EndGameFightRqst();
    void CupProtect(ECupRankProtectType type);
    void FightChestKeyRqst();
    void GiveUpToFight();
    void EmoChatToFight(int emoID);
    // Reloads the board from the server's state of the fight.
    void Reload();
    // Returns to the unfinished fight in this room.
    void ContinueFight(const std::string& roomKey);
    // Returns to the lobby with this message, because the fight or the search can't go on.
    void LeaveFight(int textId);
    static constexpr int outOfReach = 70016, cutShort = 70017;
    // Tells in the player's language what they lose by closing the game now; empty if nothing.
    std::string PriceOfLeaving() const;

    // The draft of heroes before some fights.
    void ShowChooseHeroView();
    void ChooseHeroToFightData();
    void ChooseHeroToFight(int color, int heroid);

    // The model of the board.
    bool isSelfCamp() const;
    void changeCamp();
    void InitLocalBoardData();
    void InitNetBoardData();
    // Takes the next piece of the tutorial's board; null when there are no more.
    const GuideBoardConfig* GetGuideType();
    // Returns the player's hero of this colour, or else their first hero.
    const OneHero* GetSelfBattleHeroByColor(int color) const;
    // Return null for a cell without a hero. The index is x + 5y.
    pieceHeroData* getPieceHeroData(int index) const;
    pieceHeroData* getPieceHeroDataBypos(int x, int y) const;
    std::vector<int> getHerosByCamp(CampType camp) const;
    static std::shared_ptr<pieceData> CreatePieceData(int x, int y, PieceType type, PieceSkill kind);
    // Only for scripts: the skill of the team's hero of a colour, the cell of a side's strongest hero (-1 for none),
    // and the board as the rival sees it.
    PieceSkill GetHeroSkill(PieceType type) const;
    int GetHpMaxHero(CampType camp) const;
    static Board BoardReversed(const Board& board);

  private:
    void MatchRegisterRspd(const GC_Match_Register_Rspd& reply);
    void MatchResultRspd(const GC_Match_Result_Rspd& reply);
    void FightDataRspd(const GC_Fight_Data_Rspd& reply);
    bool SetNetBoard(const std::vector<FightSlot>& slots);
    void FightRefreshRspd(const GC_Fight_Refresh_Rspd& reply);
    void FightMovePieceRspd(const GC_Fight_RoundMove_Rspd& reply);
    void RoundEndDataRpsd(const GC_Fight_RoundEnd_Rspd& reply);
    void GuideMovelistRspd(const GC_Fight_Guide_Rspd& reply);
    void GameOverResultRspd(const GC_Fight_Result_Rspd& reply);
    void FriendlyBattleFightResult();
    void ChallengeFightResult();
    void HeroTrialResult();
    void FightProtectRspd(const GC_Fight_Protect_Rspd& reply);
    void AdEndRspd(const GC_Ad_End_Rspd& reply);
    void GiveUpFightRpsd(const GC_Fight_GiveUp_Rspd& reply);
    void ChatEmoFightRpsd(const GC_Fight_Chat_Rspd& reply);
    void ChooseHeroDataRpsd(const GC_Fight_ChooseHeroData_Rspd& reply);
    void ChooseHeroRpsd(const GC_Fight_ChooseHero_Rspd& reply);

    AskAgain m_register;  // repeats the search's request until a reply arrives
    void LookForAnother();
    void KeepMoving();
    void Await(Awaited what);
    void AskOnceMore();
    void PlayEvents(const RoundData& round, const std::vector<RoundEvent>& events);
};
