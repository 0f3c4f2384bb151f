#pragma once

#include "engine/toolkit/component.h"

namespace engine::ui {

class Controller;
class TextField;

// A component with a title and an icon: they go to the children of these names.
class Label : public Component {
  public:
    std::string title() const { return text(); }
    void setTitle(std::string_view title) { setText(title); }
    std::string text() const override;
    void setText(std::string_view text) override;
    std::string icon() const override;
    void setIcon(std::string_view url) override;
    void setColor(Color color) override;  // of the title
    Color color() const override;
    void setTitleSize(float fontSize);
    // The title's text field; also when the title is a label itself. Null without one.
    TextField* titleField() const;
    void setup(const LayoutElement& element) override;
};

// A label that is pressed. Its controller "button", if it has one, follows the finger: page 0 up, 1 down. Check and
// radio buttons are selected or not; a linked one selects a page of its parent's controller, before its own click
// handlers run.
class Button : public Label {
  public:
    enum class Mode { Tap, Check, Radio };

    Button();

    Mode mode = Mode::Tap;
    bool selected() const { return m_selected; }
    void setSelected(bool selected);
    DistinctEvent<> onSelected;  // by the player

    void link(Controller* controller, int page);
    // Effect name; "none" is silent, empty the global click.
    std::string sound;
    // What every button without a sound of its own plays; set by the game.
    static Action<>& clickSound();

    void setup(const LayoutElement& element) override;
    void controllerChanged(Controller* controller) override;

    // What the touch handling calls.
    void pressed(bool down);
    void tapped();

  protected:
    void constructed(const LayoutElement& root) override;
    void drawContent(Canvas& canvas, const Affine& toPixels, const Look& look) override;

  private:
    void showState();
    void selectLinked();
    Controller* m_state = nullptr;
    Ref<Controller> m_linked;
    int m_linkedPage = 0;
    bool m_selected = false, m_down = false;
    std::string m_press = "shrink";
    double m_pressedAt = -1, m_releasedAt = -1;
};

}  // namespace engine::ui
