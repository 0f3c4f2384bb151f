#pragma once

#include "engine/toolkit/component.h"

namespace engine::ui {

class Controller;

// A component with a text and an icon, which are shown by its children "title" and "icon".
class Label : public Component {
  public:
    std::string title() const { return text(); }
    void setTitle(std::string_view title) { setText(title); }
    std::string text() const override;
    void setText(std::string_view text) override;
    std::string icon() const override;
    void setIcon(std::string_view url) override;
    void setColor(Color color) override;  // colour of the title
    Color color() const override;
    void setFontSize(float size) override;
    float fontSize() const override;
    void setup(const LayoutElement& element) override;
};

// A label that can be pressed. If it has a controller "button", this shows page 1 while the button is pressed or
// selected, otherwise page 0. Check and radio buttons can be selected. A button that is linked to a page of another
// controller selects that page when it is tapped, before its onClick listeners run.
class Button : public Label {
  public:
    enum class Mode { Tap, Check, Radio };

    Button();

    Mode mode = Mode::Tap;
    bool selected() const { return m_selected; }
    void setSelected(bool selected);

    // Name of the sound effect. "none" is silent; an empty name stands for clickSound().
    std::string sound;
    // Plays the sound of all buttons that have none of their own. The game sets it.
    static Action<>& clickSound();

    void setup(const LayoutElement& element) override;
    void controllerChanged(Controller* controller) override;

    // Called by the touch handling.
    void setPressed(bool down);
    void handleTap();

  protected:
    void readOwnAttributes(const LayoutElement& root) override;
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;

  private:
    void updatePage();
    void selectLinkedPage();
    Controller* m_buttonController = nullptr;
    Ref<Controller> m_linkedController;
    int m_linkedPage = 0;
    bool m_selected = false, m_isPressed = false, m_shrinksWhenPressed = true;
    double m_pressedAt = -1, m_releasedAt = -1;
};

}  // namespace engine::ui
