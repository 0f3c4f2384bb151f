#pragma once

#include "engine/device/device.h"
#include "engine/toolkit/text_field.h"

namespace engine::ui {

// A text field in which the player can write. Only the player's edits raise onChanged, so its listeners may call
// setText(). Lengths are in UTF-16 units, as servers and other clients count them.
class InputField : public TextField {
  public:
    DistinctEvent<> onChanged;
    DistinctEvent<> onFocusLost;

    void setText(std::string_view text) override;
    void setPrompt(std::string_view prompt);
    int maxLength = 0;  // 0 for no limit
    bool password = false;
    bool readOnly = false;

    bool focused() const;
    void focus();
    void unfocus();
    static InputField* focusedField();

    void setup(const LayoutElement& element) override;
    void handleClick(TouchEvent& event) override;
    void onScreenChanged(bool onScreen) override;

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;
    void onDestroy() override;
    void shownChanged() override;
    std::vector<TextRun> runs() const override;

  private:
    void handleText(const TextEvent& event);
    void handleKey(const KeyEvent& event);
    void insert(std::string_view text);
    void textEdited();
    void endTyping();
    // Returns the position of the text. A text that is wider than the field is shifted to show the caret.
    Vec2 textPosition() const;
    Vec2 caretPosition() const;
    std::string m_prompt, m_allowedCharacters, m_composing;
    int m_caret = 0;  // offset in bytes
};

}  // namespace engine::ui
