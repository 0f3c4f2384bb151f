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
    pieceEmpty = 5,  // never on a cell
};

// Kinds of pieces: a wild one, a plain one, or one that carries a skill. Skill pieces have the skill's id, 30001 to
// 30044.
enum class PieceSkill : int { PieceCommon = 0, pieceEmpty = 1, firstSkill = 30001, lastSkill = 30044 };
inline bool isSkill(PieceSkill kind) {
    return kind >= PieceSkill::firstSkill;
}

// Sides of a board. The viewer always has rows 0 to 4.
enum class CampType { NONE = 0, Camp_A = 1, Camp_B = 2 };

enum class GameHeroType { HeroGreen = 1, HeroRed = 2, HeroBlue = 3, HeroYellow = 4 };

// How a hero's hit points came about, in texts like "1_4,2_150": numbers of this kind and amounts.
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
    int hp = 0;   // the hit points that count
    PieceType colorType = PieceType::pieceEmpty;
    PieceSkill _color = PieceSkill::pieceEmpty;
    CampType campType = CampType::NONE;
    std::string hpSource;
    int buffId = 0;
    bool isReborn = false;  // the next model shows its number at once
};

// One occupied cell of the board's model.
struct pieceData {
    int x = 0, y = 0;  // as the viewer sees the board
    PieceType colorType = PieceType::pieceCommon;
    PieceSkill m_SkillType = PieceSkill::pieceEmpty;
    std::shared_ptr<pieceHeroData> heros;

    int index() const { return board::indexOf(x, y); }
    // A new place; a hero takes the side of its new half.
    void setPoint(int px, int py);
};

// By column and row; none is an empty cell. Records move between cells, and heroes are still looked at after their cell
// was emptied.
using Board = std::array<std::array<std::shared_ptr<pieceData>, board::rows>, board::columns>;

// One blow, from the rules to its picture.
struct AttackRspd {
    int attackerIndex = 0;
    int atkTargetIndex = 0;  // -1: the base
    CampType TargetCamp = CampType::NONE;
    int TargetheroHp = 0;  // what is left
    int TargetBaseHp = 0;  // what is left
    int DefineAtk = 0;
    int atkSkill = 0;
    int atkBeSkill = 0;
    std::string hpsource;
    int isDie = 0;
};

// A line that was drawn.
struct OperatingRspd {
    std::vector<engine::Ref<piecesprite>> removeList;
};
