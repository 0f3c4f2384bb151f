/*
 * Turns a widget's text into styled runs, lays them out in a block and draws it. textWithVars()
 * inserts the variables, MarkupReader splits the result into runs, and layOutBlock() hides what
 * typeOut() hasn't reached, scales the runs and fills m_block. Setters only change the inputs and
 * set m_dirty; ensureBlock() repeats these stages on demand, so it has to run before m_block is
 * read. Changes of text, font or font size go through invalidate(), which also resizes a field
 * whose size follows its text. Escape marks survive the variable stage and are removed by the
 * markup stage.
 */
#include "engine/toolkit/text_field.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdlib>

#include "engine/base/clock.h"
#include "engine/base/utf.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/scroll_pane.h"

namespace engine::ui {

namespace {

// Marks the next character as plain text instead of markup. This is U+E000, a character for private use.
constexpr std::string_view plainMark = "\xEE\x80\x80";

// Copies one byte after the mark, which is enough: the further bytes of a longer UTF-8 character
// are above 0x7F and can't be mistaken for markup. Without a mark it returns false and leaves `at`
// and `out` alone. A mark at the very end is consumed and adds nothing.
bool readPlainCharacter(std::string_view text, size_t& at, std::string& out) {
    if (!text.substr(at).starts_with(plainMark)) return false;
    at += plainMark.size();
    if (at < text.size()) out += text[at++];
    return true;
}

// Finds the name only as a whole word after a space or tab, so that "width" isn't found inside
// "maxwidth". Both width=20 and width = '20' give "20". The result is empty if the attribute is
// missing. If the closing quote is missing, the value runs to the end of the tag.
std::string attributeValue(std::string_view tag, std::string_view name) {
    size_t at = 0;
    while ((at = tag.find(name, at)) != std::string_view::npos) {
        size_t value = at + name.size();
        const bool whole = at > 0 && (tag[at - 1] == ' ' || tag[at - 1] == '\t');
        at = value;
        while (value < tag.size() && tag[value] == ' ') ++value;
        if (!whole || value >= tag.size() || tag[value] != '=') continue;
        ++value;
        while (value < tag.size() && tag[value] == ' ') ++value;
        if (value >= tag.size()) return {};
        const char quote = tag[value];
        if (quote != '\'' && quote != '"')
            return std::string(tag.substr(value, std::min(tag.find_first_of(" '\"", value), tag.size()) - value));
        const size_t end = tag.find(quote, value + 1);
        return std::string(tag.substr(value + 1, end == std::string_view::npos ? end : end - value - 1));
    }
    return {};
}

// Splits a text with markup into runs of the same style. Plain fields can use square brackets, rich ones also tags.
class MarkupReader {
  public:
    // The first state holds the field's own style. closeTag() never removes it, so m_states.back()
    // is valid all the time.
    MarkupReader(const TextStyle& style, bool brackets, bool tags) : m_brackets(brackets), m_tags(tags) {
        m_states.push_back({style, {}, {}});
    }

    // Each reader either consumes its piece, moves `at` behind it and returns true, or returns
    // false, and then the character is shown as text. Marked characters come first, so that an
    // escaped bracket never reaches the markup readers. The runs are moved out at the end, so a
    // reader is good for one text only.
    std::vector<TextRun> parseRuns(std::string_view text) {
        for (size_t at = 0; at < text.size();) {
            if (readPlainCharacter(text, at, m_run)) continue;
            if (m_brackets && text[at] == '[' && readBracket(text, at)) continue;
            if (m_tags && text[at] == '<' && readTag(text, at)) continue;
            if (m_tags && text[at] == '&' && readEntity(text, at)) continue;
            m_run += text[at++];
        }
        finishRun();
        // Callers get at least one run, even for an empty text, and it carries the field's own
        // style.
        if (m_runs.empty()) m_runs.push_back({{}, m_states.front().style, {}, {}, 0, 0});
        return std::move(m_runs);
    }

  private:
    struct State {
        TextStyle style;
        std::string link;
        // The opener that pushed this state. Bracket markup stores "[color" with its bracket, so a
        // closing color tag in angle brackets doesn't end it.
        std::string opened;
    };

    // Accepts just the two forms of the colour markup. Anything else in brackets, such as
    // "[5/10]", returns false with `at` unchanged and is shown as written.
    bool readBracket(std::string_view text, size_t& at) {
        const size_t end = text.find(']', at);
        if (end == std::string_view::npos) return false;
        const std::string_view inner = text.substr(at + 1, end - at - 1);
        if (inner.starts_with("color=")) {
            // The letters read so far belong to the old colour, so they must become a run before
            // the new state is pushed.
            finishRun();
            State state = m_states.back();
            state.style.color = parseColor(inner.substr(6), state.style.color);
            state.opened = "[color";
            m_states.push_back(state);
        } else if (inner == "/color") {
            closeTag("[color");
        } else {
            return false;
        }
        at = end + 1;
        return true;
    }

    // Consumes every complete tag, including unknown ones, which therefore disappear from the
    // text. Returns false only if there is no ">" or if the "<" begins no tag. Reading text[at +
    // 1] is within bounds, because a ">" was found further on.
    bool readTag(std::string_view text, size_t& at) {
        const size_t end = text.find('>', at);
        if (end == std::string_view::npos) return false;
        // Ignore a "<" that begins no tag, as in "1 < 2 > 0".
        const char first = text[at + 1];
        if (!std::isalpha(static_cast<unsigned char>(first)) && first != '/' && first != '!') return false;
        std::string_view inner = text.substr(at + 1, end - at - 1);
        at = end + 1;
        // Drop the slash of a self-closing tag, so that "br/" gives the name "br". The slash of a
        // closing tag is at the front and stays.
        if (inner.ends_with('/')) inner.remove_suffix(1);
        const std::string name(inner.substr(0, inner.find(' ')));
        if (name == "br") {
            m_run += '\n';
        } else if (name == "img") {
            finishRun();
            TextRun picture{{}, m_states.back().style, m_states.back().link, attributeValue(inner, "src"), 0, 0};
            // A missing number is read as 0 and replaced below: the width by the current font
            // size, the height by the width. A picture with only width='40' becomes 40 x 40. The
            // width must end up positive, because hideCharactersAfter() and countCharacters()
            // recognise pictures by it.
            picture.pictureWidth = std::strtof(attributeValue(inner, "width").c_str(), nullptr);
            picture.pictureHeight = std::strtof(attributeValue(inner, "height").c_str(), nullptr);
            if (picture.pictureWidth <= 0) picture.pictureWidth = picture.style.size;
            if (picture.pictureHeight <= 0) picture.pictureHeight = picture.pictureWidth;
            m_runs.push_back(std::move(picture));
        } else if (name.starts_with('/')) {
            closeTag(name.substr(1));
        } else if (name == "font" || name == "a" || name == "i" || name == "u" || name == "b") {
            finishRun();
            // Begin with a copy of the enclosing state, so that nested tags add up: a font tag
            // inside a u tag stays underlined. All five tags can have a colour and a size.
            State state = m_states.back();
            state.opened = name;
            state.style.color = parseColor(attributeValue(inner, "color"), state.style.color);
            if (const float size = std::strtof(attributeValue(inner, "size").c_str(), nullptr); size > 0)
                state.style.size = size;
            if (name == "a") state.link = attributeValue(inner, "href");
            state.style.underline = state.style.underline || name == "u" || name == "a";
            state.style.italic = state.style.italic || name == "i";
            // There are no bold fonts. An outline in the text's own colour makes the letters thicker.
            if (name == "b" && state.style.outline == 0) {
                // With a font size of 32 the outline is 0.8 wide. Text that already has an outline
                // keeps it.
                state.style.outline = state.style.size / 40;
                state.style.outlineColor = state.style.color;
            }
            m_states.push_back(state);
        }
        return true;
    }

    bool readEntity(std::string_view text, size_t& at) {
        static constexpr std::pair<std::string_view, char> known[] = {
            {"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}, {"&quot;", '"'}, {"&apos;", '\''}, {"&nbsp;", ' '}};
        for (const auto& [name, character] : known) {
            if (!text.substr(at).starts_with(name)) continue;
            m_run += character;
            at += name.size();
            return true;
        }
        // An unknown entity stays in the text as it was typed, including its "&".
        return false;
    }

    // Searches from the innermost state outwards and also drops everything opened inside the one
    // that it closes. If b and i are open in this order, closing b ends both, and a later closing
    // i finds nothing and is ignored.
    void closeTag(std::string_view opener) {
        finishRun();
        for (size_t i = m_states.size(); i-- > 1;) {
            if (m_states[i].opened != opener) continue;
            // The second argument is never used, since the vector can only become shorter here.
            m_states.resize(i, m_states.front());
            return;
        }
    }

    // Must run before the state changes, because the run takes its style and link from the current
    // state.
    void finishRun() {
        if (m_run.empty()) return;
        m_runs.push_back({std::move(m_run), m_states.back().style, m_states.back().link, {}, 0, 0});
        // The moved string has an unspecified value, so empty it before more letters are added.
        m_run.clear();
    }

    bool m_brackets, m_tags;
    std::vector<State> m_states;
    std::vector<TextRun> m_runs;
    std::string m_run;
};

// Makes all but the first characters invisible. They still take up space, so no word moves to the next line while the
// text is being typed out.
void hideCharactersAfter(std::vector<TextRun>& runs, int characters) {
    for (size_t i = 0; i < runs.size(); ++i) {
        TextRun& run = runs[i];
        // A picture counts as one character. Clearing only its name keeps its width and height,
        // and so its place in the line. The counter may become negative, which the loop for
        // letters below treats like 0.
        if (run.pictureWidth > 0) {
            if (characters-- <= 0) run.picture.clear();
            continue;
        }
        size_t at = 0;
        while (at < run.text.size() && characters > 0) {
            nextCharacter(run.text, at);
            --characters;
        }
        if (at == run.text.size()) continue;
        // Split the run at the limit: with 2 characters left, "Hello" becomes a visible "He" and a
        // transparent "llo". Underlines are switched off separately.
        TextRun rest = run;
        rest.text.erase(0, at);
        rest.style.color.a = rest.style.outlineColor.a = 0;
        rest.style.underline = false;
        if (at == 0) {
            run = rest;
        } else {
            run.text.resize(at);
            // Inserting can move the runs in memory, so `run` must not be used after this. The
            // increment skips the hidden half, which needs no second visit.
            runs.insert(runs.begin() + static_cast<std::ptrdiff_t>(++i), rest);
        }
    }
}

// Must count in the same way as hideCharactersAfter(), or typing would end too early or too late.
// Spaces and line breaks count too.
int countCharacters(const std::vector<TextRun>& runs) {
    int count = 0;
    for (const TextRun& run : runs) {
        if (run.pictureWidth > 0) ++count;
        for (size_t at = 0; at < run.text.size(); ++count) nextCharacter(run.text, at);
    }
    return count;
}

}  // namespace

std::string escapeMarkup(std::string_view playerText) {
    std::string result;
    for (size_t at = 0; at < playerText.size(); ++at) {
        // Skip escape marks that the player typed: they would escape the marks that are added below.
        if (playerText.substr(at).starts_with(plainMark)) {
            at += plainMark.size() - 1;
            continue;
        }
        const char c = playerText[at];
        // All special characters are marked, whichever of them the target field understands.
        // MarkupReader removes the marks even where markup is switched off, so they don't show up
        // there. "[hi]" gets one mark before each bracket.
        if (c == '{' || c == '}' || c == '[' || c == ']' || c == '<' || c == '>' || c == '&') result += plainMark;
        result += c;
    }
    return result;
}

void TextField::setText(std::string_view text) {
    // Comparing the variables as well lets a setVar() take effect when the same text is set again.
    if (text == m_text && m_vars == m_shownVars) return;
    m_text = text;
    m_shownVars = m_vars;
    if (m_scrollPane) m_scrollPane->scrollTop();
    invalidate();
}

// Returns the field, so that several calls can be chained.
TextField* TextField::setVar(std::string_view name, std::string_view value) {
    m_vars.insert_or_assign(std::string(name), std::string(value));
    return this;
}

// Unlike setText(), this keeps the scroll position.
void TextField::applyVars() {
    m_shownVars = m_vars;
    invalidate();
}

// A colour doesn't change the measurements, so marking the block is enough and the field isn't
// resized.
void TextField::setColor(Color color) {
    if (color == m_style.color) return;
    m_style.color = color;
    m_dirty = true;
}

void TextField::setFontSize(float size) {
    if (size == m_style.size) return;
    m_style.size = size;
    invalidate();
}

void TextField::setFont(std::string_view font) {
    m_style.font = font;
    invalidate();
}

void TextField::setOutline(float width, Color color) {
    m_style.outline = width;
    m_style.outlineColor = color;
    m_dirty = true;
}

void TextField::setAlign(TextAlign align) {
    m_align = align;
    m_dirty = true;
}

// May lay out the text first, which is why the block is mutable. In a field that shrinks its text,
// the result is the width at the reduced font size.
float TextField::textWidth() const {
    ensureBlock();
    return m_block.width();
}

float TextField::textHeight() const {
    ensureBlock();
    return m_block.height();
}

void TextField::typeOut(double secondsPerCharacter, Action<> done) {
    if (m_typing) m_typing->kill();
    m_typedCount = -1;
    // Counted once for the whole run: 40 characters at 0.05 seconds each take 2 seconds.
    const int count = countCharacters(runs());
    m_typedCount = 0;
    m_dirty = true;
    m_typing = Tween::run(this, secondsPerCharacter * count, [this, count](float progress) {
        // With 11 characters, a progress of 0.5 gives 5.5 and is rounded to 6. Frames in which the
        // number stays the same return below, which spares a new layout.
        const int typed = static_cast<int>(std::lround(progress * static_cast<float>(count)));
        if (typed == m_typedCount) return;
        m_typedCount = typed;
        m_dirty = true;
    });
    m_typing->ease(Ease::Linear)->onComplete([this, done] {
        // Leave the typing state before calling `done`, so that `done` already sees isTyping() as
        // false. This also shows letters beyond `count`, if a longer text was set in the meantime.
        m_typedCount = -1;
        m_dirty = true;
        done();
    });
}

void TextField::setup(const LayoutElement& element) {
    m_text = element.text("text");
    m_style.font = element.text("font");
    m_style.size = element.number("font-size", 32);
    m_style.color = element.color("color", m_style.color);
    m_style.italic = element.flag("italic");
    m_style.underline = element.flag("underline");
    element.readLine("outline", m_style.outline, m_style.outlineColor);
    const std::string align = element.text("align");
    m_align = align == "center" ? TextAlign::Center : align == "right" ? TextAlign::Right : TextAlign::Left;
    m_valign = element.alignment().y;
    m_lineGap = element.number("line-gap");
    m_singleLine = element.flag("single-line");
    m_template = element.flag("template");
    m_markup = element.flag("markup");
    // Without an explicit mode, a field with a size shrinks its text to fit, and a field without
    // one takes its size from the text.
    m_autosize = element.text("autosize", element.has("size") ? "shrink" : "both");
    m_maxHeight = element.number("scroll-above");
    if (m_maxHeight > 0) m_scrollPane = new ScrollPane(this, false, true);
    Widget::setup(element);
    // Must come last, since the layout uses the values read above and the widget's width and
    // height.
    invalidate();
}

void TextField::sizeChanged() {
    m_dirty = true;
    // A new width moves the line breaks and so changes the height. Fields with the mode "both"
    // don't wrap, so their text doesn't depend on the size.
    if (m_autosize == "height") {
        ensureBlock();
        setSizeSilently(m_width, fittingHeight());
    }
}

// Reads m_block as it is, so callers run ensureBlock() first. With a limit of 300, a text of 450
// gives 300 and one of 200 gives 200.
float TextField::fittingHeight() const {
    return m_maxHeight > 0 ? std::min(m_maxHeight, m_block.height()) : m_block.height();
}

// Also gives the scroll pane its content size in the modes for which invalidate() returns early.
void TextField::ensureBounds() {
    ensureBlock();
    if (m_scrollPane) m_scrollPane->setContentSize(m_width, m_block.height());
}

void TextField::onDestroy() {
    if (m_scrollPane) m_scrollPane->destroy();
    Widget::onDestroy();
}

void TextField::invalidate() {
    m_dirty = true;
    // In the other modes the size doesn't depend on the text, so the layout can wait until the
    // block is needed.
    if (m_autosize != "both" && m_autosize != "height") return;
    ensureBlock();
    const float width = m_autosize == "both" ? m_block.width() : m_width;
    if (m_scrollPane) m_scrollPane->setContentSize(width, m_block.height());
    // Tell nobody if the new text happens to need the same size.
    if (width == m_width && fittingHeight() == m_height) return;
    setSizeSilently(width, fittingHeight());
    notifyBoundsChanged(true);
}

// With the text "{gold=0}", the result is "25" if gold is set to 25, and "0" if it isn't set. A
// "{gold}" without a default disappears if it isn't set. A "{" without a "}" stays as text.
std::string TextField::textWithVars() const {
    if (!m_template) return m_text;
    std::string result;
    for (size_t at = 0; at < m_text.size();) {
        const size_t start = at;
        if (readPlainCharacter(m_text, at, result)) {
            // Keep the mark, because MarkupReader needs it later.
            result.pop_back();
            result.append(m_text, start, at - start);
            continue;
        }
        const size_t end = m_text[at] == '{' ? m_text.find('}', at) : std::string::npos;
        if (end == std::string::npos) {
            result += m_text[at++];
            continue;
        }
        const std::string_view inner = std::string_view(m_text).substr(at + 1, end - at - 1);
        const size_t equals = inner.find('=');
        // The value is inserted as it is and not searched for variables again. Markup in it does
        // take effect later, so a player's text has to go through escapeMarkup() first.
        if (const auto found = m_shownVars.find(inner.substr(0, equals)); found != m_shownVars.end())
            result += found->second;
        else if (equals != std::string_view::npos)
            result += inner.substr(equals + 1);
        at = end + 1;
    }
    return result;
}

std::vector<TextRun> TextField::runs() const {
    return MarkupReader(m_style, m_markup, false).parseRuns(textWithVars());
}

// A width of 0 means that lines aren't wrapped. With the mode "both" the field's width comes from
// the text, so it can't limit the text.
float TextField::wrapWidth() const {
    return m_singleLine || m_autosize == "both" ? 0 : m_width;
}

// Builds the runs anew each time, so the scale applies to the original sizes and m_style keeps the
// size that was set.
void TextField::layOutBlock(float fontScale) const {
    std::vector<TextRun> all = runs();
    if (m_typedCount >= 0) hideCharactersAfter(all, m_typedCount);
    for (TextRun& run : all) {
        if (m_singleLine) std::ranges::replace(run.text, '\n', ' ');
        run.style.size *= fontScale;
        run.style.outline *= fontScale;
        run.pictureWidth *= fontScale;
        run.pictureHeight *= fontScale;
    }
    m_block.set(std::move(all), wrapWidth(), m_align, m_lineGap * fontScale);
}

void TextField::ensureBlock() const {
    if (!m_dirty) return;
    m_dirty = false;
    layOutBlock(1);
    // Without an area there is nothing to fit into.
    if (m_autosize != "shrink" || m_width <= 0 || m_height <= 0) return;
    // Reduce the font size until even a long translation fits. The area of the lines gives a first estimate. After
    // that, each step reduces the size by 3 %.
    for (float scale = 1; scale > 0.05f && !fits();) {
        float area = 0;
        for (const TextBlock::Line& line : m_block.lines()) area += line.width * line.height;
        // Both estimates are relative to the current layout, so they multiply the scale. Scaling
        // the font by s changes the area by about s * s, hence the root: a field of 200 x 50 and
        // lines with an area of 40000 give sqrt(0.25) = 0.5. The limit of 0.97 makes sure that
        // every step shrinks the text and the loop ends.
        const float most = m_singleLine ? std::min(m_width / m_block.width(), m_height / m_block.height())
                                        : std::sqrt(m_width * m_height / std::max(area, 1.f));
        scale *= std::min(most, 0.97f);
        layOutBlock(scale);
    }
}

// Returns whether the text fits into the field without breaking a word.
bool TextField::fits() const {
    if (m_block.width() > m_width + 0.5f || m_block.height() > m_height + 0.5f) return false;
    const auto character = [this](const TextBlock::Glyph& glyph) {
        const std::string& text = m_block.runs()[static_cast<size_t>(glyph.run)].text;
        size_t at = static_cast<size_t>(glyph.byte);
        // A glyph without a letter, as for a picture, counts as a space, so a line may break next
        // to it.
        return at < text.size() ? nextCharacter(text, at) : U' ';
    };
    const std::vector<TextBlock::Glyph>& glyphs = m_block.glyphs();
    for (const TextBlock::Line& line : m_block.lines()) {
        // Index of the first glyph on the following line. The last line has none and is skipped.
        const size_t next = static_cast<size_t>(line.firstGlyph + line.glyphCount);
        if (next == 0 || next >= glyphs.size()) continue;
        // Chinese, Japanese and Korean lines may break anywhere, all others only at spaces.
        const char32_t last = character(glyphs[next - 1]), first = character(glyphs[next]);
        // If "Welcome" is split into "Wel" and "come", both neighbours are letters, so the text
        // doesn't fit yet, although its outline does.
        if (last > ' ' && last < 0x2e80 && first > ' ' && first < 0x2e80) return false;
    }
    return true;
}

// Wrapped lines are aligned inside the block, so only unwrapped text is moved horizontally: 120
// units centred in 200 begin at 40. Text that is too high begins at the top instead of above it.
// Drawing and handleClick() share this position, so taps hit what is seen.
Vec2 TextField::blockPosition() const {
    Vec2 place;
    if (wrapWidth() == 0 && m_align != TextAlign::Left)
        place.x = (m_width - m_block.width()) * (m_align == TextAlign::Center ? 0.5f : 1.f);
    place.y = std::max(0.f, m_height - m_block.height()) * m_valign;
    return m_scrollPane ? place + m_scrollPane->offset() : place;
}

void TextField::drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) {
    if (m_text.empty()) return;
    ensureBlock();
    if (m_flashing) {
        Material material = canvas.material();
        // Flash in amber, which is readable on light and dark backgrounds. A text that fades in and out isn't readable.
        const float wave = 0.5f - 0.5f * static_cast<float>(std::cos(Clock::sinceStart() * 4));
        material.flash = Color::rgb(0xd9822b, 0.55f * wave);
        canvas.setMaterial(material);
    }
    // Clip only when there is something to scroll. The same flag decides about popClip(), so the
    // two calls stay paired.
    const bool cut = m_scrollPane && m_scrollPane->canScroll();
    if (cut) canvas.pushClip({0, 0, m_width, m_height});
    canvas.text(m_block, blockPosition());
    if (cut) canvas.popClip();
}

// A text without links lets taps through, as pictures do.
void RichTextField::invalidate() {
    // Search the text after the variables are inserted, because a variable can bring a link with
    // it.
    m_decoration = textWithVars().find("<a ") == std::string::npos;
    TextField::invalidate();
}

// Brackets and tags work here whatever the layout says about markup.
std::vector<TextRun> RichTextField::runs() const {
    return MarkupReader(m_style, true, true).parseRuns(textWithVars());
}

void RichTextField::handleClick(TouchEvent& event) {
    ensureBlock();
    // Converts the tap into the block's coordinates. A negative result means that no run was hit.
    const int run = m_block.runAt(rootToLocal(event.position) - blockPosition());
    if (run < 0) return;
    event.link = m_block.runs()[static_cast<size_t>(run)].link;
    if (!event.link.empty()) onLink.raise(event.link);
}

}  // namespace engine::ui
