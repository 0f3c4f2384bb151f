/*
 * Builds a dialog from plain toolkit widgets: a dark layer over the whole root, a panel, two texts
 * and one button for each choice. show() returns at once. The dialog stays until a button is
 * tapped, which closes it and then runs the action of that choice.
 */
#include "engine/sdk/test_dialog.h"

#include "engine/toolkit/ui.h"

namespace engine {

static ui::TextField* addText(ui::Component* parent, const std::string& text, float size, Color color,
                              const Rect& area) {
    auto* field = new ui::TextField;
    field->setPosition(area.x, area.y);
    field->setSize(area.width, area.height);
    field->setFontSize(size);
    field->setColor(color);
    field->setAlign(TextAlign::Center);
    // Lets a tap on a label reach the button under it.
    field->setTouchable(false);
    field->setText(text);
    parent->addChild(field);
    return field;
}

void TestDialog::show(const std::string& text, std::vector<Choice> choices) {
    ui::Root& root = ui::Root::inst();
    auto* dialog = new ui::Component;
    dialog->setSize(root.width(), root.height());
    dialog->setSortingOrder(1 << 30);

    auto* background = new ui::Graph;
    background->setSize(root.width(), root.height());
    background->drawRect(Color::rgb(0x000000, 0.6f));
    dialog->addChild(background);

    // Each button takes 130 units: 104 for itself and 26 for the gap. Two choices give a height of
    // 560. The second button then ends at 270 + 130 + 104 = 504, which leaves 56 below it.
    const float height = 300 + 130 * static_cast<float>(choices.size());
    const Rect box{(root.width() - 860) / 2, (root.height() - height) / 2, 860, height};
    auto* panel = new ui::Graph;
    panel->setPosition(box.x, box.y);
    panel->setSize(box.width, box.height);
    panel->drawRect(Color::rgb(0xffffff), 24, 8, Color::rgb(0xe0a000));
    dialog->addChild(panel);
    addText(dialog, "TEST - nothing here is real", 34, Color::rgb(0xb07000), {box.x, box.y + 30, box.width, 50});
    addText(dialog, text, 38, Color::rgb(0x303030), {box.x + 40, box.y + 100, box.width - 80, 150});

    float y = box.y + 270;
    for (const Choice& choice : choices) {
        auto* button = new ui::Graph;
        button->setPosition(box.x + 130, y);
        button->setSize(600, 104);
        button->drawRect(Color::rgb(0xe8e8e8), 16, 3, Color::rgb(0x909090));
        // Closes the dialog before the action runs, so the action can show the next dialog. An
        // empty action only closes it.
        button->onClick.set([dialog = Ref<ui::Component>(dialog), action = choice.action] {
            if (!dialog) return;
            dialog->removeFromParent();
            dialog->dispose();
            if (action) action();
        });
        dialog->addChild(button);
        addText(dialog, choice.label, 38, Color::rgb(0x202020), {box.x + 130, y + 28, 600, 50});
        y += 130;
    }
    root.addChild(dialog);
}

}  // namespace engine
