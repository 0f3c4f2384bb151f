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

// One of the two fighters.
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
    Board board;  // as the viewer sees it
};

struct MatchResultModel {
    int result = 0;
    std::string matchUserId, roomKey, matchUserNickName, matchUserGuildName, matchUserGuildBadge;
    int matchUserHead = 0, matchUserAvatarFrame = 0, matchUserCup = 0;
    std::vector<OneHero> matchUserHeroList, selfHeroList;
};

// Everything about a fight and the way to it.
struct FightState {
    PvpData currPvpData;
    EMatchType m_matchType = EMatchType::Fight;  // sought, fought, or fought last
    MatchResultModel MatchResultData;            // its room key goes into every request of the fight
    std::string heroesTakenIn;                   // the last fight in which the rival got a hero over the fence
    GC_Fight_Refresh_Rspd RefreshData;           // the round, and the events that wait to be played
    GC_Fight_Result_Rspd GameOverResult;
    std::optional<GC_Fight_Guide_Rspd> GuideMovelists;  // a scripted line, which the board takes away
    ChooseHeroData m_CurChooseHeroData;
    std::vector<FightSlot> m_ReconnectHeros;  // heroes to put back after a reload
    bool m_StartRefreshRqst = true;           // the server is polled
    bool m_IsResetBoard = false;              // a reload runs
    bool isWin = false;
    EForfeit forfeit = EForfeit::None;  // how the last fight's loser gave it up
    bool m_ExtraTime = false;
    bool m_IsPvpGuide = false, isSkillGuide = false;  // a scripted fight: for the input, for the hints
    bool m_IsShowGiveUp = false;                      // the fight's menu is open and the board deaf
    bool m_ShowEmo = true;                            // the rival's emotes show
    bool m_IsChooseHeroChallenge = false, m_isChallenge = false, m_isFriendlyBattle = false;
    int m_RefreshTime = 0;  // seconds left in the turn
    int m_MatchTime = 12;
    bool m_ReceivedMatchResult = true;
    std::optional<std::string> matchKey;
    CG_Match_Register_Rqst sought;  // what the last search asked for
    int Multiple = 0;               // by which the last fight's reward was multiplied
    int fightId = 0;
    int m_chatID = 0;
    bool m_GuideMove = false;                        // a scripted line has come in this run
    std::deque<const GuideBoardConfig*> guideboard;  // the next pieces of the tutorial's board

    // What the fight can't go on without, and when it is asked for again.
    enum class Awaited { Nothing, FightData, Result } awaited = Awaited::Nothing;
    double askAgainAt = 0;
    int asked = 0;
    double lineSentAt = 0, searchAskedAt = 0;
    bool timeIsUp = false;  // the board was closed to the player when his time ran out
    bool isOver = false;    // the result is on its way
    double quietSince = 0;  // nothing is played, polled or awaited
};

// Finds a rival, and exchanges lines, events and results with the server. The state stands here, since the battle, its
// screen and the lobby all ask it.
class PvpDataProxy : public TSingletonHotfix<PvpDataProxy>, public IModleProx, public FightState {
  public:
    void OnEnter() override;
    // Whatever is lost on the way: a fight never stands still.
    void OnUpdate() override;
    void Forget() override;

    // The search for a rival.
    void MatchRegisterRqst(EMatchType type, int heroId = 0, int guildbattletype = 0, const std::string& heroIds = {});
    void MatchResultRqst();
    void MatchCancelRqst();
    void StopSearch();
    void FriendlyBattleMatch(const std::string& key);

    // The fight.
    void FightDataRqst();  // its whole state
    void FightRefreshRqst();
    void FightMovePieceRqst(const std::vector<engine::Ref<piecesprite>>& line);
    void RoundEndRqst();
    void ResulrRqst();
    void EndGameFightRqst();
    void CupProtect(ECupRankProtectType type);
    void FightChestKeyRqst();
    void GiveUpToFight();
    void EmoChatToFight(int emoID);
    // Starts over from the server's state of the fight.
    void Reload();
    // Takes up the fight that was left in this room.
    void ContinueFight(const std::string& roomKey);
    // It can't go on: back to the lobby, with a word.
    void LeaveFight(int textId);
    static constexpr int outOfReach = 70016, cutShort = 70017;
    // What it costs to close the game now, in the player's language; empty when it costs nothing.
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
    // The next piece of the tutorial's board; none after its last step.
    const GuideBoardConfig* GetGuideType();
    // The first hero when none has the colour.
    const OneHero* GetSelfBattleHeroByColor(int color) const;
    // None for a cell without a hero. The index is x + 5y.
    pieceHeroData* getPieceHeroData(int index) const;
    pieceHeroData* getPieceHeroDataBypos(int x, int y) const;
    std::vector<int> getHerosByCamp(CampType camp) const;
    static std::shared_ptr<pieceData> CreatePieceData(int x, int y, PieceType type, PieceSkill kind);
    // For scripts: the skill of the line-up's hero, the half's strongest hero (-1 for none), the rival's view.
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

    AskAgain m_register;  // for the search, and for the friend who waits: nothing else would ask
    void LookForAnother();
    void KeepMoving();
    void Await(Awaited what);
    void AskOnceMore();
    void PlayEvents(const RoundData& round, const std::vector<RoundEvent>& events);
};
