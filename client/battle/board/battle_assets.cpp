/*
 * Looks up the battle's heroes, pieces, maps, skills and buffs in the lists of the info objects.
 * The searches are linear and share findFirst(), so the order of a list decides between
 * duplicates, and callers must expect null. Piece pictures are filled in at the first lookup and
 * cached by path.
 */
#include "client/battle/board/battle_assets.h"

#include <algorithm>

#include "client/core/logger.h"
#include "client/resources/resources_manager.h"
#include "client/ui/ui_hepler.h"

// Returns a pointer into the list itself, which is valid only until the list is changed.
template <class List, class Value, class Field>
static auto findFirst(List& list, const Value& value, Field field) {
    const auto found = std::ranges::find(list, value, field);
    return found == list.end() ? nullptr : &*found;
}

const Hero* HerosInfo::getHeroInfoByID(int id) const {
    return findFirst(heroes, id, &Hero::heroID);
}

const Hero* HerosInfo::getHeroInfoByColorType(int type) const {
    return findFirst(heroes, static_cast<GameHeroType>(type), &Hero::gameHeroType);
}

Piece* PiecesInfo::GetPiecInfoByType(int type) {
    return withPicture(findFirst(m_Pieces, static_cast<PieceType>(type), &Piece::type));
}
Piece* PiecesInfo::GetPiecInfoBySkill(int color) {
    return withPicture(findFirst(m_Pieces, static_cast<PieceSkill>(color), &Piece::color));
}
Piece* PiecesInfo::withPicture(Piece* piece) {
    if (piece && !piece->sprite) piece->sprite = GetPiecesIcon(UIHepler::GetSkillIconPath(piece->buffSkillID));
    return piece;
}

PictureRef PiecesInfo::GetSelectPiece(int type) {
    // Type 1 is the first entry. Type 0 wraps round to a huge index and so gives null, like a type
    // past the end.
    const auto index = static_cast<size_t>(type - 1);
    return index < m_SelectPieces.size() ? m_SelectPieces[index] : nullptr;
}

PictureRef PiecesInfo::GetPiecesIcon(const std::string& path) {
    if (path.empty()) return nullptr;
    // Stores whatever the load returns, even null, so each path is loaded only once.
    const auto [known, isNew] = skillSpriteDict.try_emplace(path);
    if (isNew) known->second = ResourcesManager::inst().LoadPicture(path);
    return known->second;
}

const BattleMap* BattleMapsInfo::getHeroInfoByName(const std::string& name) const {
    return findFirst(maps, name, &BattleMap::mapName);
}
// Counts from 0, unlike GetSelectPiece(), which takes a type that starts at 1.
PictureRef BattleMapsInfo::getHeroInfoByColor(int index) const {
    return static_cast<size_t>(index) < hpPanels.size() ? hpPanels[static_cast<size_t>(index)] : nullptr;
}

const Skill* SkillsInfo::getSkillInfoByID(int id) const {
    Logger::info("获取技能特效:" + std::to_string(id));
    return findFirst(skills, id, &Skill::skillID);
}

const Buff* BuffsInfo::getSkillInfoByID(int id) const {
    Logger::info("获取buff特效:" + std::to_string(id));
    return findFirst(buffs, id, &Buff::buffID);
}
