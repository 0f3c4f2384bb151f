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

// Stands before a character that means itself.
constexpr std::string_view literal = "\xEE\x80\x80";

bool takeLiteral(std::string_view text, size_t& at, std::string& out) {
    if (!text.substr(at).starts_with(literal)) return false;
    at += literal.size();
    if (at < text.size()) out += text[at++];
    return true;
}

std::string attribute(std::string_view tag, std::string_view name) {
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

// Reads markup into runs: square brackets in both kinds of text, tags in rich ones only.
class Markup {
  public:
    Markup(const TextStyle& style, bool brackets, bool tags) : m_brackets(brackets), m_tags(tags) {
        m_states.push_back({style, {}, {}});
    }

    std::vector<TextRun> read(std::string_view text) {
        for (size_t at = 0; at < text.size();) {
            if (takeLiteral(text, at, m_run)) continue;
            if (m_brackets && text[at] == '[' && bracket(text, at)) continue;
            if (m_tags && text[at] == '<' && tag(text, at)) continue;
            if (m_tags && text[at] == '&' && entity(text, at)) continue;
            m_run += text[at++];
        }
        flush();
        if (m_runs.empty()) m_runs.push_back({{}, m_states.front().style, {}, {}, 0, 0});
        return std::move(m_runs);
    }

  private:
    struct State {
        TextStyle style;
        std::string link;
        std::string opened;
    };

    bool bracket(std::string_view text, size_t& at) {
        const size_t end = text.find(']', at);
        if (end == std::string_view::npos) return false;
        const std::string_view inner = text.substr(at + 1, end - at - 1);
        if (inner.starts_with("color=")) {
            flush();
            State state = m_states.back();
            state.style.color = parseColor(inner.substr(6), state.style.color);
            state.opened = "[color";
            m_states.push_back(state);
        } else if (inner == "/color") {
            close("[color");
        } else {
            return false;
        }
        at = end + 1;
        return true;
    }

    bool tag(std::string_view text, size_t& at) {
        const size_t end = text.find('>', at);
        if (end == std::string_view::npos) return false;
        // "1 < 2 > 0" holds no tag.
        const char first = text[at + 1];
        if (!std::isalpha(static_cast<unsigned char>(first)) && first != '/' && first != '!') return false;
        std::string_view inner = text.substr(at + 1, end - at - 1);
        at = end + 1;
        if (inner.ends_with('/')) inner.remove_suffix(1);
        const std::string name(inner.substr(0, inner.find(' ')));
        if (name == "br") {
            m_run += '\n';
        } else if (name == "img") {
            flush();
            TextRun picture{{}, m_states.back().style, m_states.back().link, attribute(inner, "src"), 0, 0};
            picture.pictureWidth = std::strtof(attribute(inner, "width").c_str(), nullptr);
            picture.pictureHeight = std::strtof(attribute(inner, "height").c_str(), nullptr);
            if (picture.pictureWidth <= 0) picture.pictureWidth = picture.style.size;
            if (picture.pictureHeight <= 0) picture.pictureHeight = picture.pictureWidth;
            m_runs.push_back(std::move(picture));
        } else if (name.starts_with('/')) {
            close(name.substr(1));
        } else if (name == "font" || name == "a" || name == "i" || name == "u" || name == "b") {
            flush();
            State state = m_states.back();
            state.opened = name;
            state.style.color = parseColor(attribute(inner, "color"), state.style.color);
            if (const float size = std::strtof(attribute(inner, "size").c_str(), nullptr); size > 0)
                state.style.size = size;
            if (name == "a") state.link = attribute(inner, "href");
            state.style.underline = state.style.underline || name == "u" || name == "a";
            state.style.italic = state.style.italic || name == "i";
            // One weight per font: a thin line of its own colour makes letters bold.
            if (name == "b" && state.style.outline == 0) {
                state.style.outline = state.style.size / 40;
                state.style.outlineColor = state.style.color;
            }
            m_states.push_back(state);
        }
        return true;
    }

    bool entity(std::string_view text, size_t& at) {
        static constexpr std::pair<std::string_view, char> known[] = {
            {"&lt;", '<'}, {"&gt;", '>'}, {"&amp;", '&'}, {"&quot;", '"'}, {"&apos;", '\''}, {"&nbsp;", ' '}};
        for (const auto& [name, character] : known) {
            if (!text.substr(at).starts_with(name)) continue;
            m_run += character;
            at += name.size();
            return true;
        }
        return false;
    }

    void close(std::string_view what) {
        flush();
        for (size_t i = m_states.size(); i-- > 1;) {
            if (m_states[i].opened != what) continue;
            m_states.resize(i, m_states.front());
            return;
        }
    }

    void flush() {
        if (m_run.empty()) return;
        m_runs.push_back({std::move(m_run), m_states.back().style, m_states.back().link, {}, 0, 0});
        m_run.clear();
    }

    bool m_brackets, m_tags;
    std::vector<State> m_states;
    std::vector<TextRun> m_runs;
    std::string m_run;
};

// Characters that are still to come take their room already, so that words don't jump to the next line.
void hideAfter(std::vector<TextRun>& runs, int characters) {
    for (size_t i = 0; i < runs.size(); ++i) {
        TextRun& run = runs[i];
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
        TextRun rest = run;
        rest.text.erase(0, at);
        rest.style.color.a = rest.style.outlineColor.a = rest.style.shadowColor.a = 0;
        rest.style.underline = false;
        if (at == 0) {
            run = rest;
        } else {
            run.text.resize(at);
            runs.insert(runs.begin() + static_cast<std::ptrdiff_t>(++i), rest);
        }
    }
}

int countCharacters(const std::vector<TextRun>& runs) {
    int count = 0;
    for (const TextRun& run : runs) {
        if (run.pictureWidth > 0) ++count;
        for (size_t at = 0; at < run.text.size(); ++count) nextCharacter(run.text, at);
    }
    return count;
}

}  // namespace

std::string plain(std::string_view playerText) {
    std::string result;
    for (size_t at = 0; at < playerText.size(); ++at) {
        // A mark that the player wrote would free the sign behind the next one.
        if (playerText.substr(at).starts_with(literal)) {
            at += literal.size() - 1;
            continue;
        }
        const char c = playerText[at];
        if (c == '{' || c == '}' || c == '[' || c == ']' || c == '<' || c == '>' || c == '&') result += literal;
        result += c;
    }
    return result;
}

void TextField::setText(std::string_view text) {
    if (text == m_text && m_vars == m_shownVars) return;
    m_text = text;
    m_shownVars = m_vars;
    if (m_scrollPane) m_scrollPane->scrollTop();
    invalidate();
}

TextField* TextField::setVar(std::string_view name, std::string_view value) {
    m_vars.insert_or_assign(std::string(name), std::string(value));
    return this;
}

void TextField::applyVars() {
    m_shownVars = m_vars;
    invalidate();
}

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
    m_typed = -1;
    const int count = countCharacters(runs());
    m_typed = 0;
    m_dirty = true;
    m_typing = Tween::run(this, secondsPerCharacter * count, [this, count](float progress) {
        const int typed = static_cast<int>(std::lround(progress * static_cast<float>(count)));
        if (typed == m_typed) return;
        m_typed = typed;
        m_dirty = true;
    });
    m_typing->ease(Ease::Linear)->onComplete([this, done] {
        m_typed = -1;
        m_dirty = true;
        done();
    });
}

void TextField::setup(const LayoutElement& element) {
    m_text = element.text("text");
    m_style.font = element.text("font");
    m_style.size = element.number("font-size", 32);
    m_style.color = element.color("color", m_style.color);
    m_style.italic = element.yes("italic");
    m_style.underline = element.yes("underline");
    const auto behind = [](const std::string& text, int commas) {
        size_t at = 0;
        for (int i = 0; i < commas && at != std::string::npos; ++i) at = text.find(',', at + (i > 0 ? 1 : 0));
        return at == std::string::npos ? std::string() : text.substr(at + 1);
    };
    if (const std::string* outline = element.find("outline")) {
        m_style.outline = element.number("outline");
        m_style.outlineColor = parseColor(behind(*outline, 1), m_style.outlineColor);
    }
    if (const std::string* shadow = element.find("shadow")) {
        m_style.shadowOffset = element.pair("shadow");
        m_style.shadowColor = parseColor(behind(*shadow, 2), {0, 0, 0, 0.5f});
    }
    const std::string align = element.text("align");
    m_align = align == "center" ? TextAlign::Center : align == "right" ? TextAlign::Right : TextAlign::Left;
    m_valign = element.text("valign", "top");
    m_lineGap = element.number("line-gap");
    m_letterGap = element.number("letter-gap");
    m_singleLine = element.yes("single-line");
    m_template = element.yes("template");
    m_markup = element.yes("markup");
    m_autosize = element.text("autosize", element.has("size") ? "shrink" : "both");
    m_mostHeight = element.number("scroll-above");
    if (m_mostHeight > 0) m_scrollPane = new ScrollPane(this, false, true);
    Widget::setup(element);
    invalidate();
}

void TextField::sizeChanged() {
    m_dirty = true;
    if (m_autosize == "height") {
        ensureBlock();
        setSizeQuietly(m_width, heightOfText());
    }
}

float TextField::heightOfText() const {
    return m_mostHeight > 0 ? std::min(m_mostHeight, m_block.height()) : m_block.height();
}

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
    if (m_autosize != "both" && m_autosize != "height") return;
    ensureBlock();
    const float width = m_autosize == "both" ? m_block.width() : m_width;
    if (m_scrollPane) m_scrollPane->setContentSize(width, m_block.height());
    if (width == m_width && heightOfText() == m_height) return;
    setSizeQuietly(width, heightOfText());
    boundsChanged(false, true);
}

std::string TextField::filled() const {
    if (!m_template) return m_text;
    std::string result;
    for (size_t at = 0; at < m_text.size();) {
        const size_t start = at;
        if (takeLiteral(m_text, at, result)) {
            // It stays marked for whoever reads the markup.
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
        if (const auto found = m_shownVars.find(inner.substr(0, equals)); found != m_shownVars.end())
            result += found->second;
        else if (equals != std::string_view::npos)
            result += inner.substr(equals + 1);
        at = end + 1;
    }
    return result;
}

std::vector<TextRun> TextField::runs() const {
    return Markup(m_style, m_markup, false).read(filled());
}

float TextField::wrapWidth() const {
    return m_singleLine || m_autosize == "both" ? 0 : m_width;
}

void TextField::setBlock(float fontScale) const {
    std::vector<TextRun> all = runs();
    if (m_typed >= 0) hideAfter(all, m_typed);
    for (TextRun& run : all) {
        if (m_singleLine) std::ranges::replace(run.text, '\n', ' ');
        run.style.size *= fontScale;
        run.style.outline *= fontScale;
        run.pictureWidth *= fontScale;
        run.pictureHeight *= fontScale;
    }
    m_block.set(std::move(all), wrapWidth(), m_align, m_lineGap * fontScale, m_letterGap * fontScale);
}

void TextField::ensureBlock() const {
    if (!m_dirty) return;
    m_dirty = false;
    setBlock(1);
    if (m_autosize != "shrink" || m_width <= 0 || m_height <= 0) return;
    // Letters get smaller until the longest translation fits. The lines' area tells how small they must be at least;
    // from there it goes down in steps that the eye doesn't see.
    for (float scale = 1; scale > 0.05f && !fits();) {
        float area = 0;
        for (const TextBlock::Line& line : m_block.lines()) area += line.width * line.height;
        const float most = m_singleLine ? std::min(m_width / m_block.width(), m_height / m_block.height())
                                        : std::sqrt(m_width * m_height / std::max(area, 1.f));
        scale *= std::min(most, 0.97f);
        setBlock(scale);
    }
}

// Within its box, and no word broken because it alone is wider.
bool TextField::fits() const {
    if (m_block.width() > m_width + 0.5f || m_block.height() > m_height + 0.5f) return false;
    const auto character = [this](const TextBlock::Glyph& glyph) {
        const std::string& text = m_block.runs()[static_cast<size_t>(glyph.run)].text;
        size_t at = static_cast<size_t>(glyph.byte);
        return at < text.size() ? nextCharacter(text, at) : U' ';
    };
    const std::vector<TextBlock::Glyph>& glyphs = m_block.glyphs();
    for (const TextBlock::Line& line : m_block.lines()) {
        const size_t next = static_cast<size_t>(line.firstGlyph + line.glyphCount);
        if (next == 0 || next >= glyphs.size()) continue;
        // Chinese, Japanese and Korean lines may end anywhere, others at spaces.
        const char32_t last = character(glyphs[next - 1]), first = character(glyphs[next]);
        if (last > ' ' && last < 0x2e80 && first > ' ' && first < 0x2e80) return false;
    }
    return true;
}

Vec2 TextField::blockPlace() const {
    Vec2 place;
    if (wrapWidth() == 0 && m_align != TextAlign::Left)
        place.x = (m_width - m_block.width()) * (m_align == TextAlign::Center ? 0.5f : 1.f);
    if (m_valign != "top" && m_block.height() <= m_height)
        place.y = (m_height - m_block.height()) * (m_valign == "middle" ? 0.5f : 1.f);
    return m_scrollPane ? place + m_scrollPane->offset() : place;
}

void TextField::drawContent(Canvas& canvas, const Affine& toPixels, const Look& look) {
    if (m_text.empty()) return;
    ensureBlock();
    if (m_flashing) {
        Material material = canvas.material();
        // Amber can be read on light and on dark ground, where a fading text can't.
        const float wave = 0.5f - 0.5f * static_cast<float>(std::cos(Clock::sinceStart() * 4));
        material.flash = Color::rgb(0xd9822b, 0.55f * wave);
        canvas.setMaterial(material);
    }
    const bool cut = m_scrollPane && m_scrollPane->scrolls();
    if (cut) canvas.pushClip({0, 0, m_width, m_height});
    canvas.text(m_block, blockPlace());
    if (cut) canvas.popClip();
}

// Without links it is a picture of letters, which lets taps through.
void RichTextField::invalidate() {
    m_decoration = filled().find("<a ") == std::string::npos;
    TextField::invalidate();
}

std::vector<TextRun> RichTextField::runs() const {
    return Markup(m_style, true, true).read(filled());
}

void RichTextField::clicked(TouchEvent& event) {
    ensureBlock();
    const int run = m_block.runAt(rootToLocal(event.position) - blockPlace());
    if (run < 0) return;
    event.link = m_block.runs()[static_cast<size_t>(run)].link;
    if (!event.link.empty()) onLink.raise(event.link);
}

}  // namespace engine::ui
