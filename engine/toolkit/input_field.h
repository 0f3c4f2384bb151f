#pragma once

#include "engine/device/device.h"
#include "engine/toolkit/text_field.h"

namespace engine::ui {

// A field that the player writes in. onChanged comes from the player's edits only, so a handler may set the text.
// Lengths count UTF-16 units, as servers and other players' clients do.
class InputField : public TextField {
  public:
    DistinctEvent<> onChanged;
    DistinctEvent<> onFocusLost;

    void setText(std::string_view text) override;
    void setPrompt(std::string_view prompt);
    int maxLength = 0;  // 0: no limit
    bool password = false;
    bool readOnly = false;

    bool focused() const;
    void focus();
    void unfocus();
    static InputField* focusedField();

    void setup(const LayoutElement& element) override;
    void clicked(TouchEvent& event) override;
    void screenChanged(bool onScreen) override;

  protected:
    void drawContent(Canvas& canvas, const Affine& toPixels, const Look& look) override;
    void onDestroy() override;
    void shownChanged() override;
    std::vector<TextRun> runs() const override;

  private:
    void typed(const TextEvent& event);
    void pressed(const KeyEvent& event);
    void insert(std::string_view text);
    void edited();
    void endTyping();
    // Where the text lies: what is longer than the field moves along with the caret.
    Vec2 textPlace() const;
    Vec2 caretPlace() const;
    std::string m_prompt, m_restrict, m_composing;
    int m_caret = 0;  // byte
};

}  // namespace engine::ui
