// Shows buffs on heroes, pieces and bases.
#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/hero_base.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/skill_config.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "common/tables/skill_names.h"
#include "engine/scene/node.h"
#include "engine/scene/renderer.h"
#include "engine/scene/templates.h"
#include "engine/scene/world_text.h"

// The buff Strong Tonic adds hit points, and removes them when it ends.

void piecesprite::AddBuff(int id) {
    PATCHABLE(piecesprite::AddBuff, id);
    if (!HeroObj) return;
    HeroObj->AddBuff(id, hitFxPos);
    // Other buffs end here, as they change no hit points in this method.
    const Buffconfig* buff = id == BuffId::strongTonic ? BuffconfigManager::Instance().GetConfig(id) : nullptr;
    if (!buff) return;
    const pieceHeroData* hero = PvpDataProxy::inst().getPieceHeroDataBypos(point_x, point_y);
    // The effect value is a percentage of the current hit points, rounded up: 20 percent of 7
    // gives (140 + 99) / 100 = 2.
    if (hero) Lend((buff->effect_value * hero->hp + 99) / 100);
}

void piecesprite::RemoveBuff(int id) {
    PATCHABLE(piecesprite::RemoveBuff, id);
    if (!HeroObj) return;
    HeroObj->RemoveBuff(id);
    // Takes back everything lent so far. If the tonic was added twice, for 2 and then 3 points,
    // this lends -5 and the sum is 0 again.
    if (id == BuffId::strongTonic) Lend(-m_poisonous);
}

// Changes the hero's hit points and keeps the running sum in m_poisonous, which RemoveBuff relies
// on. A negative value takes points away.
void piecesprite::Lend(int hp) {
    PATCHABLE(piecesprite::Lend, hp);
    pieceHeroData* hero = PvpDataProxy::inst().getPieceHeroDataBypos(point_x, point_y);
    if (!hero) return;
    m_poisonous += hp;
    // The fight data and the number kept by this piece must stay equal, so both are set in one
    // step.
    m_heroHP = hero->hp += hp;
    SettleHp();
}

void piecesprite::AddBuffToPieces(int id) {
    PATCHABLE(piecesprite::AddBuffToPieces, id);
    const Buffconfig* config = BuffconfigManager::Instance().GetConfig(id);
    if (!config) return;
    MusicManager::inst().PlaySound(config->sound_buff);
    // This creates an empty entry if the id is new. It stays empty when the assets are missing,
    // which is why RemovePieceBuff tests the reference as well as the entry.
    NodeRef& mark = m_PieceBuffDic[id];
    if (!mark) {
        const Buff* assets = BuffsInfo::inst().getSkillInfoByID(id);
        if (!assets) return;
        mark = engine::Templates::make(assets->buffPrefab, node());
        mark->setLocalPosition({0, 0, -0.5f});
        engine::setSortingOrder(mark, 0);
    }
    // An existing mark is used again, including one that RemovePieceBuff has hidden.
    effects::replay(mark);
}

void piecesprite::RemovePieceBuff(int id) {
    PATCHABLE(piecesprite::RemovePieceBuff, id);
    const auto mark = m_PieceBuffDic.find(id);
    if (mark != m_PieceBuffDic.end() && mark->second) mark->second->setActive(false);
}

void piecesprite::AddBaseBuff(CampType camp, int id) {
    PATCHABLE(piecesprite::AddBaseBuff, camp, id);
    Logger::info("基地buff");
    const Buffconfig* config = BuffconfigManager::Instance().GetConfig(id);
    if (!config) return;
    MusicManager::inst().PlaySound(config->sound_buff);
    const Buff* assets = BuffsInfo::inst().getSkillInfoByID(id);
    if (!assets) return;
    SkillBase& playback = SkillBase::inst();
    // The effects are kept in SkillBase by camp and buff id, not in this piece. Another piece that
    // adds the same buff to the same base therefore replays the existing effect.
    NodeRef& effect = (camp == CampType::Camp_A ? playback.m_SelfPartDic : playback.m_EnemyPartDic)[id];
    if (effect)
        effects::replay(effect);
    else
        effect = effects::spawn(id, FightRecType::HeroBuff, assets->buffPrefab, node());
    effect->setPosition(playback.GetBasePos(camp));
    // A new effect starts under this piece and is moved to the piece's parent, so that it doesn't
    // hang on the piece. The scale is set afterwards and so is relative to the new parent.
    effect->setParent(node()->parent(), true);
    effect->setLocalScale({0.5f, 0.5f, 0.5f});
    effects::drawOnTop(effect);
}
