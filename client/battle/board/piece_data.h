#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "common/round/board_size.h"
#include "engine/base/ref.h"

class piecesprite;

// Colours of pieces.
enum class PieceType {
    pieceCommon = 0,  // wild: fits any line
    pieceGreen = 1,
    pieceRed = 2,
    pieceBlue = 3,
    pieceYellow = 4,
    pieceEmpty = 5,  // no colour; no piece on the board has it
};

// The kind of a piece. PieceCommon is a wild piece and pieceEmpty a plain one. Any other value is the id of the skill
// that the piece carries.
enum class PieceSkill : int { PieceCommon = 0, pieceEmpty = 1, firstSkill = 30001, lastSkill = 30044 };
inline bool isSkill(PieceSkill kind) {
    return kind >= PieceSkill::firstSkill;
}

// The two players of a battle. Camp_A is always the player at this device, and owns rows 0 to 4.
enum class CampType { NONE = 0, Camp_A = 1, Camp_B = 2 };

enum class GameHeroType { HeroGreen = 1, HeroRed = 2, HeroBlue = 3, HeroYellow = 4 };

// Where a part of a hero's hit points comes from. Texts such as "1_4,2_150" list the parts as source_amount.
enum class EHpSource {
    InitHp = 1,
    HeroPower = 2,
    MoveHero = 3,
    ReviveAddHp = 4,
    TalentAddHp = 5,
    NormalDamage = 10,
    TalentDamage = 11
};

struct pieceHeroData {
    int UID = 0;  // id in the hero table
    int hp = 0;   // as the rules count them; the board may still be counting up to this number
    PieceType colorType = PieceType::pieceEmpty;
    PieceSkill _color = PieceSkill::pieceEmpty;
    CampType campType = CampType::NONE;
    std::string hpSource;
    int buffId = 0;
    bool isReborn = false;  // the next model shows the number immediately, without counting up to it
};

// A piece in the board's model, and the hero who stands on it.
struct pieceData {
    int x = 0, y = 0;  // column and row, seen from the player's side
    PieceType colorType = PieceType::pieceCommon;
    PieceSkill m_SkillType = PieceSkill::pieceEmpty;
    std::shared_ptr<pieceHeroData> heros;

    int index() const { return board::indexOf(x, y); }
    // Moves the piece. Its hero now fights for the side that owns the new cell.
    void setPoint(int px, int py);
};

// Pieces by column and row, null for an empty cell. The pointers are shared, because some code still reads a hero after
// the cell was emptied.
using Board = std::array<std::array<std::shared_ptr<pieceData>, board::rows>, board::columns>;

// One attack: what the rules decided, and what the board shows.
struct AttackRspd {
    int attackerIndex = 0;
    int atkTargetIndex = 0;  // -1: the base
    CampType TargetCamp = CampType::NONE;
    int TargetheroHp = 0;  // after the attack
    int TargetBaseHp = 0;  // after the attack
    int DefineAtk = 0;     // damage that the attacker takes in return
    int atkSkill = 0;      // id of the skill with which the hero attacks, or 0
    int atkBeSkill = 0;    // the same skill
    std::string hpsource;
    int isDie = 0;
};

// The pieces of a line that was drawn in the tutorial's first fight.
struct OperatingRspd {
    std::vector<engine::Ref<piecesprite>> removeList;
};
