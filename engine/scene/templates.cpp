/*
 * Turns a name into a node by asking three sources in a fixed order: registered builders,
 * components of UI packages and effect files. has() asks the same sources as make(), so a name it
 * accepts doesn't end in the warning and the empty node.
 */
#include "engine/scene/templates.h"

#include <map>

#include "engine/base/log.h"
#include "engine/scene/effect_file.h"
#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "engine/scene/sprite.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/package.h"

namespace engine {

// Created on first use, so add() also works during the initialisation of static objects.
// std::less<> lets find() take a string_view directly.
static std::map<std::string, Templates::Builder, std::less<>>& builders() {
    static std::map<std::string, Templates::Builder, std::less<>> all;
    return all;
}

// Splits at the last slash: "heroes/20001" asks package "heroes" for component "20001".
static bool isFigure(std::string_view name) {
    const size_t slash = name.rfind('/');
    if (slash == std::string_view::npos) return false;
    const ui::Package* package = ui::Package::add(name.substr(0, slash));
    return package && package->component(name.substr(slash + 1));
}

// The name must have passed isFigure(), because the slash isn't checked again.
static Node* makeFigure(std::string_view name, Node* parent) {
    const size_t slash = name.rfind('/');
    const std::string package(name.substr(0, slash)), component(name.substr(slash + 1));
    Node* made = Node::create(component, parent);
    made->addBehaviour<Figure>(package, component);
    made->addBehaviour<Animator>();
    Node* shadow = Node::create("shadow", made);
    shadow->setLocalScale({3.5f, 6.2f, 1});
    auto* shade = shadow->addBehaviour<Sprite>(effectShape("disc"), -1);
    // With the node's scale, the disc measures 3.5 * 0.5 = 1.75 by 6.2 * 0.12 = 0.744 in the
    // figure's units.
    shade->size = {0.5f, 0.12f};
    shade->tint = Color::rgb(0x1c3a12, 0.25f);
    return made;
}

void Templates::add(std::string name, Builder builder) {
    builders().insert_or_assign(std::move(name), std::move(builder));
}

bool Templates::has(std::string_view name) {
    return builders().contains(name) || isFigure(name) || Effects::has(name);
}

Node* Templates::make(std::string_view name, Node* parent) {
    if (const auto found = builders().find(name); found != builders().end()) return found->second(parent);
    if (isFigure(name)) return makeFigure(name, parent);
    if (Effects::has(name)) return Effects::create(name, parent);
    Log::warningOnce("There is no template " + std::string(name));
    return Node::create(std::string(name), parent);
}

}  // namespace engine
