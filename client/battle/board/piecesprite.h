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

// Returns the line's colour: that of the first piece that isn't wild.
PieceType colourOf(const std::vector<engine::Ref<piecesprite>>& line);

// Shows one cell of the board: a piece, or a hero with hit points, effects and marks. It only displays what the board's
// model (Board) says. Objects of this class are pooled, and are called views.
class piecesprite : public engine::Touchable {
  public:
    piecesprite() { constructed(this); }

    using NodeRef = engine::Ref<engine::Node>;
    static constexpr float heroStandsAt = -0.62f;  // y, from the cell's middle

    NodeRef heronode;       // holds and turns the hero's model
    NodeRef iconTransform;  // the piece's picture
    NodeRef hpPanel;
    engine::Ref<engine::WorldText> hptext;  // shows the hit points
    engine::Ref<engine::WorldText> AddHpAni, talentMeshPro;
    NodeRef talentIcon;
    NodeRef targetFxPos;  // where shots at this cell end
    NodeRef hitFxPos;     // where hits, deaths and beams are shown
    int point_x = 0, point_y = 0;

    PieceType type() const { return m_type; }
    void setType(PieceType type);  // also sets the kind and the picture
    PieceSkill color() const { return m_color; }
    void setColor(PieceSkill kind);  // also sets the colour and the picture
    bool Gray() const { return m_gray; }
    void setGray(bool on);  // a grey piece ignores touches

    bool isHero = false;
    bool isMove = false;  // whether the piece is falling
    CampType currCamp = CampType::NONE;
    // The model's rotation and position on rows 0 to 4 (forward) and on rows 5 to 9 (back), and the points from which
    // its shots start.
    engine::Vec3 forwardEulerAngles, backEulerAngles, forwardPostion, backPostion;
    engine::Vec3 selfAtkFxPos, enemyAtkFxPos;
    engine::Ref<HeroBase> HeroObj, HeroTest;
    engine::Ref<engine::Sprite> spriteRenderer;  // the piece's picture

    void setpoint(int x, int y);
    bool GetCamp() const;  // whether the cell is in the player's own half
    // Returns the scene position in front of a base's picture in the UI, at the depth of the board.
    engine::Vec3 GetBasePos(CampType camp) const;
    void Reset();
    // Moves the mark of a base (m_SelfPos, m_TargetPos) to the base's picture. Only works in the corner cell next to
    // that base.
    void PlaceBaseMark();
    void resetType();
    void ReSetDefaultSpite();
    void resetColor();
    void Selected(bool on);
    void SetSelectPiece();
    void SetLine();
    void CancelLine();
    // Lights the cell until the line's hero appears on it.
    void AwaitHero();
    // FlyInto() moves the picture of this piece to the line's last cell, `after` seconds from now. Count() runs there
    // when a piece arrives, and raises the number shown.
    void FlyInto(piecesprite* goal, double after);
    void Count();
    void Move(int y);
    void CreadHero();
    void InitHeroTest(const pieceHeroData& hero);
    // Shows that the hero went over to the other side.
    void ChangeSides();
    // Highlights the hero while they act: puts a light under them and enlarges them for a moment.
    void StepForward();
    // Announce() shows a skill's name over the hero, and NameBuff() what a buff does.
    void Announce(int skillId);
    void NameBuff(int id);
    // Returns whether the new hero's hit points are still counting up.
    bool IsCounting() const { return m_CreateHeroHP.isRunning(); }
    void StartBattleEvent(const std::string& hpSource, int lasthp);
    void SetColorPanel(PieceType type);
    bool GetContainsHeroObj() const;
    // Hides the hero's shadow and returns the node of the model. Doesn't destroy the model.
    engine::Node* DestoryHeroibj();
    void pieceHide(float duration, bool del, bool playfx = true, bool rightNow = false);
    // Returns this view to the pool, which stops its routines.
    void OnRemove();

    // Hit points (piece_numbers.cpp). `lasthp` is the number after the change.
    void AddHp(int lasthp, const std::string& hpsource);
    void onDamage(int lasthp, int atkHero, const std::string& hpsource, int skillId);
    void StartDeiToHide();

    // Shows buffs (piece_buffs.cpp).
    void AddBuff(int id);
    void RemoveBuff(int id);
    void AddBuffToPieces(int id);
    void RemovePieceBuff(int id);
    void AddBaseBuff(CampType camp, int id);

    // Shows skills (piece_skills.cpp). Targets are cell indexes, or -1 for the base.
    engine::Routine PlaySkill(int skillId, std::vector<int> targets, engine::Action<> callback);
    void PlayNowSkill(int skillId, std::vector<int> targets, engine::Action<> callback);
    engine::Routine CreateAllFx(int skillId);
    void CreateNewSkillPiece();
    void CreateNewSkillPiece(piecesprite* target, int skillid);
    void CreatePieceHit();

    // Shows attacks (piece_attacks.cpp).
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
    // Stops all counting and shows the final number.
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

    PieceType m_type = PieceType::pieceEmpty;
    PieceSkill m_color = PieceSkill::pieceEmpty;
    bool m_gray = false;
    bool m_gone = false;  // the piece has left the cell, and the view waits for a hero
    int m_counted = 0;    // number of the line's pieces that have arrived
    engine::RoutineHandle m_CreateHeroHP, m_rising;
    std::string m_hpStr, m_DamageHPSource;
    int m_heroHP = 0;  // the latest hit points; the shown number may still be counting up to them
    NodeRef m_LineNormalPart, m_LineSkillPart, m_AwaitsPart, m_words;
    int m_poisonous = 0;                    // hit points that the buff Strong Tonic has added
    std::map<int, NodeRef> m_PieceBuffDic;  // marks of the piece's buffs
};
