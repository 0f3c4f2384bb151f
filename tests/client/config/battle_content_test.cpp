// Checks the battle's effects, sounds and pictures, and the tables that refer to them. Each test lists all its faults
// at the end.
#include <filesystem>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/battle_scene.h"
#include "client/config/hero_config.h"
#include "client/config/rank_config.h"
#include "client/config/skill_config.h"
#include "engine/render/picture.h"
#include "engine/scene/effect_file.h"
#include "engine/scene/particles.h"
#include "engine/scene/templates.h"
#include "tests/client/client_test.h"

namespace {

// Collects faults as text instead of stopping at the first, so one run shows a designer all that a
// test has found. The require methods take the name of the asset and its user, which is the row or
// field that the message blames.
class BattleContent : public ClientTest {
  protected:
    // Registers the templates that are built in code.
    BattleContent() { makeBattleScene(); }
    // Checked in the destructor, so that the list also appears when an ASSERT has ended the test
    // early.
    ~BattleContent() override { EXPECT_TRUE(m_faults.empty()) << m_faults; }
    void addFault(const std::string& text) { m_faults += "\n  " + text; }

    void requireEffect(const std::string& name, const std::string& user) {
        if (!engine::Templates::has(name)) addFault(user + ": there is no effect \"" + name + "\"");
    }
    void requireSound(const std::string& name, const std::string& user) {
        if (!engine::Files::exists(engine::Files::contentFolder() + "/sounds/" + name + ".wav"))
            addFault(user + ": there is no sound \"" + name + "\"");
    }
    void requirePicture(const PictureRef& picture, const std::string& user) {
        if (!picture) addFault(user + ": has no picture");
    }

  private:
    std::string m_faults;
};

TEST_F(BattleContent, EveryEffectFileCanBeRead) {
    // The stem is the file name without folder and extension, which is how readEffect() takes its
    // name.
    for (const auto& file : std::filesystem::directory_iterator(engine::Files::contentFolder() + "/effects"))
        if (!engine::readEffect(file.path().stem().string())) addFault(file.path().string());
    // ClientTest gathers all logged lines in `log`. A file that was read, but with a complaint,
    // fails here.
    EXPECT_EQ(log, "");
}

TEST_F(BattleContent, HeroesHaveEffectsAndSounds) {
    const HerosInfo& info = HerosInfo::inst();
    EXPECT_EQ(info.birthFx.size(), 3u);
    for (const Template& one : info.birthFx) requireEffect(one, "birthFx");
    // Pointers, so that the templates aren't copied into the list.
    for (const Template* one : {&info.zhimingFx, &info.zhiming2Fx, &info.miaoshaFx, &info.lineFx, &info.selectSkillFx,
                                &info.skillPieceCreate, &info.heroSkillFx, &info.liuguangFx})
        requireEffect(*one, "HerosInfo");
    for (const Heroconfig* row : HeroconfigManager::Instance().GetAllConfig()) {
        const Hero* hero = info.getHeroInfoByID(row->ID);
        if (!hero) {
            addFault(row->name + " is missing in HerosInfo");
            // The checks below read from `hero`, so a row without one is reported once and
            // skipped.
            continue;
        }
        // The two colours are different enum types, so they are compared as numbers.
        if (static_cast<int>(hero->gameHeroType) != static_cast<int>(row->colour))
            addFault(row->name + " has another colour in HerosInfo");
        if (!engine::Templates::has(hero->heroPrefab)) addFault(row->name + ": there is no figure " + hero->heroPrefab);
        requireEffect(hero->BulletPrefab, row->name);
        requireEffect(hero->AtkhitPrefab, row->name);
        // The sounds are named by the table's row, whereas figure and effects come from HerosInfo.
        // Both sources must fit the same hero.
        for (const std::string* sound : {&row->sound_atk, &row->sound_hit, &row->sound_death, &row->sound_stand})
            requireSound(*sound, row->name);
    }
    EXPECT_EQ(log, "");
}

TEST_F(BattleContent, SkillsHavePiecesEffectsAndSounds) {
    for (const SkillConfig* row : SkillInfoConfigManager::Instance().GetAllConfig()) {
        const Skill* skill = SkillsInfo::inst().getSkillInfoByID(row->ID);
        const Piece* piece = PiecesInfo::inst().GetPiecInfoBySkill(row->ID);
        // Both are needed below: the skill for its effects, the piece for its picture and colour.
        if (!skill || !piece) {
            addFault(row->name + " is missing in SkillsInfo or PiecesInfo");
            continue;
        }
        requireEffect(skill->SkillPrefab, row->name);
        requireEffect(skill->SkillPrefab2, row->name);
        // A skill of the kind SkillHit must have a hit effect. Any other may go without, but if it
        // names one, that must exist.
        if (skill->isHit == SkillHitFx::SkillHit || !skill->SkillHitPrefab.empty())
            requireEffect(skill->SkillHitPrefab, row->name);
        requirePicture(piece->sprite, row->name);
        if (static_cast<int>(piece->type) != row->colour) addFault(row->name + " has another colour in PiecesInfo");
        requireSound(row->sound_skill_cast, row->name);
        requireSound(row->sound_skill_hit, row->name);
    }
    EXPECT_EQ(log, "");
}

// These skills change the board when their projectile arrives.
TEST_F(BattleContent, SkillsThatActOnArrivalHaveAProjectile) {
    // The number is printed on failure, as the three checks share one line.
    for (const int id : {30013, 30022, 30040})
        EXPECT_EQ(SkillsInfo::inst().getSkillInfoByID(id)->playtype, SkillPlayType::playFly) << id;
}

TEST_F(BattleContent, BuffsHaveEffectsIconsAndSounds) {
    for (const Buffconfig* row : BuffconfigManager::Instance().GetAllConfig()) {
        const Buff* buff = BuffsInfo::inst().getSkillInfoByID(row->ID);
        // A row without a Buff is passed on with an empty name, so that its icon and sound are
        // still checked.
        requireEffect(buff ? buff->buffPrefab : "", row->name);
        requirePicture(engine::Pictures::find("board", row->icon), row->name);
        requireSound(row->sound_buff, row->name);
    }
    EXPECT_EQ(log, "");
}

TEST_F(BattleContent, PiecesAndBoardsHavePictures) {
    PiecesInfo& pieces = PiecesInfo::inst();
    requireEffect(pieces.piecesPerfab, "piecesPerfab");
    requireEffect(pieces.hidePiece, "hidePiece");
    requireEffect(pieces.skillhidePiece, "skillhidePiece");
    // Type 0 has neither a lit picture nor a plate. Plates are counted from 0, so types 1 to 4 ask
    // for colours 0 to 3.
    for (int type = 0; type <= 4; ++type) {
        const Piece* piece = pieces.GetPiecInfoByType(type);
        // Ends the test, because the next lines read from the piece. Faults found until then are
        // still listed.
        ASSERT_TRUE(piece);
        // Skill pieces share their type with the plain piece of that colour, so a search by type
        // must come upon the plain one first.
        EXPECT_FALSE(isSkill(piece->color)) << "the first piece of type " << type << " must be its plain one";
        requirePicture(piece->sprite, "a piece");
        if (type > 0) requirePicture(pieces.GetSelectPiece(type), "a lit piece");
        if (type > 0) requirePicture(BattleMapsInfo::inst().getHeroInfoByColor(type - 1), "a plate");
    }
    EXPECT_EQ(BattleMapsInfo::inst().mouses.size(), 3u);
    // Each rank names the map it is fought on, and several ranks may name the same one.
    for (const Rankconfig* rank : RankconfigManager::Instance().GetAllConfig())
        if (!BattleMapsInfo::inst().getHeroInfoByName(rank->battlemap))
            addFault(rank->name + ": there is no map " + rank->battlemap);
    EXPECT_EQ(log, "");
}

// A line can have up to 25 pieces. Each further piece has a sound of its own.
TEST_F(BattleContent, EveryPieceOfALineHasASound) {
    // Names have two digits: 1 gives pick_01, 10 gives pick_10.
    for (int i = 1; i <= 25; ++i) requireSound((i < 10 ? "pick_0" : "pick_") + std::to_string(i), "a line");
}

}  // namespace
