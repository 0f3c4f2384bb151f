#pragma once

#include <memory>

namespace engine {
struct Picture;
}

// Pictures of talents, which the battle board shows beside a hero's hit points.
struct TalentSpriteInfo {
    static std::shared_ptr<const engine::Picture> getSpriteById(int id);
};
