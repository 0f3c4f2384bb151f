#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/system_registry.h"
#include "client/net/repeated_request.h"
#include "common/enums.h"
#include "common/messages/fight.h"

struct GC_Ad_End_Rspd;
struct GuideBoardConfig;

// One of the two players of a fight.
struct RoleInfo {
    std::string uRoleId, name;
    int headIcon = 0, avatarFrame = 0;
    int hp = 0, maxHp = 0;  // hit points of the player's base
    std::vector<int> buffId;
    bool isActivePassport = false;
    std::vector<OneHero> heroList;
};

struct PvpData {
    RoleInfo mSelfInfo, mEnemyInfo;
    int currBouts = 0;                   // rounds so far
    CampType currCamp = CampType::NONE;  // whose turn it is
    CampType inCamp = CampType::Camp_A;
    Board board;  // seen from the player's side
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
    EMatchType m_matchType = EMatchType::Fight;  // kind of the current search or fight, or of the last one
    MatchResultModel MatchResultData;            // every request of the fight contains its roomKey
    std::string heroesTakenIn;                   // room key of the last fight in which a hero went over to the rival
    GC_Fight_Refresh_Rspd RefreshData;           // the current round, and its events that aren't played yet
    GC_Fight_Result_Rspd GameOverResult;
    std::optional<GC_Fight_Guide_Rspd> GuideMovelists;  // the line that the tutorial shows next
    ChooseHeroData m_CurChooseHeroData;
    std::vector<FightSlot> m_ReconnectHeros;  // heroes to place on the board after a reload
    bool m_IsResetBoard = false;              // the board is being reloaded
    bool isWin = false;
    EForfeit forfeit = EForfeit::None;  // whether and how the loser of the last fight gave up
    bool m_ExtraTime = false;
    bool m_IsPvpGuide = false, isSkillGuide = false;  // a tutorial fight: any line is allowed, and hints are shown
    bool m_IsShowGiveUp = false;                      // the fight's menu is open, so the board ignores input
    bool m_ShowEmo = true;                            // the rival's emotes are shown
    bool m_IsChooseHeroChallenge = false, m_isChallenge = false, m_isFriendlyBattle = false;
    int m_RefreshTime = 0;  // seconds left in the turn
    int m_MatchTime = 12;
    std::optional<std::string> matchKey;
    CG_Match_Register_Rqst sought;  // request of the last search, to repeat it
    int Multiple = 0;               // multiplier of the last fight's reward
    int fightId = 0;
    int m_chatID = 0;
    bool m_GuideMove = false;                        // the server has sent the tutorial's first line
    std::deque<const GuideBoardConfig*> guideboard;  // the next pieces of the tutorial's board

    // The fight can't go on without this reply, so the request is repeated until it arrives.
    enum class Awaited { Nothing, FightData, Result } awaited = Awaited::Nothing;
    double askAgainAt = 0;  // when to repeat the request
    int asked = 0;          // how often the request was repeated
    double lineSentAt = 0;
    bool timeIsUp = false;  // input was blocked because the turn's time ran out
    bool isOver = false;    // the fight has ended; its result may still be missing
};

// Searches for a rival, sends the lines that the player draws, and receives the fight's events and result. Also holds
// the state of the fight for the battle, its UI and the lobby.
class PvpDataProxy : public TSingletonHotfix<PvpDataProxy>, public IModleProx, public FightState {
  public:
    void OnEnter() override;
    // Repeats requests whose replies were lost, so that a fight never gets stuck.
    void OnUpdate() override;
    void Forget() override;

    // ---- The search for a rival
    void MatchRegisterRqst(EMatchType type, int heroId = 0, int guildbattletype = 0, const std::string& heroIds = {});
    void MatchResultRqst();
    void MatchCancelRqst();
    // Cancels the search, also on the server, which could otherwise find a rival who then waits in vain.
    void StopSearch();
    void FriendlyBattleMatch(const std::string& key);

    // ---- The fight
    void FightDataRqst();  // loads the whole state of the fight
    // Returns whether to poll the server: a fight is running, and all events of the last reply were played.
    bool isPolling() const;
    void FightRefreshRqst();
    void FightMovePieceRqst(const std::vector<engine::Ref<piecesprite>>& line);
    void RoundEndRqst();
    void ResulrRqst();
    void EndGameFightRqst();
    void CupProtect(ECupRankProtectType type);
    void FightChestKeyRqst();
    void GiveUpToFight();
    void EmoChatToFight(int emoID);
    // Reloads the whole fight from the server and rebuilds the board.
    void Reload();
    // Returns to the unfinished fight in this room.
    void ContinueFight(const std::string& roomKey);
    // Ends a fight or a search that can't go on. After a fight, shows this text in the lobby.
    void LeaveFight(int textId);
    static constexpr int outOfReach = 70016, cutShort = 70017;
    // Returns a text that says what the player loses by closing the game now, or an empty text if nothing.
    std::string PriceOfLeaving() const;

    // ---- The draft of heroes before some fights
    void ShowChooseHeroView();
    void ChooseHeroToFightData();
    void ChooseHeroToFight(int color, int heroid);

    // ---- The board
    bool isSelfCamp() const;
    void changeCamp();
    void InitLocalBoardData();
    void InitNetBoardData();
    // Removes and returns the next piece of the tutorial's board. Returns null if there are no more.
    const GuideBoardConfig* GetGuideType();
    // Returns the player's hero of this colour, or else their first hero.
    const OneHero* GetSelfBattleHeroByColor(int color) const;
    // Return null for a cell without a hero. The index is x + 5y.
    pieceHeroData* getPieceHeroData(int index) const;
    pieceHeroData* getPieceHeroDataBypos(int x, int y) const;
    std::vector<int> getHerosByCamp(CampType camp) const;
    static std::shared_ptr<pieceData> CreatePieceData(int x, int y, PieceType type, PieceSkill kind);
    // Only scripts call these.
    PieceSkill GetHeroSkill(PieceType type) const;   // the skill of the player's hero of this colour
    int GetHpMaxHero(CampType camp) const;           // cell of the hero with the most hit points, or -1
    static Board BoardReversed(const Board& board);  // the board as the rival sees it

  private:
    void MatchRegisterRspd(const GC_Match_Register_Rspd& reply);
    void MatchResultRspd(const GC_Match_Result_Rspd& reply);
    void FightDataRspd(const GC_Fight_Data_Rspd& reply);
    bool SetNetBoard(const std::vector<FightSlot>& slots);
    void FightRefreshRspd(const GC_Fight_Refresh_Rspd& reply);
    void ReopenTurn();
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

    RepeatedRequest m_register;  // repeats the search's request until a reply arrives
    void LookForAnother();
    void Await(Awaited what);
    void PlayEvents(const RoundData& round, const std::vector<RoundEvent>& events);
};
