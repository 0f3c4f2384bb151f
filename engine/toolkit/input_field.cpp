/*
 * Lets the player type into a text field, with at most one field focused at a time. focus()
 * registers the field for text and key events and starts the device's typing; endTyping() undoes
 * this. Committed text passes the filters in insert() and enters m_text at m_caret, while text
 * that an input method still composes stays apart in m_composing. runs() turns this state into the
 * displayed text, and drawContent() adds the caret. m_caret is a byte offset that must lie at the
 * start of a character or at the end of m_text.
 */
#include "engine/toolkit/input_field.h"

#include <algorithm>
#include <cmath>

#include "engine/base/clock.h"
#include "engine/base/utf.h"
#include "engine/render/canvas.h"
#include "engine/toolkit/layout.h"
#include "engine/toolkit/root.h"

namespace engine::ui {

static Ref<InputField>& focusedRef() {
    static Ref<InputField> field;
    return field;
}

// Steps back over UTF-8 continuation bytes, which have the form 10xxxxxx, to the first byte of the
// character before `at`. In "a€", which takes 4 bytes, 4 gives 1 and 1 gives 0. At 0 it stays at
// 0.
static size_t previousCharacter(std::string_view text, size_t at) {
    while (at > 0 && (static_cast<unsigned char>(text[--at]) & 0xc0) == 0x80) {
    }
    return at;
}

// Returns whether a character is in a set such as [0-9A-Za-z_] or [^<>]. An empty set contains all characters.
static bool allowsCharacter(std::string_view characters, char32_t character) {
    if (characters.size() < 3) return true;
    size_t at = 1;
    const bool isNegated = characters[at] == '^';
    if (isNegated) ++at;
    const size_t end = characters.size() - 1;
    while (at < end) {
        if (characters[at] == '\\') ++at;
        const char32_t first = nextCharacter(characters, at);
        char32_t last = first;
        // A '-' makes a range only if another character follows it before the bracket; otherwise
        // it stands for itself. In [0-9_], '0' is read first, the '-' leads on to '9', and '_' is
        // then a range of one character.
        if (at + 1 < end && characters[at] == '-') last = nextCharacter(characters, ++at);
        if (character >= first && character <= last) return !isNegated;
    }
    return isNegated;
}

void InputField::onDestroy() {
    // Calls endTyping() rather than unfocus(), so destroying a focused field doesn't raise
    // onFocusLost here.
    if (focused()) endTyping();
    TextField::onDestroy();
}

void InputField::endTyping() {
    focusedRef() = nullptr;
    Device::textEvents().remove({this, &InputField::handleText});
    Device::keyEvents().remove({this, &InputField::handleKey});
    Device::endTyping();
    m_composing.clear();
    m_dirty = true;
}

InputField* InputField::focusedField() {
    return focusedRef().get();
}

bool InputField::focused() const {
    return focusedField() == this;
}

void InputField::focus() {
    if (focused() || readOnly) return;
    // The other field must let go first: its endTyping() would otherwise clear the new
    // focusedRef() and end the typing that begins below.
    if (InputField* other = focusedField()) other->unfocus();
    focusedRef() = this;
    m_caret = static_cast<int>(m_text.size());
    Device::textEvents().add({this, &InputField::handleText});
    Device::keyEvents().add({this, &InputField::handleKey});
    const Rect onRoot = localToRoot(localArea());
    const float scale = Root::inst().scale();
    Device::beginTyping({onRoot.x * scale, onRoot.y * scale, onRoot.width * scale, onRoot.height * scale});
    m_dirty = true;
}

void InputField::unfocus() {
    if (!focused()) return;
    // Typing ends before the event is raised, so listeners already find this field without focus.
    endTyping();
    onFocusLost.raise();
}

void InputField::onScreenChanged(bool onScreen) {
    if (!onScreen) unfocus();
}

void InputField::shownChanged() {
    TextField::shownChanged();
    if (!shown()) unfocus();
}

void InputField::handleClick(TouchEvent& event) {
    focus();
    // focus() refuses a read-only field. While bullets or composed text are on display, byte
    // offsets in the block don't match those in m_text, so the caret stays where it is.
    if (!focused() || m_text.empty() || password || !m_composing.empty()) return;
    ensureBlock();
    m_caret = m_block.byteAt(rootToLocal(event.position) - textPosition());
}

// Keeps the caret before the same characters, because listeners may correct the text while the player writes.
void InputField::setText(std::string_view text) {
    const size_t bytesAfterCaret = m_text.size() - static_cast<size_t>(m_caret);
    TextField::setText(text);
    // With the caret at 2 in "abcd", two bytes follow it, so a new text "xabcd" puts it at 3. If
    // the new text is shorter than that rest, the caret goes to 0. The loop then moves it off any
    // continuation byte.
    size_t caret = m_text.size() - std::min(bytesAfterCaret, m_text.size());
    while (caret < m_text.size() && (static_cast<unsigned char>(m_text[caret]) & 0xc0) == 0x80) ++caret;
    m_caret = static_cast<int>(caret);
    m_dirty = true;
}

void InputField::setPrompt(std::string_view prompt) {
    m_prompt = prompt;
    m_dirty = true;
}

void InputField::handleText(const TextEvent& event) {
    if (event.composing) {
        m_composing = event.text;
        m_dirty = true;
        return;
    }
    m_composing.clear();
    m_dirty = true;
    insert(event.text);
}

void InputField::insert(std::string_view text) {
    std::string accepted;
    int length = utf16Length(m_text);
    for (size_t at = 0; at < text.size();) {
        const size_t start = at;
        const char32_t character = nextCharacter(text, at);
        if (character < 32 && !(character == '\n' && !m_singleLine)) continue;
        if (!allowsCharacter(m_allowedCharacters, character)) continue;
        // A character above 0xffff takes two UTF-16 units. With maxLength 5 and a length of 4,
        // such a character would make 6, so it and everything after it is dropped, while the
        // characters accepted before it are kept.
        length += character > 0xffff ? 2 : 1;
        if (maxLength > 0 && length > maxLength) break;
        accepted += text.substr(start, at - start);
    }
    if (accepted.empty()) return;
    m_text.insert(static_cast<size_t>(m_caret), accepted);
    m_caret += static_cast<int>(accepted.size());
    textEdited();
}

void InputField::textEdited() {
    invalidate();
    onChanged.raise();
}

void InputField::handleKey(const KeyEvent& event) {
    // While an input method composes text, it uses these keys itself.
    if (!m_composing.empty()) return;
    const size_t caret = static_cast<size_t>(m_caret);
    size_t next = caret;
    // At the end of the text, `next` stays equal to `caret`, which makes Delete and Right do
    // nothing.
    if (next < m_text.size()) nextCharacter(m_text, next);
    switch (event.key) {
        case Key::Enter:
        case Key::Escape:
            unfocus();
            break;
        case Key::Backspace:
            if (caret == 0) break;
            // The caret moves before textEdited() runs, because a listener's setText() subtracts
            // m_caret from the size of m_text and needs a caret within the text.
            m_caret = static_cast<int>(previousCharacter(m_text, caret));
            m_text.erase(static_cast<size_t>(m_caret), caret - static_cast<size_t>(m_caret));
            textEdited();
            break;
        case Key::Delete:
            if (next == caret) break;
            m_text.erase(caret, next - caret);
            textEdited();
            break;
        case Key::Left:
            // Moving the caret doesn't need m_dirty: without composed text, the result of runs()
            // doesn't depend on m_caret.
            m_caret = static_cast<int>(previousCharacter(m_text, caret));
            break;
        case Key::Right:
            m_caret = static_cast<int>(next);
            break;
        case Key::Home:
            m_caret = 0;
            break;
        case Key::End:
            m_caret = static_cast<int>(m_text.size());
            break;
        default:
            break;
    }
}

void InputField::setup(const LayoutElement& element) {
    m_prompt = element.text("prompt");
    password = element.flag("password");
    readOnly = element.flag("read-only");
    maxLength = static_cast<int>(element.number("max-length"));
    m_allowedCharacters = element.text("restrict");
    TextField::setup(element);
    m_singleLine = element.flag("single-line", true);
    // Keep the font size constant: a long text is shifted instead.
    if (m_autosize == "shrink") m_autosize = "none";
    m_caret = static_cast<int>(m_text.size());
}

std::vector<TextRun> InputField::runs() const {
    TextRun run{{}, m_style, {}, {}, 0, 0};
    if (m_text.empty() && m_composing.empty() && !focused()) {
        run.text = m_prompt;
        run.style.color.a *= 0.5f;
    } else if (password) {
        for (size_t at = 0; at < m_text.size(); nextCharacter(m_text, at)) run.text += "•";
    } else {
        run.text = m_text;
        // Composed text is only shown at the caret; m_text doesn't contain it until it is
        // committed.
        run.text.insert(static_cast<size_t>(m_caret), m_composing);
    }
    return {run};
}

Vec2 InputField::caretPosition() const {
    if (!password) return m_block.caretAt(m_caret + static_cast<int>(m_composing.size()));
    int dots = 0;
    for (size_t at = 0; at < static_cast<size_t>(m_caret); ++dots) nextCharacter(m_text, at);
    // The block holds bullets here, and each takes 3 bytes in UTF-8. A caret behind two characters
    // is therefore at byte 6 of the block, however many bytes those characters take in m_text.
    return m_block.caretAt(dots * 3);
}

Vec2 InputField::textPosition() const {
    Vec2 place = blockPosition();
    if (!focused()) return {std::max(place.x, 0.f), place.y};
    const float caret = caretPosition().x;
    // The caret must end up between 0 and width() - 4. In a field 100 wide, with the text at 0 and
    // the caret at 150, the text moves to -54 and the caret appears at 96.
    if (place.x + caret > width() - 4) place.x = width() - 4 - caret;
    if (place.x + caret < 0) place.x = -caret;
    return place;
}

void InputField::drawContent(Canvas& canvas, const Affine& toPixels, const DrawStyle& style) {
    ensureBlock();
    const Vec2 place = textPosition();
    canvas.pushClip({-4, -4, width() + 8, height() + 8});
    canvas.text(m_block, place);
    if (focused()) {
        const Vec2 caret = place + caretPosition();
        const float lineHeight = m_style.size * 1.2f;
        if (!m_composing.empty() && !password) {
            const Vec2 from = place + m_block.caretAt(m_caret);
            // The underline is one rectangle, so it is drawn only if the composed text begins on
            // the caret's line.
            if (from.y == caret.y) canvas.rectangle({from.x, from.y + lineHeight, caret.x - from.x, 2}, m_style.color);
        }
        if (std::fmod(Clock::sinceStart(), 1.0) < 0.6)
            canvas.rectangle({caret.x, caret.y, 3, lineHeight}, m_style.color);
    }
    canvas.popClip();
}

}  // namespace engine::ui
