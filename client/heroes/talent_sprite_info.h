#pragma once

#include <memory>

namespace engine {
struct Picture;
}

// Talents as the board shows them, beside a hero's hit points.
struct TalentSpriteInfo {
    static std::shared_ptr<const engine::Picture> getSpriteById(int id);
};
