#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/constructed.h"
#include "engine/base/action.h"
#include "engine/scene/routine.h"
#include "engine/scene/touchable.h"

namespace engine {
class Sprite;
class WorldText;
}  // namespace engine
class HeroBase;
class piecesprite;
struct Piece;

// Of the first piece that isn't wild.
PieceType colourOf(const std::vector<engine::Ref<piecesprite>>& line);

// What one cell shows: its piece, or the hero that stands on it with his number, effects and marks. It decides nothing;
// the board's model does. Views are pooled.
class piecesprite : public engine::Touchable {
  public:
    piecesprite() { constructed(this); }

    using NodeRef = engine::Ref<engine::Node>;
    static constexpr float heroStandsAt = -0.62f;  // below the cell's middle

    NodeRef heronode;       // holds and turns the hero's model
    NodeRef iconTransform;  // the piece's picture
    NodeRef hpPanel;
    engine::Ref<engine::WorldText> hptext;  // its text is the number shown
    engine::Ref<engine::WorldText> AddHpAni, talentMeshPro;
    NodeRef talentIcon;
    NodeRef targetFxPos;  // what is shot at this cell lands here
    NodeRef hitFxPos;     // hits, deaths, ends of beams
    int point_x = 0, point_y = 0;

    PieceType type() const { return m_type; }
    void setType(PieceType type);  // derives kind and picture
    PieceSkill color() const { return m_color; }
    void setColor(PieceSkill kind);  // derives colour and picture
    bool Gray() const { return m_gray; }
    void setGray(bool on);  // a grey cell ignores the finger

    bool isHero = false;
    bool isMove = false;  // falling
    CampType currCamp = CampType::NONE;
    // The model's pose on rows 0 to 4 and on rows 5 to 9, and where its shots start.
    engine::Vec3 forwardEulerAngles, backEulerAngles, forwardPostion, backPostion;
    engine::Vec3 selfAtkFxPos, enemyAtkFxPos;
    engine::Ref<HeroBase> HeroObj, HeroTest;
    engine::Ref<engine::Sprite> spriteRenderer;  // the piece's picture

    void setpoint(int x, int y);
    bool GetCamp() const;  // in the own half
    // A point before a base's picture on the screen, level with the board.
    engine::Vec3 GetBasePos(CampType camp) const;
    void Reset();
    // In a corner: the mark of that side's base goes to its picture on the screen.
    void PlaceBaseMark();
    void resetType();
    void ReSetDefaultSpite();
    void resetColor();
    void Selected(bool on);
    void SetSelectPiece();
    void SetLine();
    void CancelLine();
    // Lit until a hero stands here.
    void AwaitHero();
    // The line's pieces come to where he will stand, and his number counts them.
    void FlyInto(piecesprite* goal, double after);
    void Count();
    void Move(int y);
    void CreadHero();
    void InitHeroTest(const pieceHeroData& hero);
    // His hero fights for the other side from now on.
    void ChangeSides();
    // His hero acts now: he stands in a light and is larger than all others.
    void StepForward();
    // Names the skill over his hero's head, or what a buff does to him.
    void Announce(int skillId);
    void NameBuff(int id);
    // His hero's number still builds up.
    bool IsCounting() const { return m_CreateHeroHP.isRunning(); }
    void StartBattleEvent(const std::string& hpSource, int lasthp);
    void SetColorPanel(PieceType type);
    bool GetContainsHeroObj() const;
    // Hides the shadow and gives the model's node; it stays.
    engine::Node* DestoryHeroibj();
    void pieceHide(float duration, bool del, bool playfx = true, bool rightNow = false);
    // Stops its routines and goes back to the pool.
    void OnRemove();

    // Numbers: `lasthp` is what is left.
    void AddHp(int lasthp, const std::string& hpsource);
    void onDamage(int lasthp, int atkHero, const std::string& hpsource, int skillId);
    void StartDeiToHide();

    // Buffs.
    void AddBuff(int id);
    void RemoveBuff(int id);
    void AddBuffToPieces(int id);
    void RemovePieceBuff(int id);
    void AddBaseBuff(CampType camp, int id);

    // Skills. Targets are flat indexes, -1 the base.
    engine::Routine PlaySkill(int skillId, std::vector<int> targets, engine::Action<> callback);
    void PlayNowSkill(int skillId, std::vector<int> targets, engine::Action<> callback);
    engine::Routine CreateAllFx(int skillId);
    void CreateNewSkillPiece();
    void CreateNewSkillPiece(piecesprite* target, int skillid);
    void CreatePieceHit();

    // Attacks.
    engine::Routine Attack(CampType camp, int index, int hp, int skillId);
    engine::Routine Attack(CampType camp, std::vector<AttackRspd> data);
    void BaseOnHit(CampType camp, int atkheroID);

  protected:
    void start() override;
    void pressed() override;
    void entered() override;

  private:
    void show(const Piece* piece);
    bool looksSkilled() const;
    void Mark(bool golden);
    void Face();
    HeroBase* PlaceModel(const pieceHeroData& hero);
    void PlayHideFx();
    void onMoveCoplete();
    void DefaultPieceBuff();
    void Lend(int hp);

    int shownHp() const;
    // Whatever still counts is there at once.
    void SettleHp();
    engine::Routine SetCreateHeroHp();
    void ShowHpStep(EHpSource source, int value, int talent);
    void CreateHeroHpAni(int number, const std::string& symbol, int lasthp);
    engine::Routine CountAfter(double seconds, int lasthp);
    engine::Routine ShowTalentAni(int lastHp);
    void ShowTalent(int talentId, bool isAdd, int number);
    void ShowChange(int lasthp, const std::string& hpsource);
    void FlyHp(int cur, int last);
    engine::Routine HPAnis(int cur, int last);
    void Pulse();
    engine::Routine DieToHide();

    struct Cast;
    engine::Vec3 WayTo(int target, bool ownTurn) const;
    std::shared_ptr<Cast> BeginCast(int skillId, engine::Action<> callback);
    engine::Node* CastEffect(const Cast& cast);
    engine::Node* CastOnSelf(const Cast& cast, const std::vector<int>& targets);
    void CastOnTarget(const Cast& cast, int target);
    void ShowSkillHit(const Cast& cast, int target);
    void Shoot(const std::shared_ptr<Cast>& cast, int target);
    engine::Node* NamedEffect(const std::string& name, const std::string& templateName, float seconds);

    PieceType m_type = PieceType::pieceEmpty;
    PieceSkill m_color = PieceSkill::pieceEmpty;
    bool m_gray = false;
    bool m_gone = false;  // the piece has left its cell, and the view waits for a hero
    int m_counted = 0;    // pieces of the line that have arrived
    engine::RoutineHandle m_CreateHeroHP, m_rising;
    std::string m_hpStr, m_DamageHPSource;
    int m_heroHP = 0;  // the newest number, shown or counted to
    NodeRef m_HideFx, m_LineNormalPart, m_LineSkillPart, m_AwaitsPart;
    int m_poisonous = 0;  // what a strong tonic added
    std::map<int, NodeRef> m_PieceBuffDic;
    std::vector<int> m_PiecesBuffId;
};
