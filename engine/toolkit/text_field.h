#pragma once

#include <map>

#include "engine/render/text.h"
#include "engine/toolkit/widget.h"

namespace engine::ui {

// A text. Template ({name=default}) and markup ([color=#rrggbb]) are switched on in the layout, field by field, so that
// what players wrote is never taken for either. Its size is readable right after a change.
class TextField : public Widget {
  public:
    std::string text() const override { return m_text; }
    void setText(std::string_view text) override;
    // One variable of the template; the others stay. Shows with the next applyVars() or setText().
    TextField* setVar(std::string_view name, std::string_view value);
    void applyVars();

    Color color() const override { return m_style.color; }
    void setColor(Color color) override;
    float fontSize() const { return m_style.size; }
    void setFontSize(float size);
    void setFont(std::string_view font);
    void setOutline(float width, Color color);
    void setAlign(TextAlign align);
    float textWidth() const;
    float textHeight() const;

    // Shows one character after another; starts anew when called again. `done` comes after the last one.
    void typeOut(double secondsPerCharacter, Action<> done = {});
    bool typing() const { return m_typed >= 0; }
    // A look that beats, on and off.
    void setFlashing(bool flashing) { m_flashing = flashing; }

    void setup(const LayoutElement& element) override;
    ScrollPane* scrollPane() const override { return m_scrollPane; }
    void ensureBounds() override;

  protected:
    void onDestroy() override;
    void drawContent(Canvas& canvas, const Affine& toPixels, const Look& look) override;
    void sizeChanged() override;
    virtual std::vector<TextRun> runs() const;
    void ensureBlock() const;
    std::string filled() const;  // the text with its variables
    // After whatever changes the letters; a field that follows its text gets its new size.
    virtual void invalidate();
    // Where the block's top left lies.
    Vec2 blockPlace() const;

    std::string m_text;
    std::map<std::string, std::string, std::less<>> m_vars, m_shownVars;
    TextStyle m_style;
    TextAlign m_align = TextAlign::Left;
    std::string m_valign = "top", m_autosize = "shrink";
    float m_lineGap = 0, m_letterGap = 0;
    bool m_template = false, m_markup = false, m_singleLine = false, m_flashing = false;
    int m_typed = -1;  // characters shown while typing out
    Ref<Tween> m_typing;
    mutable TextBlock m_block;
    mutable bool m_dirty = true;

  private:
    float wrapWidth() const;
    // As high as the text, up to the limit where it begins to scroll.
    float heightOfText() const;
    ScrollPane* m_scrollPane = nullptr;
    float m_mostHeight = 0;
    void setBlock(float fontScale) const;
    bool fits() const;
};

// A text with pictures, colours and links: <img src='...' width='' height=''/>, <font color='#...' size=''>,
// <a href='...'>, <b>, <i>, <u>, <br/>; other tags vanish. A tap on a link reaches onLink with its target; taps on the
// field are clicks as usual.
class RichTextField : public TextField {
  public:
    DistinctEvent<const std::string&> onLink;
    // Gives the event its link, so that click listeners find it there too.
    void clicked(TouchEvent& event) override;

  protected:
    std::vector<TextRun> runs() const override;
    void invalidate() override;
};

// Makes a text safe inside another one's template and markup.
std::string plain(std::string_view playerText);

}  // namespace engine::ui
