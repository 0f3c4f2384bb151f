/*
 * Finds a talent's picture by the icon name in its table row, and returns null if there is no such
 * row or it names no icon.
 */
#include "client/heroes/talent_sprite_info.h"

#include "client/config/skill_config.h"
#include "engine/render/picture.h"

std::shared_ptr<const engine::Picture> TalentSpriteInfo::getSpriteById(int id) {
    const TalentConfig* talent = TalentConfigManager::Instance().GetConfig(id);
    return talent && !talent->icon.empty() ? engine::Pictures::find("Talent", talent->icon) : nullptr;
}
