// The tutorial's first fight. It runs without the server, and new pieces come in a fixed order.
#include <algorithm>

#include "client/account/sdk_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/board/refill.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/guide_config.h"
#include "client/config/hero_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "engine/base/random.h"

using engine::Ref;

static constexpr int framesToSettle = 30;
// The division is in floating point, so the rival waits about 3.33 seconds.
static constexpr double rivalThinkingSeconds = 10 / 3.0;

// Returns the hero for a colour: the player's own one, or the first one in the table for the rival.
static const Heroconfig* heroForColour(PieceType colour, CampType camp) {
    const auto& team = heroProxy::inst().HeroData.battleTeam.heroes;
    const auto own = team.find(static_cast<E_HeroColor>(colour));
    if (camp == CampType::Camp_A && own != team.end() && own->second)
        return HeroconfigManager::Instance().GetConfig(own->second->ID);
    // The player gets here too when the team has no hero of this colour. If the table has none
    // either, the result is null, and callers must allow for that.
    for (const Heroconfig* hero : HeroconfigManager::Instance().GetAllConfig())
        if (static_cast<int>(hero->colour) == static_cast<int>(colour)) return hero;
    return nullptr;
}

void LocalplayLogic::startPlay(int) {
    PATCHABLE(LocalplayLogic::startPlay, 0);
    GamePlayController::inst().RestGuidePieces();
    PvpDataProxy::inst().InitLocalBoardData();
}

void LocalplayLogic::initEnd() {
    PATCHABLE(LocalplayLogic::initEnd);
    PvpData& fight = PvpDataProxy::inst().currPvpData;
    fight.currBouts = 0;
    // RoundBegan counts the round up and calls changeCamp before it announces the turn, so both
    // values are set to the state before the first round.
    fight.currCamp = CampType::Camp_B;
    // m_wait holds both this delay and the rival's thinking time. Stopping it first means that at
    // most one of them is pending.
    m_wait.stop();
    m_wait = engine::runAfterFrames(framesToSettle, [this] {
        if (!GamePlayController::isInBattle) return;
        piecesSpawn::inst().SetMaskPosScale();
        RoundBegan();
    });
}

void LocalplayLogic::RoundBegan() {
    PATCHABLE(LocalplayLogic::RoundBegan);
    PvpDataProxy& fight = PvpDataProxy::inst();
    PvpData& data = fight.currPvpData;
    GamePlayController& battle = GamePlayController::inst();
    battle.SetRoundID(++data.currBouts);
    fight.changeCamp();
    if (data.mSelfInfo.hp > 0 && data.mEnemyInfo.hp > 0) BattleMainSys::inst().ShowRoundTip();
    battle.changeCamp(data.currCamp, data.currBouts);
    m_wait.stop();
    // Only the rival's turn needs a timer. On the player's turn nothing is scheduled here, and the
    // fight goes on when OnOperating gets a line.
    if (!fight.isSelfCamp()) m_wait = engine::runAfter(rivalThinkingSeconds, [this] { SelectPieces(); });
}

void LocalplayLogic::OnOperating(CampType camp, std::vector<Ref<piecesprite>> line) {
    PATCHABLE(LocalplayLogic::OnOperating, camp, line);
    // Empty references must go first, because the code below dereferences each piece and takes the
    // last one as the hero's place.
    std::erase_if(line, [](const Ref<piecesprite>& one) { return !one; });
    PvpData& data = PvpDataProxy::inst().currPvpData;
    if (camp != data.currCamp || line.empty()) return;
    m_wait.stop();
    const Heroconfig* config = heroForColour(colourOf(line), camp);
    const int length = static_cast<int>(line.size());
    int absorbed = 0;
    for (const Ref<piecesprite>& one : line) {
        // A reference into the board, so assigning null below empties the cell itself.
        std::shared_ptr<pieceData>& cell = data.board[one->point_x][one->point_y];
        if (cell && cell->heros) absorbed += cell->heros->hp;
        // The last cell keeps its piece, which will carry the new hero. The hit points of a hero
        // already there still count as absorbed.
        if (one != line.back()) cell = nullptr;
    }
    auto hero = std::make_shared<pieceHeroData>();
    hero->colorType = colourOf(line);
    hero->UID = config ? config->ID : 0;
    hero->campType = camp;
    // A line of 4 pieces that takes in a hero with 5 hit points gives 9, and the source text
    // "1_4,2_1,3_5". Without an absorbed hero the third part is left out.
    hero->hp = absorbed + length;
    hero->hpSource = "1_" + std::to_string(length) + ",2_1" + (absorbed > 0 ? ",3_" + std::to_string(absorbed) : "");
    if (const auto& last = data.board[line.back()->point_x][line.back()->point_y]) last->heros = std::move(hero);
    // The board data is cleared and refilled before the controller hears of the move. The line is
    // moved into the message last, since the steps above still read it.
    Refill();
    ::OperatingRspd rspd;
    rspd.removeList = std::move(line);
    GamePlayController::inst().OperatingRspd(rspd);
}

void LocalplayLogic::Refill() {
    PATCHABLE(LocalplayLogic::Refill);
    PvpDataProxy& fight = PvpDataProxy::inst();
    refill(fight.currPvpData.board, fight.isSelfCamp(), [&fight] {
        // Asked again for each new piece. While the guide has an entry, it sets the colour, and
        // after that the colour is random.
        const GuideBoardConfig* next = fight.GetGuideType();
        const int colour = next ? next->type : engine::randomInt(1, 5);
        return PvpDataProxy::CreatePieceData(0, 0, static_cast<PieceType>(colour), PieceSkill::pieceEmpty);
    });
}

void LocalplayLogic::RemovePieceAndCreateHeroEnd() {
    PATCHABLE(LocalplayLogic::RemovePieceAndCreateHeroEnd);
    // Heroes don't attack in the first round.
    if (PvpDataProxy::inst().currPvpData.currBouts > 1) return HerosAttack();
    RoundBegan();
}

// Works out all attacks of the camp on turn at once, on the board data, and then hands the list of
// results to the controller. Each attacker hits the strongest enemy hero left at that moment, so
// the order of attackers matters. Attackers 5 and 4 against heroes 6 and 3: the first leaves the 6
// with 1, the second kills the 3, and 1 point goes to the base.
void LocalplayLogic::HerosAttack() {
    PATCHABLE(LocalplayLogic::HerosAttack);
    PvpDataProxy& fight = PvpDataProxy::inst();
    PvpData& data = fight.currPvpData;
    const CampType other = data.currCamp == CampType::Camp_A ? CampType::Camp_B : CampType::Camp_A;
    // A reference, so that the damage below stays in the fight data.
    RoleInfo& base = other == data.inCamp ? data.mSelfInfo : data.mEnemyInfo;
    const std::vector<int> targets = fight.getHerosByCamp(other);
    std::vector<AttackRspd> attacks;
    // Without m_ColdAttack nobody attacks, but the board is still refilled and the controller gets
    // an empty list.
    for (const int attacker :
         SkillBase::inst().m_ColdAttack ? fight.getHerosByCamp(data.currCamp) : std::vector<int>()) {
        const int strength = fight.getPieceHeroData(attacker)->hp;
        // Starting from 0 skips heroes already beaten in this loop, whose hit points are 0 or
        // less. With no hero left, the target stays -1 and the full strength hits the base.
        int strongest = -1, highestHp = 0;
        for (const int one : targets)
            if (const int hp = fight.getPieceHeroData(one)->hp; hp > highestHp) strongest = one, highestHp = hp;
        AttackRspd attack;
        attack.attackerIndex = attacker;
        attack.TargetCamp = other;
        attack.atkTargetIndex = strongest;
        // Damage beyond the target's hit points goes to the base.
        base.hp -= std::max(strength - highestHp, 0);
        if (strongest >= 0) attack.TargetheroHp = fight.getPieceHeroData(strongest)->hp -= strength;
        attack.TargetBaseHp = base.hp;
        attacks.push_back(attack);
    }
    // Beaten heroes leave the board only now, because the loop above still reads the data of every
    // target. Their hit points, which may be negative, are reported as 0.
    for (AttackRspd& attack : attacks) {
        if (attack.atkTargetIndex < 0 || attack.TargetheroHp > 0) continue;
        attack.TargetheroHp = 0;
        data.board[board::columnOf(attack.atkTargetIndex)][board::rowOf(attack.atkTargetIndex)] = nullptr;
    }
    Refill();
    GamePlayController::inst().onAttackRspd(std::move(attacks));
}

// Returns 0 if the player has lost, 1 if the player has won, and -1 while the fight goes on. The
// player's base is tested first, so if both have fallen it counts as a loss.
int LocalplayLogic::isGameover() const {
    PATCHABLE(LocalplayLogic::isGameover);
    const PvpData& data = PvpDataProxy::inst().currPvpData;
    return data.mSelfInfo.hp < 1 ? 0 : data.mEnemyInfo.hp < 1 ? 1 : -1;
}

void LocalplayLogic::CampAtkEnd() {
    PATCHABLE(LocalplayLogic::CampAtkEnd);
    const int result = isGameover();
    if (result == -1) return RoundBegan();
    if (GuideSys::inst().isAt(GuideStep::lastOfOpening)) {
        GuideSys::inst().OfferStep();
        SDKManager::inst().AppsFlyerEvent(GameEventType::SDKEvent::af_win_tutorial, "");
    }
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_BATTLEOVER, result == 1);
}
