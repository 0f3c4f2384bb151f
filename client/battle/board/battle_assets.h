#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"
#include "engine/scene/math.h"

namespace engine {
struct Picture;
}

// What the battle shows for an id or a colour. Designers write it in content/info/<class>.txt.

// The name of an effect, or of a figure such as "heroes/20001", for engine::Templates::make. Empty: none.
using Template = std::string;
using PictureRef = std::shared_ptr<const engine::Picture>;

// Where a skill or a blow is shown.
enum class SkillPlayType {
    playSelf = 0,    // on the caster
    playFly = 1,     // flies from him to each target
    playEmpty = 2,   // nowhere
    playTarget = 3,  // on the targets
    playCamera = 4,  // over the whole board
};

enum class SkillMoveBezier { flyNormal = 0, flyBezier = 1 };

enum class SkillHitFx { None = 0, SkillHit = 1 };

struct Hero {
    int heroID = 0;
    GameHeroType gameHeroType = GameHeroType::HeroGreen;
    Template heroPrefab, BulletPrefab, AtkhitPrefab;
    // On rows 0 to 4, and on rows 5 to 9.
    engine::Vec3 m_SelfRotation, m_EmemyRotation, m_SelfPosition, m_EmemyPosition;
    engine::Vec3 m_SelfAtkFxPos, m_EnemyAtkFxPos;
    SkillPlayType playtype = SkillPlayType::playFly;
    SkillMoveBezier flyType = SkillMoveBezier::flyNormal;
    float bulletspeed = 0;   // seconds for a unit of the way
    float delayAtkTime = 0;  // from the start of the attack to the shot
    float delayHitTime = 0;  // from the target's start to this hero's hit on it
    float delayDieTime = 0;  // before a fallen one fades
};

class HerosInfo : public SingletonScriptableObject<HerosInfo> {
  public:
    std::vector<Template> birthFx;              // by quality - 1
    Template zhimingFx, zhiming2Fx, miaoshaFx;  // a hard blow on a base, the last one, a crushing one
    Template lineFx, selectSkillFx;             // marks of plain and skill pieces on the line
    Template skillPieceCreate, heroSkillFx, liuguangFx;
    std::vector<Hero> heroes;

    const Hero* getHeroInfoByID(int id) const;
    // The first of the colour, for a hero without a record of his own.
    const Hero* getHeroInfoByColorType(int type) const;
};

struct Piece {
    PieceType type = PieceType::pieceCommon;
    PieceSkill color = PieceSkill::pieceEmpty;
    PictureRef sprite;
    int buffSkillID = 0;  // the skill that a line through it brings; 0: none
};

class PiecesInfo : public SingletonScriptableObject<PiecesInfo> {
  public:
    Template piecesPerfab, hidePiece, skillhidePiece;
    std::vector<Piece> m_Pieces;  // each colour's plain piece before its skill pieces

    // The first that fits, with its picture, or none.
    Piece* GetPiecInfoByType(int type);
    Piece* GetPiecInfoBySkill(int color);
    // The lit piece of a colour.
    PictureRef GetSelectPiece(int type);
    PictureRef GetPiecesIcon(const std::string& path);

  private:
    Piece* withPicture(Piece* piece);
    std::map<std::string, PictureRef> skillSpriteDict;
};

struct BattleMap {
    std::string mapName;
    PictureRef mid, top, bottom;
};

class BattleMapsInfo : public SingletonScriptableObject<BattleMapsInfo> {
  public:
    std::vector<PictureRef> hpPanels;  // by colour - 1
    std::vector<BattleMap> maps;
    std::vector<PictureRef> mouses;  // the hinting hand: 0 up, 2 pressing

    const BattleMap* getHeroInfoByName(const std::string& name) const;
    PictureRef getHeroInfoByColor(int index) const;
};

struct Skill {
    int skillID = 0;
    Template SkillPrefab, SkillPrefab2, SkillHitPrefab;
    SkillPlayType playtype = SkillPlayType::playSelf;
    SkillHitFx isHit = SkillHitFx::None;
};

class SkillsInfo : public SingletonScriptableObject<SkillsInfo> {
  public:
    std::vector<Skill> skills;
    const Skill* getSkillInfoByID(int id) const;
};

struct Buff {
    int buffID = 0;
    Template buffPrefab;
};

class BuffsInfo : public SingletonScriptableObject<BuffsInfo> {
  public:
    std::vector<Buff> buffs;
    const Buff* getSkillInfoByID(int id) const;
};
