#include "client/battle/board/battle_assets.h"

#include <algorithm>

#include "client/core/logger.h"
#include "client/resources/resources_manager.h"
#include "client/ui/ui_hepler.h"

// The first whose field has the value, or null.
template <class List, class Value, class Field>
static auto first(List& list, const Value& value, Field field) {
    const auto found = std::ranges::find(list, value, field);
    return found == list.end() ? nullptr : &*found;
}

const Hero* HerosInfo::getHeroInfoByID(int id) const {
    return first(heroes, id, &Hero::heroID);
}

const Hero* HerosInfo::getHeroInfoByColorType(int type) const {
    return first(heroes, static_cast<GameHeroType>(type), &Hero::gameHeroType);
}

Piece* PiecesInfo::GetPiecInfoByType(int type) {
    return withPicture(first(m_Pieces, static_cast<PieceType>(type), &Piece::type));
}
Piece* PiecesInfo::GetPiecInfoBySkill(int color) {
    return withPicture(first(m_Pieces, static_cast<PieceSkill>(color), &Piece::color));
}
Piece* PiecesInfo::withPicture(Piece* piece) {
    if (piece && !piece->sprite) piece->sprite = GetPiecesIcon(UIHepler::GetSkillIconPath(piece->buffSkillID));
    return piece;
}

PictureRef PiecesInfo::GetSelectPiece(int type) {
    const auto index = static_cast<size_t>(type - 1);
    return index < m_SelectPieces.size() ? m_SelectPieces[index] : nullptr;
}

PictureRef PiecesInfo::GetPiecesIcon(const std::string& path) {
    if (path.empty()) return nullptr;
    const auto [known, isNew] = skillSpriteDict.try_emplace(path);
    if (isNew) known->second = ResourcesManager::inst().LoadPicture(path);
    return known->second;
}

const BattleMap* BattleMapsInfo::getHeroInfoByName(const std::string& name) const {
    return first(maps, name, &BattleMap::mapName);
}
PictureRef BattleMapsInfo::getHeroInfoByColor(int index) const {
    return static_cast<size_t>(index) < hpPanels.size() ? hpPanels[static_cast<size_t>(index)] : nullptr;
}

const Skill* SkillsInfo::getSkillInfoByID(int id) const {
    Logger::info("获取技能特效:" + std::to_string(id));
    return first(skills, id, &Skill::skillID);
}

const Buff* BuffsInfo::getSkillInfoByID(int id) const {
    Logger::info("获取buff特效:" + std::to_string(id));
    return first(buffs, id, &Buff::buffID);
}
