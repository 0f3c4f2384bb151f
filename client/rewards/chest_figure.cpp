/*
 * Draws a chest in two ways: as a still picture in a loader, or as a figure in the scene that can
 * play clips. Both ways end in showChestKind(), which picks the page from the chest's table row.
 * Shake() needs a loader that Show() has filled, and does nothing while that has no component.
 */
#include "client/rewards/chest_figure.h"

#include "client/config/item_config.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/loader.h"
#include "ui_packages/Box/UI_chest.h"

using Box::UI_chest;

// Chests without a picture of their own look golden.
static void showChestKind(ui::Component* chest, int chestId) {
    const chestConfig* row = ChestconfigManager::Instance().GetConfig(chestId);
    ui::Controller* kind = chest ? chest->controller("kind") : nullptr;
    if (kind) kind->setSelectedPage(row && kind->hasPage(row->resource) ? row->resource : "Chest_Golden");
}

void ChestFigure::Show(ui::Loader* place, int chestId) {
    if (place->url() != UI_chest::URL) place->setUrl(UI_chest::URL);
    showChestKind(place->component(), chestId);
}

void ChestFigure::Shake(ui::Loader* place) {
    if (place->component()) place->component()->transition("shake")->play();
}

engine::Animator* ChestFigure::Place(ui::Graph* holder, int chestId) {
    engine::Node* node = engine::Node::create(std::to_string(chestId));
    auto* figure = node->addBehaviour<engine::Figure>(UI_chest::PACKAGE, "chest");
    auto* animator = node->addBehaviour<engine::Animator>();
    showChestKind(figure->body(), chestId);
    holder->setSceneObject(node);
    // 100 units of a figure are 1 unit of the scene. The graph's object is measured in units of the window.
    const float scale = figure->body() ? 100 * holder->width() / figure->body()->width() : 100;
    // Half the width centres the node, and the negative height moves it down to the graph's lower
    // edge.
    node->setLocalPosition({holder->width() / 2, -holder->height(), 0});
    // For a graph 200 wide and a body 400 wide, the scale is 100 * 200 / 400 = 50.
    node->setLocalScale({scale, scale, 1});
    return animator;
}
