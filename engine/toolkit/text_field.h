#pragma once

#include <map>

#include "engine/render/text.h"
#include "engine/toolkit/widget.h"

namespace engine::ui {

// A text. Variables ({name=default}) and markup ([color=#rrggbb]) only work if the layout allows them for this field,
// so that a player's text is shown as it is. The field's size can be read right after a change.
class TextField : public Widget {
  public:
    std::string text() const override { return m_text; }
    void setText(std::string_view text) override;
    // Sets a variable that the text contains. The field shows the new value after the next applyVars() or setText().
    TextField* setVar(std::string_view name, std::string_view value);
    void applyVars();

    Color color() const override { return m_style.color; }
    void setColor(Color color) override;
    float fontSize() const override { return m_style.size; }
    void setFontSize(float size) override;
    void setFont(std::string_view font);
    void setOutline(float width, Color color);
    void setAlign(TextAlign align);
    float textWidth() const;
    float textHeight() const;

    // Shows the text from its beginning, one character after another. `done` runs after the last one.
    void typeOut(double secondsPerCharacter, Action<> done = {});
    bool isTyping() const { return m_typedCount >= 0; }
    // Makes the text's colour pulse.
    void setFlashing(bool flashing) { m_flashing = flashing; }

    void setup(const LayoutElement& element) override;
    ScrollPane* scrollPane() const override { return m_scrollPane; }
    void ensureBounds() override;

  protected:
    void onDestroy() override;
    void drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) override;
    void sizeChanged() override;
    virtual std::vector<TextRun> runs() const;
    void ensureBlock() const;
    std::string textWithVars() const;
    // Must be called after every change of the letters. Also resizes the field if that depends on the text.
    virtual void invalidate();
    // Returns the position of the text's top left corner.
    Vec2 blockPosition() const;

    std::string m_text;
    std::map<std::string, std::string, std::less<>> m_vars, m_shownVars;
    TextStyle m_style;
    TextAlign m_align = TextAlign::Left;
    std::string m_autosize = "shrink";
    float m_valign = 0, m_lineGap = 0;
    bool m_template = false, m_markup = false, m_singleLine = false, m_flashing = false;
    int m_typedCount = -1;  // number of characters that typeOut() has shown so far; -1 if it isn't running
    Ref<Tween> m_typing;
    mutable TextBlock m_block;
    mutable bool m_dirty = true;

  private:
    float wrapWidth() const;
    // Returns the height of the text, but at most m_maxHeight. A longer text can be scrolled.
    float fittingHeight() const;
    ScrollPane* m_scrollPane = nullptr;
    float m_maxHeight = 0;
    void layOutBlock(float fontScale) const;
    bool fits() const;
};

// A text with pictures, colours and links: <img src='...' width='' height=''/>, <font color='#...' size=''>,
// <a href='...'>, <b>, <i>, <u>, <br/>. Other tags are removed. A tap on a link raises onLink with its href, in
// addition to onClick.
class RichTextField : public TextField {
  public:
    DistinctEvent<const std::string&> onLink;
    // Also stores the link in the event, so that listeners of onClick can read it.
    void handleClick(TouchEvent& event) override;

  protected:
    std::vector<TextRun> runs() const override;
    void invalidate() override;
};

// Escapes a player's text, so that it can be inserted into a text with variables or markup.
std::string escapeMarkup(std::string_view playerText);

}  // namespace engine::ui
