#pragma once

#include <algorithm>
#include <string>

#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/hook.h"

// Arguments of the debug command "complete". 1, 2 and 3 stand for all heroes of this quality.
constexpr int allAvatars = 0, everySecondHero = 4;

// The debug command "complete 2" raises all heroes of quality 2 to the highest level. "complete 0" gives the player all
// avatars and frames.
inline void completeCollection(server::Context& context, const std::string& name, int which, bool& isHandled) {
    if (name != "complete") return;
    isHandled = true;
    const bool areHeroes = which != allAvatars;
    server::ItemBook& book = context.editBook<server::ItemBook>();
    for (const auto& [id, cells] : context.tables.find(areHeroes ? "hero_mobile" : "headportrait_mobile")->rows) {
        const int quality = context.tables.number("hero_mobile", id, "quality");
        if (which == everySecondHero ? id % 2 != 0 : areHeroes && quality != which) continue;
        if (!book.find(id)) book.items.push_back({id, 1});
        if (!areHeroes) continue;
        int& level = book.find(id)->level;
        for (level = std::max(level, 1); server::canLevelUp(context, context.player->id, id);) ++level;
    }
    server::pushInventory(context);
}
inline const server::DebugCommand completeCollectionHook{&completeCollection};
