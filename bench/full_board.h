/*
 * Builds a full battle scene and moves it frame by frame, with the numbers of animated heroes and
 * flying shots chosen by the caller. The constructor hangs everything below one battle node:
 * camera, ground, and a board whose cells hold pieces or heroes. It also gathers pointers to the
 * cells, animators and shots, which advance() uses to trigger attacks and move shots. Nothing is
 * random, so equal arguments and equal numbers of advance() calls give the same scene.
 */
#pragma once

#include <string>
#include <vector>

#include "engine/base/clock.h"
#include "engine/device/device.h"
#include "engine/render/picture.h"
#include "engine/scene/camera.h"
#include "engine/scene/node.h"
#include "engine/scene/particles.h"
#include "engine/scene/sprite.h"
#include "engine/scene/templates.h"
#include "engine/scene/world_text.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/package.h"

// The scene of a battle: 50 cells with pieces or animated heroes, and shots that fly between them.
class FullBoard {
  public:
    // `heroes` is meant to be from 0 to 50, the number of cells.
    explicit FullBoard(int heroes, int effects) {
        using namespace engine;
        battle = Node::create("Battle");
        Node::create("GameCamera", battle)->addBehaviour<Camera>();
        Node* gameplay = Node::create("Gameplay", battle);
        gameplay->setLocalPosition({0, 0, 24});
        addSprite(gameplay, {0, 0, 0}, "board_meadow", "mid", -20);
        addSprite(gameplay, {0, 17, 0}, "board_meadow", "top", -20);
        addSprite(gameplay, {0, -17, 0}, "board_meadow", "bottom", -20);
        Node* board = Node::create("Board", gameplay);
        board->setLocalPosition({-5.2f, -10.6f, 1.08f});

        // Stays empty if the package can't be added, and then all cells get plain pieces.
        std::vector<std::string> names;
        if (const ui::Package* package = ui::Package::add("heroes"))
            for (const auto& item : package->components()) names.push_back("heroes/" + item->name);
        static const char* const pieces[] = {"ClasicGreenChip", "ClasicRedChip", "ClasicBlueChip", "ClasicYealowChip"};
        static const char* const plates[] = {"plate_green", "plate_red", "plate_blue", "plate_yellow"};
        for (int i = 0; i < 50; ++i) {
            // Mixes the colours in a fixed pattern: cell 7 has x 2 and y 1, so (4 + 3 + 2) % 4 =
            // 1, the red piece.
            const int x = i % 5, y = i / 5, color = (x * 2 + y * 3 + x * y) % 4;
            Node* cell = Node::create("cell", board);
            // The upper five rows are moved up by 0.5, which leaves a gap between the two halves.
            cell->setLocalPosition(
                {2.6f * static_cast<float>(x), 2.3f * static_cast<float>(y) + (y < 5 ? 0 : 0.5f), 0});
            cells.push_back(cell);
            // Spreads the heroes evenly: a cell gets one where i * heroes / 50 steps up. With 20
            // heroes, cell 2 goes from 40 / 50 = 0 to 60 / 50 = 1 and gets the first, and cell 4
            // the second.
            if (i * heroes / 50 == (i + 1) * heroes / 50 || names.empty()) {
                addSprite(cell, {}, "SkillPieces", pieces[color], 0)->setLocalScale({1.4f, 1.4f, 1});
                continue;
            }
            // The number of heroes so far picks the template, starting again when the names run
            // out.
            Node* hero = Templates::make(names[animators.size() % names.size()], cell);
            hero->setLocalPosition({0, -0.7f, 0});
            if (y >= 5) hero->setLocalEuler({0, 180, 0});
            // advance() uses these pointers directly, so each hero template needs an Animator.
            animators.push_back(hero->getBehaviour<Animator>());
            Node* plate = addSprite(cell, {0.7f, -0.85f, 0}, "board", plates[color], 10);
            Node* number = Node::create("hp", plate);
            number->addBehaviour<WorldText>(44.f, 11)->setText(std::to_string(i * 7 + 3));
        }
        static const char* const shots[] = {"shot_wave", "shot_arrow", "shot_rocket", "shot_ice", "shot_kite"};
        // Shots start in cells 0 to 24 and end in cells 25 to 49. Shot 4 flies from 28 % 25 = 3 to
        // 25 + 12 = 37.
        for (int i = 0; i < effects; ++i)
            flights.push_back({Templates::make(shots[i % 5], board), i * 7 % 25, 25 + i * 3 % 25});
    }
    ~FullBoard() {
        // After this, the pointers in the vectors are no longer valid.
        battle->destroy();
        engine::Object::freeDestroyed();
    }

    // Advances by a frame: heroes attack one after another, and shots start again when they arrive.
    void advance() {
        ++m_frame;
        // Each animator is triggered once in 60 frames, 7 frames before its predecessor: number 0
        // at frame 60, number 1 at frame 53. Those divisible by 3 are hit, the others attack.
        for (size_t i = 0; i < animators.size(); ++i)
            if ((m_frame + 7 * i) % 60 == 0) animators[i]->setTrigger(i % 3 ? "IsAtk" : "IsHit");
        for (size_t i = 0; i < flights.size(); ++i) {
            const Flight& one = flights[i];
            const engine::Vec3 from = cells[static_cast<size_t>(one.from)]->position() + engine::Vec3{0, 0.5f, -1},
                               to = cells[static_cast<size_t>(one.to)]->position() + engine::Vec3{0, 0, -1};
            // A flight takes 40 frames, and each shot is 4 frames ahead of the one before.
            const size_t frame = (m_frame + 4 * i) % 40;
            // Switching the node off and on restarts its effect. Frame 1 does so for all shots, as
            // most begin in the middle of their flight.
            if (frame == 0 || m_frame == 1) {
                one.shot->setActive(false);
                one.shot->setActive(true);
            }
            // At frame 20 the shot is halfway. The direction is set afterwards because it depends
            // on the new position.
            one.shot->setPosition(from + (to - from) * (static_cast<float>(frame) / 40));
            one.shot->lookAt(to);
        }
    }

    // `from` and `to` are indices into `cells`.
    struct Flight {
        engine::Node* shot;
        int from, to;
    };
    engine::Node* battle;
    std::vector<engine::Node*> cells;
    std::vector<engine::Animator*> animators;
    std::vector<Flight> flights;

  private:
    static engine::Node* addSprite(engine::Node* parent, engine::Vec3 at, const char* package, const char* name,
                                   int order) {
        engine::Node* made = engine::Node::create(name, parent);
        made->setLocalPosition(at);
        made->addBehaviour<engine::Sprite>(engine::Pictures::find(package, name), order);
        return made;
    }
    size_t m_frame = 0;
};
