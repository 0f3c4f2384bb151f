#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/info_file.h"
#include "client/core/singleton.h"
#include "engine/base/math.h"

namespace engine {
struct Picture;
}

// The figures, pictures and effects that the battle shows for heroes, pieces, skills and buffs. Designers list them in
// content/info/<class>.txt.

// The name of an effect or a figure, such as "heroes/20001", for engine::Templates::make(). May be empty.
using Template = std::string;
using PictureRef = std::shared_ptr<const engine::Picture>;

// Where the effect of a skill or an attack is shown.
enum class SkillPlayType {
    playSelf = 0,    // on the caster
    playFly = 1,     // flies from the caster to each target
    playEmpty = 2,   // nowhere
    playTarget = 3,  // on the targets
    playCamera = 4,  // over the whole board
};

enum class SkillMoveBezier { flyNormal = 0, flyBezier = 1 };

enum class SkillHitFx { None = 0, SkillHit = 1 };

// The words for these values in content/info/.
inline std::span<const char* const> enumWords(SkillPlayType) {
    static constexpr const char* all[] = {"caster", "flies", "nowhere", "targets", "board"};
    return all;
}
inline std::span<const char* const> enumWords(SkillMoveBezier) {
    static constexpr const char* all[] = {"straight", "curved"};
    return all;
}
inline std::span<const char* const> enumWords(SkillHitFx) {
    static constexpr const char* all[] = {"no", "yes"};
    return all;
}
inline std::span<const char* const> enumWords(PieceType) {
    static constexpr const char* all[] = {"wild", "green", "red", "blue", "yellow"};
    return all;
}
inline std::span<const char* const> enumWords(GameHeroType) {
    return enumWords(PieceType{});
}

struct Hero {
    int heroID = 0;
    GameHeroType gameHeroType = GameHeroType::HeroGreen;
    Template heroPrefab, BulletPrefab, AtkhitPrefab;
    // Rotation and position of the model. Self is for the player's half, where heroes are seen from behind; Ememy is
    // for the rival's half, where they are seen from the front.
    engine::Vec3 m_SelfRotation, m_EmemyRotation{0, 180, 0}, m_SelfPosition, m_EmemyPosition;
    // The points from which shots start, relative to the middle of the hero's cell.
    engine::Vec3 m_SelfAtkFxPos{0.4f, 0.5f, -0.1f}, m_EnemyAtkFxPos{-0.4f, -0.1f, -0.1f};
    SkillPlayType playtype = SkillPlayType::playFly;
    SkillMoveBezier flyType = SkillMoveBezier::flyNormal;
    float bulletspeed = 0.03f;  // seconds per scene unit
    float delayAtkTime = 0.1f;  // seconds from the start of the attack to the shot
    float delayHitTime = 0;     // seconds from the target's reaction to the hit effect on it
    float delayDieTime = 0.3f;  // seconds before a dead hero begins to fade

    INFO_FIELDS(Hero, INFO_FIELD(heroID), INFO_FIELD(gameHeroType), INFO_FIELD(heroPrefab), INFO_FIELD(BulletPrefab),
                INFO_FIELD(AtkhitPrefab), INFO_FIELD(m_SelfRotation), INFO_FIELD(m_EmemyRotation),
                INFO_FIELD(m_SelfPosition), INFO_FIELD(m_EmemyPosition), INFO_FIELD(m_SelfAtkFxPos),
                INFO_FIELD(m_EnemyAtkFxPos), INFO_FIELD(playtype), INFO_FIELD(flyType), INFO_FIELD(bulletspeed),
                INFO_FIELD(delayAtkTime), INFO_FIELD(delayHitTime), INFO_FIELD(delayDieTime))
};

class HerosInfo : public SingletonScriptableObject<HerosInfo> {
  public:
    std::vector<Template> birthFx;  // by quality - 1
    Template zhimingFx, zhiming2Fx,
        miaoshaFx;  // effects on a base: after a hard hit, the hit that destroys it, and a crushing hit
    Template lineFx, selectSkillFx;      // marks of plain and skill pieces on the line
    Template lineEndFx;                  // mark of the cell where the line's hero will appear
    Template joinsFx, leavesFx;          // a hero changes to the player's side, or to the rival's
    Template strikesFx, rivalStrikesFx;  // light under a hero who attacks or casts
    Template aimFx;                      // mark of an attack's target
    Template spellFx;                    // light that flies from the caster to each target
    Template skillPieceCreate, heroSkillFx, liuguangFx;
    std::vector<Hero> heroes;

    const Hero* getHeroInfoByID(int id) const;
    // Returns the first hero of a colour. Used for heroes that aren't listed.
    const Hero* getHeroInfoByColorType(int type) const;

    INFO_FIELDS(HerosInfo, INFO_FIELD(birthFx), INFO_FIELD(zhimingFx), INFO_FIELD(zhiming2Fx), INFO_FIELD(miaoshaFx),
                INFO_FIELD(lineFx), INFO_FIELD(selectSkillFx), INFO_FIELD(lineEndFx), INFO_FIELD(joinsFx),
                INFO_FIELD(leavesFx), INFO_FIELD(strikesFx), INFO_FIELD(rivalStrikesFx), INFO_FIELD(aimFx),
                INFO_FIELD(spellFx), INFO_FIELD(skillPieceCreate), INFO_FIELD(heroSkillFx), INFO_FIELD(liuguangFx),
                INFO_FIELD(heroes))
};

struct Piece {
    PieceType type = PieceType::pieceCommon;
    PieceSkill color = PieceSkill::pieceEmpty;
    PictureRef sprite;
    int buffSkillID = 0;  // id of the skill that a line through this piece activates, or 0

    INFO_FIELDS(Piece, INFO_FIELD(type), INFO_FIELD(color), INFO_FIELD(sprite), INFO_FIELD(buffSkillID))
};

class PiecesInfo : public SingletonScriptableObject<PiecesInfo> {
  public:
    Template piecesPerfab, hidePiece, skillhidePiece;
    std::vector<Piece> m_Pieces;             // a colour's plain piece stands before its skill pieces
    std::vector<PictureRef> m_SelectPieces;  // highlighted pieces, by colour - 1

    // Return the first matching piece, or null. They also load its picture.
    Piece* GetPiecInfoByType(int type);
    Piece* GetPiecInfoBySkill(int color);
    // Returns the highlighted picture of a colour's plain piece.
    PictureRef GetSelectPiece(int type);
    PictureRef GetPiecesIcon(const std::string& path);

    INFO_FIELDS(PiecesInfo, INFO_FIELD(piecesPerfab), INFO_FIELD(hidePiece), INFO_FIELD(skillhidePiece),
                INFO_FIELD(m_Pieces), INFO_FIELD(m_SelectPieces))

  private:
    Piece* withPicture(Piece* piece);
    std::map<std::string, PictureRef> skillSpriteDict;
};

struct BattleMap {
    std::string mapName;
    PictureRef mid, top, bottom;

    INFO_FIELDS(BattleMap, INFO_FIELD(mapName), INFO_FIELD(mid), INFO_FIELD(top), INFO_FIELD(bottom))
};

class BattleMapsInfo : public SingletonScriptableObject<BattleMapsInfo> {
  public:
    std::vector<PictureRef> hpPanels;  // by colour - 1
    std::vector<BattleMap> maps;
    std::vector<PictureRef> mouses;  // the hand that shows lines: 0 raised, 2 pressing

    const BattleMap* getHeroInfoByName(const std::string& name) const;
    PictureRef getHeroInfoByColor(int index) const;

    INFO_FIELDS(BattleMapsInfo, INFO_FIELD(hpPanels), INFO_FIELD(maps), INFO_FIELD(mouses))
};

struct Skill {
    int skillID = 0;
    Template SkillPrefab, SkillPrefab2, SkillHitPrefab;
    SkillPlayType playtype = SkillPlayType::playSelf;
    SkillHitFx isHit = SkillHitFx::None;

    INFO_FIELDS(Skill, INFO_FIELD(skillID), INFO_FIELD(SkillPrefab), INFO_FIELD(SkillPrefab2),
                INFO_FIELD(SkillHitPrefab), INFO_FIELD(playtype), INFO_FIELD(isHit))
};

class SkillsInfo : public SingletonScriptableObject<SkillsInfo> {
  public:
    std::vector<Skill> skills;
    const Skill* getSkillInfoByID(int id) const;

    INFO_FIELDS(SkillsInfo, INFO_FIELD(skills))
};

struct Buff {
    int buffID = 0;
    Template buffPrefab;

    INFO_FIELDS(Buff, INFO_FIELD(buffID), INFO_FIELD(buffPrefab))
};

class BuffsInfo : public SingletonScriptableObject<BuffsInfo> {
  public:
    std::vector<Buff> buffs;
    const Buff* getSkillInfoByID(int id) const;

    INFO_FIELDS(BuffsInfo, INFO_FIELD(buffs))
};
