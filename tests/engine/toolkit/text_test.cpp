/*
 * Checks what text fields show and measure, how they type out, which characters an input takes,
 * and how a progress bar follows its value. The tests build one element with field(), change it
 * and read the result, at once where no frame may be needed and after runFrames() where input or
 * time is involved. Expected values come from the sizes and limits in the layout strings, so both
 * must be changed together.
 */
#include "engine/device/device.h"
#include "tests/engine/toolkit/toolkit_test.h"

using ui::InputField;
using ui::TextField;

class TextTest : public ToolkitTest {
  protected:
    template <class T>
    T* field(const std::string& element) {
        // The element must be named "field" to be found here.
        return build("<component id=\"hold\" size=\"1000,600\">" + element + "</component>")
            ->template child<T>("field");
    }
};

// Reads the text that a field shows, without its markup.
class ShownText : public TextField {
  public:
    static std::string of(const TextField* field) {
        std::string all;
        // The member is named through the derived class because TextField protects it; the pointer
        // then works on any TextField.
        for (const engine::TextRun& run : (field->*&ShownText::runs)()) all += run.text;
        return all;
    }
};

TEST_F(TextTest, EscapedTextOfPlayersIsNoTemplateAndNoMarkup) {
    // A placeholder without a default becomes empty, and one in a field that is no template stays
    // as typed. A tag that is never closed, such as "[b]", and a lone brace are shown as they are.
    const struct {
        const char *attributes, *text, *shown;
    } cases[] = {
        {"template=\"yes\"", "Hello {name=friend}!", "Hello friend!"},
        {"template=\"yes\"", "Hello {name}!", "Hello !"},
        {"", "Hello {name=friend}!", "Hello {name=friend}!"},
        {"markup=\"yes\"", "[color=#ff0000]red[/color] [b]", "red [b]"},
        {"", "[color=#ff0000]red[/color]", "[color=#ff0000]red[/color]"},
        {"template=\"yes\"", "open { brace", "open { brace"},
    };
    for (const auto& one : cases) {
        auto* text = field<TextField>("<text name=\"field\" size=\"900,100\" " + std::string(one.attributes) + "/>");
        text->setText(one.text);
        EXPECT_EQ(ShownText::of(text), one.shown) << one.text;
    }
    auto* text = field<TextField>("<text name=\"field\" size=\"900,100\" template=\"yes\" markup=\"yes\"/>");
    const std::string textOfPlayer = "{name=x}[color=#000000]<b>&";
    text->setText("By " + ui::escapeMarkup(textOfPlayer));
    EXPECT_EQ(ShownText::of(text), "By " + textOfPlayer);
    text->setText("By {who=}");
    // Escaped text must stay literal when it comes in through a variable, too, not just through
    // setText().
    text->setVar("who", ui::escapeMarkup(textOfPlayer))->applyVars();
    EXPECT_EQ(ShownText::of(text), "By " + textOfPlayer);
    // No applyVars() here: setText() itself uses the values set before.
    text->setVar("who", "Ann")->setText("By {who=}");
    EXPECT_EQ(ShownText::of(text), "By Ann");
}

TEST_F(TextTest, SizesAreCorrectRightAfterSetText) {
    auto* text = field<TextField>(R"(<text name="field" font-size="40" autosize="both" text="Hi"/>)");
    const float narrow = text->width();
    EXPECT_GT(narrow, 20);
    // No frame runs between the new text and the check, so the size must be up to date on return.
    text->setText("Hi there");
    EXPECT_GT(text->width(), narrow * 2);

    text = field<TextField>(R"(<text name="field" size="200,10" font-size="40" autosize="height"/>)");
    text->setText("One two three four five six");
    // With a fixed width the text wraps, and the height must grow from 10 to hold the lines.
    EXPECT_EQ(text->width(), 200);
    EXPECT_GT(text->height(), 140);

    text = field<TextField>(R"(<text name="field" size="200,60" font-size="40"/>)");
    text->setText("One two three four five six seven eight");
    // Without autosize the box keeps its height and the letters get smaller instead.
    EXPECT_EQ(text->height(), 60);
    EXPECT_LE(text->textHeight(), 62) << "the text must shrink until it fits";
}

TEST_F(TextTest, TypesOutLetterByLetter) {
    auto* text = field<TextField>(R"(<text name="field" size="600,60" text="abcdef"/>)");
    int done = 0;
    // The time is per letter: six letters take about 0.6 s, so after 15 frames, or 0.3 s, the
    // field is still typing.
    text->typeOut(0.1, [&] { ++done; });
    runFrames(15);
    EXPECT_TRUE(text->isTyping());
    // Adds 10 instead of 1, so that the sum tells which callbacks ran: 11 would mean both.
    text->typeOut(0.1, [&] { done += 10; });
    runFrames(40);
    EXPECT_FALSE(text->isTyping());
    EXPECT_EQ(done, 10) << "a new start must drop the earlier callback";
}

TEST_F(TextTest, LinksCanBeTappedAndOtherTagsAreHidden) {
    auto* text = field<ui::RichTextField>(R"(<richtext name="field" size="600,60" font-size="40"/>)");
    text->setText("<a href='http://example.org/x'>wide link</a><div> and text</div>");
    EXPECT_EQ(ShownText::of(text), "wide link and text");
    std::string target;
    int clicks = 0;
    text->onLink.add([&](const std::string& link) { target = link; });
    text->onClick.add([&] { ++clicks; });
    tapAt(30, 20);
    EXPECT_EQ(target, "http://example.org/x");
    // Cleared so that the next check can't pass or fail because of the first tap.
    target.clear();
    tapAt(580, 20);
    EXPECT_EQ(target, "");
    // Both taps raise onClick, whether or not they hit a link.
    EXPECT_EQ(clicks, 2);
}

// Runs no frame, so a test can send several keys and have them handled in order within one frame.
static void pressKey(engine::Key key) {
    engine::Device::sendKey({key});
}

TEST_F(TextTest, InputAcceptsOnlyAllowedCharactersUpToItsLength) {
    auto* input =
        field<InputField>(R"(<input name="field" size="600,60" max-length="5" restrict="[0-9a-z]" prompt="here"/>)");
    int changes = 0, focusLosses = 0;
    input->onChanged.add([&] { ++changes; });
    input->onFocusLost.add([&] { ++focusLosses; });
    input->setText("x");
    EXPECT_EQ(changes, 0) << "only edits by the player may raise onChanged";
    input->setText("");

    // The field has no focus yet, so this text must be dropped.
    engine::Device::sendText({"lost"});
    runFrames(1);
    EXPECT_EQ(input->text(), "");
    tapAt(20, 20);
    ASSERT_TRUE(input->focused());
    // B and the hyphen don't match the pattern and are left out one by one; the rest of the text
    // is kept.
    engine::Device::sendText({"aB1-2"});
    runFrames(1);
    EXPECT_EQ(input->text(), "a12");
    // Two characters have room after "a12", so 5, 6 and 7 are cut off.
    engine::Device::sendText({"34567"});
    runFrames(1);
    EXPECT_EQ(input->text(), "a1234");
    pressKey(engine::Key::Home);
    pressKey(engine::Key::Delete);
    pressKey(engine::Key::End);
    pressKey(engine::Key::Backspace);
    runFrames(1);
    EXPECT_EQ(input->text(), "123");
    // Two texts, one Delete and one Backspace; Home and End change nothing.
    EXPECT_EQ(changes, 4);
    pressKey(engine::Key::Enter);
    runFrames(1);
    EXPECT_FALSE(input->focused());
    EXPECT_EQ(focusLosses, 1);
}

TEST_F(TextTest, MaximumLengthCountsUtf16Units) {
    auto* input = field<InputField>(R"(<input name="field" size="600,60" max-length="3"/>)");
    input->focus();
    // The first character takes one unit and the emoji two, which fills the limit of three.
    // Backspace must then remove both units of the emoji together.
    engine::Device::sendText({"名😀字"});
    runFrames(1);
    EXPECT_EQ(input->text(), "名😀");
    pressKey(engine::Key::Backspace);
    runFrames(1);
    EXPECT_EQ(input->text(), "名");
}

TEST_F(TextTest, BarsShowTheirValueAtOnce) {
    write("Bar", R"(<component id="bar1" kind="progressbar" size="210,40">
        <image name="bar" at="5,5" size="200,30"/><text name="title" size="210,40"/></component>)");
    auto* bar = field<ui::ProgressBar>(R"(<progressbar name="field" component="Test/Bar" max="50"/>)");
    bar->setValue(25);
    // The part of the width that the full bar leaves free: 210 - 200. At 25 of 50 the bar is half
    // of 200.
    EXPECT_EQ(bar->fullBarInset(), 10);
    EXPECT_EQ(bar->child("bar")->width(), 100);
    EXPECT_EQ(bar->text(), "50%");
    bar->setValue(80);
    // The value may exceed the maximum, but the bar stops at its full width.
    EXPECT_EQ(bar->value(), 80);
    EXPECT_EQ(bar->child("bar")->width(), 200);

    bar->setValue(0);
    bool done = false;
    bar->tweenValue(50, 0.2, {}, [&] { done = true; });
    // The value changes at once, while the shown value follows over 0.2 s, or ten frames. After
    // five frames it must be somewhere in between, and five more than needed run before the end is
    // checked.
    EXPECT_EQ(bar->value(), 50);
    EXPECT_EQ(bar->shownValue(), 0);
    runFrames(5);
    EXPECT_GT(bar->shownValue(), 10);
    EXPECT_LT(bar->shownValue(), 40);
    runFrames(10);
    EXPECT_TRUE(done);
    EXPECT_EQ(bar->shownValue(), 50);
}
