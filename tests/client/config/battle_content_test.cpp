// What designers write for the battle: effects, sounds, pictures, and which of them belongs to what. A test ends with
// every name that leads nowhere.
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

class BattleContent : public ClientTest {
  protected:
    // It knows the templates that are built in code.
    BattleContent() { makeBattleScene(); }
    ~BattleContent() override { EXPECT_TRUE(m_faults.empty()) << m_faults; }
    void fault(const std::string& text) { m_faults += "\n  " + text; }

    void needEffect(const std::string& name, const std::string& who) {
        if (!engine::Templates::has(name)) fault(who + ": there is no effect \"" + name + "\"");
    }
    void needSound(const std::string& name, const std::string& who) {
        if (!engine::Files::exists(engine::Files::contentFolder() + "/sounds/" + name + ".wav"))
            fault(who + ": there is no sound \"" + name + "\"");
    }
    void needPicture(const PictureRef& picture, const std::string& who) {
        if (!picture) fault(who + ": has no picture");
    }

  private:
    std::string m_faults;
};

TEST_F(BattleContent, EveryEffectReads) {
    for (const auto& file : std::filesystem::directory_iterator(engine::Files::contentFolder() + "/effects"))
        if (!engine::readEffect(file.path().stem().string())) fault(file.path().string());
    EXPECT_EQ(log, "");
}

TEST_F(BattleContent, HeroesHaveTheirShotsHitsAndSounds) {
    const HerosInfo& info = HerosInfo::inst();
    EXPECT_EQ(info.birthFx.size(), 3u);
    for (const Template& one : info.birthFx) needEffect(one, "birthFx");
    for (const Template* one : {&info.zhimingFx, &info.zhiming2Fx, &info.miaoshaFx, &info.lineFx, &info.selectSkillFx,
                                &info.skillPieceCreate, &info.heroSkillFx, &info.liuguangFx})
        needEffect(*one, "HerosInfo");
    for (const Heroconfig* row : HeroconfigManager::Instance().GetAllConfig()) {
        const Hero* hero = info.getHeroInfoByID(row->ID);
        if (!hero) {
            fault(row->name + " is missing in HerosInfo");
            continue;
        }
        if (static_cast<int>(hero->gameHeroType) != static_cast<int>(row->colour))
            fault(row->name + " has another colour in HerosInfo");
        if (!engine::Templates::has(hero->heroPrefab)) fault(row->name + ": there is no figure " + hero->heroPrefab);
        needEffect(hero->BulletPrefab, row->name);
        needEffect(hero->AtkhitPrefab, row->name);
        for (const std::string* sound : {&row->sound_atk, &row->sound_hit, &row->sound_death, &row->sound_stand})
            needSound(*sound, row->name);
    }
    EXPECT_EQ(log, "");
}

TEST_F(BattleContent, SkillsHaveTheirPieceEffectsAndSounds) {
    for (const SkillConfig* row : SkillInfoConfigManager::Instance().GetAllConfig()) {
        const Skill* skill = SkillsInfo::inst().getSkillInfoByID(row->ID);
        const Piece* piece = PiecesInfo::inst().GetPiecInfoBySkill(row->ID);
        if (!skill || !piece) {
            fault(row->name + " is missing in SkillsInfo or PiecesInfo");
            continue;
        }
        needEffect(skill->SkillPrefab, row->name);
        needEffect(skill->SkillPrefab2, row->name);
        if (skill->isHit == SkillHitFx::SkillHit || !skill->SkillHitPrefab.empty())
            needEffect(skill->SkillHitPrefab, row->name);
        needPicture(piece->sprite, row->name);
        if (static_cast<int>(piece->type) != row->colour) fault(row->name + " has another colour in PiecesInfo");
        needSound(row->sound_skill_cast, row->name);
        needSound(row->sound_skill_hit, row->name);
    }
    EXPECT_EQ(log, "");
}

// These change the board when what flies arrives.
TEST_F(BattleContent, SkillsThatWorkOnArrivalFly) {
    for (const int id : {30013, 30022, 30040})
        EXPECT_EQ(SkillsInfo::inst().getSkillInfoByID(id)->playtype, SkillPlayType::playFly) << id;
}

TEST_F(BattleContent, BuffsHaveTheirLookAndSound) {
    for (const Buffconfig* row : BuffconfigManager::Instance().GetAllConfig()) {
        const Buff* buff = BuffsInfo::inst().getSkillInfoByID(row->ID);
        needEffect(buff ? buff->buffPrefab : "", row->name);
        needPicture(engine::Pictures::find("board", row->icon), row->name);
        needSound(row->sound_buff, row->name);
    }
    EXPECT_EQ(log, "");
}

TEST_F(BattleContent, PiecesAndBoardsHaveTheirPictures) {
    PiecesInfo& pieces = PiecesInfo::inst();
    needEffect(pieces.piecesPerfab, "piecesPerfab");
    needEffect(pieces.hidePiece, "hidePiece");
    needEffect(pieces.skillhidePiece, "skillhidePiece");
    for (int type = 0; type <= 4; ++type) {
        const Piece* piece = pieces.GetPiecInfoByType(type);
        ASSERT_TRUE(piece);
        EXPECT_FALSE(isSkill(piece->color)) << "the first piece of type " << type << " must be its plain one";
        needPicture(piece->sprite, "a piece");
        if (type > 0) needPicture(pieces.GetSelectPiece(type), "a lit piece");
        if (type > 0) needPicture(BattleMapsInfo::inst().getHeroInfoByColor(type - 1), "a plate");
    }
    EXPECT_EQ(BattleMapsInfo::inst().mouses.size(), 3u);
    for (const Rankconfig* rank : RankconfigManager::Instance().GetAllConfig())
        if (!BattleMapsInfo::inst().getHeroInfoByName(rank->battlemap))
            fault(rank->name + ": there is no map " + rank->battlemap);
    EXPECT_EQ(log, "");
}

// Pieces are picked up to 25 times in a line.
TEST_F(BattleContent, EveryPickHasItsTone) {
    for (int i = 1; i <= 25; ++i) needSound((i < 10 ? "pick_0" : "pick_") + std::to_string(i), "a line");
}

}  // namespace
