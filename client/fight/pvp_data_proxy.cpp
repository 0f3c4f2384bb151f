/*
 * Registers the handlers of the fight's replies, builds the local board and answers questions
 * about the heroes on it. The methods share currPvpData, whose board is indexed by x, then y.
 * InitLocalBoardData queues the tutorial's pieces, and GetGuideType hands them out cell by cell
 * until the board is full. Both Init methods end with the same event, but only the local one fills
 * the board first. Lookups by index or camp go through getPieceHeroDataBypos, which checks the
 * bounds.
 */
#include "client/fight/pvp_data_proxy.h"

#include "client/account/account_prox.h"
#include "client/config/guide_config.h"
#include "client/config/hero_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/ui/ui_hepler.h"
#include "common/messages/account.h"
#include "common/round/round_events.h"
#include "engine/base/random.h"

void PvpDataProxy::OnEnter() {
    PATCHABLE(PvpDataProxy::OnEnter);
    m_listening.to(this, &PvpDataProxy::MatchRegisterRspd);
    m_listening.to(this, &PvpDataProxy::MatchResultRspd);
    m_listening.to(this, &PvpDataProxy::FightDataRspd);
    m_listening.to(this, &PvpDataProxy::FightRefreshRspd);
    m_listening.to(this, &PvpDataProxy::FightMovePieceRspd);
    m_listening.to(this, &PvpDataProxy::GameOverResultRspd);
    m_listening.to(this, &PvpDataProxy::GuideMovelistRspd);
    m_listening.to(this, &PvpDataProxy::AdEndRspd);
    m_listening.to(this, &PvpDataProxy::FightProtectRspd);
    m_listening.to(this, &PvpDataProxy::GiveUpFightRpsd);
    m_listening.to(this, &PvpDataProxy::ChatEmoFightRpsd);
    m_listening.to(this, &PvpDataProxy::ChooseHeroDataRpsd);
    m_listening.to(this, &PvpDataProxy::ChooseHeroRpsd);
    m_listening.to(this, &PvpDataProxy::RoundEndDataRpsd);
}

// Overwrites the whole object, so a new field of FightState is reset without a change here. A
// field that should survive must be saved and restored like m_ShowEmo.
void PvpDataProxy::Forget() {
    PATCHABLE(PvpDataProxy::Forget);
    const bool showEmo = m_ShowEmo;  // a setting of the device, not of the player
    // Stops the repetition first, so that the previous player's search isn't sent again.
    m_register.stop();
    *this = PvpDataProxy();
    m_ShowEmo = showEmo;
}

bool PvpDataProxy::isSelfCamp() const {
    PATCHABLE(PvpDataProxy::isSelfCamp);
    return currPvpData.inCamp == currPvpData.currCamp;
}

void PvpDataProxy::changeCamp() {
    PATCHABLE(PvpDataProxy::changeCamp);
    // Any value other than Camp_A, including NONE, becomes Camp_A.
    currPvpData.currCamp = currPvpData.currCamp == CampType::Camp_A ? CampType::Camp_B : CampType::Camp_A;
}

// The result points into heroList and becomes invalid when that list is replaced. Heroes without a
// configuration can't match a colour but can still be the fallback. An empty list gives null.
const OneHero* PvpDataProxy::GetSelfBattleHeroByColor(int color) const {
    PATCHABLE(PvpDataProxy::GetSelfBattleHeroByColor, color);
    const std::vector<OneHero>& heroes = currPvpData.mSelfInfo.heroList;
    for (const OneHero& hero : heroes) {
        const Heroconfig* config = HeroconfigManager::Instance().GetConfig(hero.heroId);
        if (config && static_cast<int>(config->colour) == color) return &hero;
    }
    return heroes.empty() ? nullptr : &heroes.front();
}

const GuideBoardConfig* PvpDataProxy::GetGuideType() {
    PATCHABLE(PvpDataProxy::GetGuideType);
    // Outside the tutorial fight, this returns before taking a piece, so the queue stays as it is.
    if (!GuideSys::inst().isLearningToFight() || guideboard.empty()) return nullptr;
    const GuideBoardConfig* next = guideboard.front();
    guideboard.pop_front();
    return next;
}

static RoleInfo makeTutorialFighter(int nameText, int head) {
    RoleInfo fighter;
    fighter.hp = fighter.maxHp = 30;
    fighter.name = UIHepler::GetString(nameText);
    fighter.headIcon = head;
    return fighter;
}

void PvpDataProxy::InitLocalBoardData() {
    PATCHABLE(PvpDataProxy::InitLocalBoardData);
    constexpr int rivalName = 70005, ownName = 70006;
    Logger::info("初始化本地数据");
    guideboard.clear();
    if (!GuideSys::inst().isOpeningOver() && GameConfig::m_IsGuide) {
        const auto& rows = GuideBoardConfigManager::Instance().GetAllConfig();
        guideboard.assign(rows.begin(), rows.end());
    }
    currPvpData.mEnemyInfo = makeTutorialFighter(rivalName, 1);
    currPvpData.mEnemyInfo.uRoleId = "1234567890";
    // Replaces the whole RoleInfo, which also empties heroList, so the ID has to be set
    // afterwards.
    currPvpData.mSelfInfo = makeTutorialFighter(ownName, 2);
    currPvpData.mSelfInfo.uRoleId = AccountProx::inst().getUId();
    // The tutorial's rows are used in this order, with x running fastest. With 5 columns, the row
    // at position 7 lands on x = 2, y = 1. Swapping the loops would scramble the prepared board.
    for (int y = 0; y < BoardCell::rows; ++y) {
        for (int x = 0; x < BoardCell::columns; ++x) {
            const GuideBoardConfig* row = GetGuideType();
            const int colour = row ? row->type : engine::randomInt(1, 5);
            currPvpData.board[x][y] = CreatePieceData(x, y, static_cast<PieceType>(colour), PieceSkill::pieceEmpty);
        }
    }
    currPvpData.inCamp = CampType::Camp_A;
    // Comes last, so that listeners find both fighters and a complete board.
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_DATAINITED);
}

void PvpDataProxy::InitNetBoardData() {
    PATCHABLE(PvpDataProxy::InitNetBoardData);
    // Fills nothing in, so currPvpData must already hold the board from the server.
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_DATAINITED);
}

std::shared_ptr<pieceData> PvpDataProxy::CreatePieceData(int x, int y, PieceType type, PieceSkill kind) {
    auto cell = std::make_shared<pieceData>();
    cell->x = x;
    cell->y = y;
    cell->colorType = type;
    cell->m_SkillType = kind;
    return cell;
}

// Coordinates outside the board give null, so callers needn't check them. The cell keeps ownership
// of the hero.
pieceHeroData* PvpDataProxy::getPieceHeroDataBypos(int x, int y) const {
    PATCHABLE(PvpDataProxy::getPieceHeroDataBypos, x, y);
    if (x < 0 || x >= BoardCell::columns || y < 0 || y >= BoardCell::rows) return nullptr;
    const std::shared_ptr<pieceData>& cell = currPvpData.board[x][y];
    return cell ? cell->heros.get() : nullptr;
}

pieceHeroData* PvpDataProxy::getPieceHeroData(int index) const {
    PATCHABLE(PvpDataProxy::getPieceHeroData, index);
    return index < 0 ? nullptr : getPieceHeroDataBypos(index % BoardCell::columns, index / BoardCell::columns);
}

std::vector<int> PvpDataProxy::getHerosByCamp(CampType camp) const {
    PATCHABLE(PvpDataProxy::getHerosByCamp, camp);
    constexpr int half = BoardCell::columns * BoardCell::rows / 2;
    // The board is seen from the player's side, so the player's camp has the lower indexes whether
    // it is Camp_A or Camp_B. Any other camp gets the upper half.
    const int first = camp == currPvpData.inCamp ? 0 : half;
    std::vector<int> cells;
    for (int index = first; index < first + half; ++index)
        if (getPieceHeroData(index)) cells.push_back(index);
    return cells;
}

PieceSkill PvpDataProxy::GetHeroSkill(PieceType type) const {
    PATCHABLE(PvpDataProxy::GetHeroSkill, type);
    for (const auto& [colour, hero] : heroProxy::inst().HeroData.battleTeam.heroes)
        if (hero && static_cast<int>(colour) == static_cast<int>(type)) return static_cast<PieceSkill>(hero->skill);
    return PieceSkill::pieceEmpty;
}

int PvpDataProxy::GetHpMaxHero(CampType camp) const {
    PATCHABLE(PvpDataProxy::GetHpMaxHero, camp);
    // Starting from 0 hit points means that a hero with none is never chosen, and -1 remains if
    // nobody has more. For 12, 30 and 30, the first 30 wins, because an equal value is skipped.
    int strongest = -1, hp = 0;
    for (const int index : getHerosByCamp(camp)) {
        const int heroHp = getPieceHeroData(index)->hp;
        if (heroHp <= hp) continue;
        strongest = index;
        hp = heroHp;
    }
    return strongest;
}

// Turns the board by 180 degrees: with 5 columns, x = 0 becomes x = 4, and y is mirrored likewise.
// The pieces are shared with the original board, not copied, and their own x and y fields stay
// unchanged.
Board PvpDataProxy::BoardReversed(const Board& board) {
    Board turned;
    for (size_t x = 0; x < board.size(); ++x)
        for (size_t y = 0; y < board[x].size(); ++y)
            turned[board.size() - 1 - x][board[x].size() - 1 - y] = board[x][y];
    return turned;
}

OFFER(PvpDataProxy::BoardReversed);
