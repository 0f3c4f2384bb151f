/*
 * Checks text fields and input fields where markup, variables, fitting, the input method and focus
 * meet. Tests build a field with field(), feed it through setText() or through simulated typing
 * and keys, and compare the text it holds with the runs it shows. ShownRuns gives them access to
 * these runs and to the laid-out glyphs. The device's keyboard state is shared by the whole
 * program, so a test that gives a field the focus relies on it being given up again.
 */
#include "engine/device/device.h"
#include "tests/engine/toolkit/toolkit_test.h"

using engine::Device;
using ui::InputField;
using ui::RichTextField;
using ui::TextField;

class WritingTest : public ToolkitTest {
  protected:
    template <class T>
    T* field(const std::string& element) {
        // The element must be named "field", as the lookup goes by that name.
        return build("<component id=\"hold\" size=\"1000,600\">" + element + "</component>")
            ->template child<T>("field");
    }
    // Runs a frame so that the text has been handled on return. `composing` marks text that the
    // input method may still change.
    static void type(const std::string& text, bool composing = false) {
        Device::sendText({text, composing}), runFrames(1);
    }
    static void pressKey(engine::Key key) { Device::sendKey({key}), runFrames(1); }
};

class ShownRuns : public TextField {
  public:
    // Naming the member through the derived class gives access to what TextField protects. The
    // resulting pointer works on any TextField, so the field needn't be a ShownRuns.
    static std::vector<engine::TextRun> of(const TextField* field) { return (field->*&ShownRuns::runs)(); }
    static std::string shown(const TextField* field) {
        std::string all;
        for (const engine::TextRun& run : of(field)) all += run.text;
        return all;
    }
    static const engine::TextBlock& block(TextField* field) {
        // Called for its effect on the layout; the width itself is not used.
        field->textWidth();
        return field->*&ShownRuns::m_block;
    }
};

TEST_F(WritingTest, PlayersCannotBreakOutOfPlainText) {
    auto* text = field<RichTextField>(R"(<richtext name="field" size="900,100" template="yes"/>)");
    // escapeMarkup() marks brackets with this character. Here the player has typed it.
    const std::string mark = "\xEE\x80\x80";
    // The typed marks must vanish without undoing the escape next to them. A single run shows that
    // the color tag had no effect, and the braces stay although the field is a template.
    text->setText("By " + ui::escapeMarkup(mark + "[color=#ff0000]" + mark + mark + "<b>{name=x}" + mark));
    EXPECT_EQ(ShownRuns::of(text).size(), 1u);
    EXPECT_EQ(ShownRuns::shown(text), "By [color=#ff0000]<b>{name=x}");
}

TEST_F(WritingTest, ReadsPicturesWithinATextLine) {
    // A picture without a size gets the font size, here 40 x 40. Wrong quotes around the address
    // are tolerated, a lone "<" is ordinary text, and entities become characters only after the
    // tags are removed, so "&lt;b&gt;" shows as "<b>".
    const struct {
        const char *text, *picture;
        float width, height;
        const char* rest;
    } cases[] = {
        {"<img src='ui://common/gem' width='30' height='20'/>12", "ui://common/gem", 30, 20, "12"},
        {"<img src=ui://common/gem'' width='30' height='30'/>12", "ui://common/gem", 30, 30, "12"},
        {"<img src=\"icons/gem\"/> 5", "icons/gem", 40, 40, " 5"},
        {"1 < 2 > 0", "", 0, 0, "1 < 2 > 0"},
        {"<p><center>a</center></p>&lt;b&gt;", "", 0, 0, "a<b>"},
    };
    auto* text = field<RichTextField>(R"(<richtext name="field" size="900,100" font-size="40"/>)");
    for (const auto& one : cases) {
        text->setText(one.text);
        const engine::TextRun run = ShownRuns::of(text).front();
        EXPECT_EQ(run.picture, one.picture) << one.text;
        EXPECT_EQ(run.pictureWidth, one.width) << one.text;
        EXPECT_EQ(run.pictureHeight, one.height) << one.text;
        EXPECT_EQ(ShownRuns::shown(text), one.rest) << one.text;
    }
}

TEST_F(WritingTest, ClickEventsContainTheTappedLink) {
    auto* text = field<RichTextField>(R"(<richtext name="field" size="600,60" font-size="40"/>)");
    text->setText("<a href='page'>wide link</a> and text");
    std::string link;
    text->onClick.set([&](ui::TouchEvent& event) { link = event.link; });
    tapAt(30, 20);
    EXPECT_EQ(link, "page");
    // This point is past the link, so the event must carry an empty link, not the one of the
    // earlier tap.
    tapAt(590, 20);
    EXPECT_EQ(link, "");
}

TEST_F(WritingTest, VariablesKeepTheirValuesWhenTheTextChanges) {
    auto* text = field<TextField>(R"(<text name="field" size="900,100" template="yes" text="{a=1} {b=2}"/>)");
    EXPECT_EQ(ShownRuns::shown(text), "1 2");
    text->setVar("a", "x");
    EXPECT_EQ(ShownRuns::shown(text), "1 2") << "a variable must show only after applyVars()";
    text->applyVars();
    text->setVar("b", "{a}")->applyVars();
    EXPECT_EQ(ShownRuns::shown(text), "x {a}") << "placeholders in values must not be replaced";
    // setText() fills in the variables without applyVars(): b still has the value "{a}", and c
    // falls back to its default.
    text->setText("{b} {c=3}");
    EXPECT_EQ(ShownRuns::shown(text), "{a} 3");
}

TEST_F(WritingTest, LongTextsShrinkToFitTheirBox) {
    const struct {
        const char *size, *attributes, *text;
    } cases[] = {
        {"200,50", "", "Settings"},
        {"90,200", "", "Congratulations on your promotion"},
        {"100,60", "", "A rather long explanation that nobody shortened for this small box, and then some more of it"},
        {"120,40", "", "恭喜你获得了新的英雄和很多金币"},
        {"60,50", "single-line=\"yes\"", "Unbreakable words in one line"},
    };
    for (const auto& one : cases) {
        auto* text = field<TextField>(std::string(R"(<text name="field" font-size="40" size=")") + one.size + "\" " +
                                      one.attributes + "/>");
        text->setText(one.text);
        // Allows one unit of excess.
        EXPECT_LE(text->textWidth(), text->width() + 1) << one.text;
        EXPECT_LE(text->textHeight(), text->height() + 1) << one.text;
        // The text must fill more than 85% of the box in at least one direction, or it was shrunk
        // too far.
        EXPECT_GT(std::max(text->textWidth() / text->width(), text->textHeight() / text->height()), 0.85f)
            << "smaller than needed: " << one.text;
        const engine::TextBlock& block = ShownRuns::block(text);
        for (const auto& line : block.lines()) {
            // Index of the first glyph after this line. If there is one, the line was wrapped, and
            // the glyph before it must be a space. The Chinese text is skipped, as it may wrap
            // between any two characters; its first byte is above 0x7f.
            const size_t next = static_cast<size_t>(line.firstGlyph + line.glyphCount);
            if (next >= block.glyphs().size() || static_cast<unsigned char>(one.text[0]) > 0x7f) continue;
            EXPECT_EQ(one.text[block.glyphs()[next - 1].byte], ' ') << "a word was broken: " << one.text;
        }
    }
}

TEST_F(WritingTest, AChangeHandlerMayReplaceTheText) {
    auto* input = field<InputField>(R"(<input name="field" size="600,60"/>)");
    int changes = 0;
    input->onChanged.add([&] {
        ++changes;
        std::string text = input->text();
        for (char& c : text)
            if (c == 'x') c = '*';
        // Must not raise onChanged again, or the handler would call itself without end.
        input->setText(text);
    });
    input->focus();
    type("abc");
    pressKey(engine::Key::Left);
    // The caret is between b and c, so the text becomes "abxc" and the handler makes it "ab*c".
    // The caret must stay behind the star for y to give "ab*yc".
    type("x");
    type("y");
    EXPECT_EQ(input->text(), "ab*yc");
    EXPECT_EQ(changes, 3);
}

TEST_F(WritingTest, ComposedTextCountsOnlyOnceItIsConfirmed) {
    auto* input = field<InputField>(R"(<input name="field" size="600,60" text="a"/>)");
    int changes = 0;
    input->onChanged.add([&] { ++changes; });
    input->focus();
    type("ming", true);
    EXPECT_EQ(input->text(), "a");
    EXPECT_EQ(ShownRuns::shown(input), "aming");
    // While a composition is open, these keys belong to the input method. Enter must not end the
    // input, and Backspace must not delete the "a".
    pressKey(engine::Key::Enter);
    pressKey(engine::Key::Backspace);
    EXPECT_TRUE(input->focused()) << "the input must keep the focus while the input method uses the keys";
    // An empty composition removes "ming" from the display; the confirmed character then counts as
    // the one change.
    type("", true);
    type("名");
    EXPECT_EQ(input->text(), "a名");
    EXPECT_EQ(changes, 1);
}

TEST_F(WritingTest, AFieldThatIsHiddenOrRemovedLosesTheFocus) {
    const struct {
        const char* label;
        void (*act)(InputField*);
        int focusLosses;
    } cases[] = {
        {"hidden", [](InputField* input) { input->setVisible(false); }, 1},
        {"its window closed", [](InputField* input) { input->parent()->removeFromParent(); }, 1},
        {"disposed", [](InputField* input) { input->parent()->dispose(); }, 1},
        {"another one tapped", [](InputField* input) { input->parent()->child<InputField>("other")->focus(); }, 1},
    };
    for (const auto& one : cases) {
        auto* input = field<InputField>(R"(<input name="field" size="600,60"/><input name="other" size="9,9"/>)");
        // Turns false once the field is gone, so the disposed field can be tested without using a
        // dangling pointer.
        const engine::Ref<InputField> still = input;
        int focusLosses = 0;
        input->onFocusLost.add([&] { ++focusLosses; });
        input->focus();
        type("a");
        one.act(input);
        EXPECT_FALSE(still && still->focused()) << one.label;
        EXPECT_EQ(focusLosses, one.focusLosses) << one.label;
        // The keyboard must be in use exactly while some field has the focus, as in the case where
        // the other field takes it over.
        EXPECT_EQ(Device::isTyping(), InputField::focusedField() != nullptr) << one.label;
        // Must not reach the field that lost the focus.
        type("b");
        if (still) {
            EXPECT_EQ(still->text(), "a") << one.label;
        }
        // Gives up the focus that the other field took, so it doesn't outlast this case.
        if (InputField* other = InputField::focusedField()) other->unfocus();
    }
}
