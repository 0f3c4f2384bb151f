/*
 * Lays out texts as blocks of lines and glyphs, and checks both the layout and the drawn pixels.
 * Line breaks, carets and touches are checked through byte offsets into the UTF-8 text, which
 * differ from character counts as soon as a character takes several bytes. Drawing is checked by
 * counting lit pixels or sampling colours, so the tests don't depend on exact letter shapes. The
 * last test fills the glyph atlas, which all texts share.
 */
#include "engine/render/text.h"

#include "tests/engine/render/drawing_test.h"

using engine::Canvas;
using engine::Color;
using engine::TextAlign;
using engine::TextBlock;
using engine::TextRun;
using engine::TextStyle;

namespace {

TextBlock makeBlock(const std::string& text, float size, float wrap = 0, TextAlign align = TextAlign::Left) {
    TextStyle style;
    style.size = size;
    style.color = {};
    TextBlock result;
    result.set({{text, style}}, wrap, align);
    return result;
}

// Cuts the text of the first run at the byte of each line's first glyph, so it suits only blocks
// with a single run. A line keeps its trailing space or newline, as in "one two ". A line without
// glyphs counts as starting at the end of the text, which fits the empty line after a final
// newline: the last line of "a\nb\n" is substr(4, 0).
std::vector<std::string> linesOf(const TextBlock& block) {
    std::vector<std::string> result;
    const std::string& text = block.runs()[0].text;
    for (size_t i = 0; i < block.lines().size(); ++i) {
        const auto start = [&](size_t line) {
            const TextBlock::Line& one = block.lines()[line];
            return one.glyphCount ? block.glyphs()[static_cast<size_t>(one.firstGlyph)].byte
                                  : static_cast<int>(text.size());
        };
        const int from = start(i), to = i + 1 < block.lines().size() ? start(i + 1) : static_cast<int>(text.size());
        result.push_back(text.substr(static_cast<size_t>(from), static_cast<size_t>(to - from)));
    }
    return result;
}

TEST_F(DrawingTest, LinesBreakBetweenWordsOrCharacters) {
    struct Case {
        const char* text;
        float wrap;
        std::vector<std::string> lines;
    };
    // At size 20, three Chinese characters take about 60 of the 65 units. With the comma in fourth
    // place, the third character has to move down with it. A word that is wider than the line is
    // cut between its letters. An empty text still has one line.
    const Case cases[] = {
        {"one two three", 90, {"one two ", "three"}},
        {"a\nb\n", 0, {"a\n", "b\n", ""}},
        {"欢迎来到棋盘", 65, {"欢迎来", "到棋盘"}},
        {"欢迎来，到棋", 65, {"欢迎", "来，到", "棋"}},  // a line can't begin with a comma
        {"unbreakable", 60, {"unbre", "akabl", "e"}},
        {"", 50, {""}},
    };
    for (const Case& one : cases) EXPECT_EQ(linesOf(makeBlock(one.text, 20, one.wrap)), one.lines) << one.text;
}

TEST_F(DrawingTest, GlyphsStayWithinTheMeasuredSize) {
    for (const char* text : {"Hm", "棋盘", "∞", "Ж", "É"}) {
        const TextBlock one = makeBlock(text, 30);
        EXPECT_GT(one.width(), 10) << text;
        EXPECT_LT(one.height(), 50) << text;
        draw([&](Canvas& canvas) { canvas.text(one, {10, 20}); });
        const engine::Rect area{10, 20, one.width() + 1, one.height() + 1};
        EXPECT_GT(countLit(area), 40) << text;
        // Equal counts mean that no pixel is lit outside the measured area.
        EXPECT_EQ(countLit(area), countLit({0, 0, 100, 100})) << text;
    }
    const TextBlock right = makeBlock("i", 30, 90, TextAlign::Right);
    draw([&](Canvas& canvas) { canvas.text(right, {0, 20}); });
    // With a width of 90 and right alignment, the narrow letter has to end near column 90, so
    // everything left of column 75 stays black.
    EXPECT_EQ(countLit({0, 0, 75, 100}), 0);
    EXPECT_GT(countLit({75, 0, 16, 100}), 0);
}

TEST_F(DrawingTest, OutlinesSurroundLetters) {
    TextRun run{"l", {}};
    run.style.size = 60;
    run.style.color = Color::rgb(0x00ff00);
    run.style.outline = 5;
    run.style.outlineColor = Color::rgb(0xff0000);
    TextBlock one;
    one.set({run}, 0, TextAlign::Left);
    draw([&](Canvas& canvas) { canvas.text(one, {20, 10}); });
    std::string colors;
    for (int x = 0; x < 100; ++x) {
        const uint32_t color = colorAt(x, 45);
        // Only the two pure colours count, so blended pixels at the edges are skipped. Neighbours
        // of the same colour add one letter together. A row through the "l" thus reads outline,
        // letter, outline.
        const char letter = color == 0xff0000 ? 'r' : color == 0x00ff00 ? 'g' : 0;
        if (letter && (colors.empty() || colors.back() != letter)) colors += letter;
    }
    EXPECT_EQ(colors, "rgr");
}

TEST_F(DrawingTest, TheLanguageSelectsTheShapesOfChineseCharacters) {
    const auto shape = [&](const char* language) {
        engine::Fonts::setLanguage(language);
        const TextBlock one = makeBlock("骨", 80);
        draw([&](Canvas& canvas) { canvas.text(one, {10, 0}); });
        std::vector<uint32_t> pixels;
        for (int i = 0; i < 100 * 100; ++i) pixels.push_back(colorAt(i % 100, i / 100));
        return pixels;
    };
    // The third shape shows that zh-CN selects the same characters as zh-Hans. It also shows that
    // the difference between the first two doesn't come from drawing twice.
    const auto simplified = shape("zh-Hans"), traditional = shape("zh-Hant"), again = shape("zh-CN");
    EXPECT_NE(simplified, traditional);
    EXPECT_EQ(simplified, again);
}

TEST_F(DrawingTest, CaretPositionsAndTouchesMatchCharacters) {
    const TextBlock one = makeBlock("fi棋\nab", 20);
    float before = -1;
    // The offsets are 0 for f, 1 for i, 2 to 4 for the Chinese character, 5 for the newline and 6
    // for a. The text ends at 8. Each caret has to be further right than the last, so f and i need
    // separate positions even if a font joins them.
    for (const int byte : {0, 1, 2, 5}) {
        const engine::Vec2 caret = one.caretAt(byte);
        EXPECT_GT(caret.x, before);
        EXPECT_EQ(caret.y, 0);
        EXPECT_EQ(one.byteAt({caret.x + 1, 5}), byte);
        before = caret.x;
    }
    EXPECT_EQ(one.caretAt(6), (engine::Vec2{0, one.lines()[1].y}));
    // A touch to the right of a line gives the end of that line, before its newline. A touch below
    // the last line gives the end of the text.
    EXPECT_EQ(one.byteAt({500, 5}), 5);
    EXPECT_EQ(one.byteAt({500, 500}), 8);
    EXPECT_EQ(one.caretAt(8).x, one.lines()[1].width);

    TextBlock linked;
    TextRun plain{"go ", {}}, link{"there", {}, "town"};
    linked.set({plain, link}, 0, TextAlign::Left);
    EXPECT_EQ(linked.runAt({linked.width() - 2, 10}), 1);
    EXPECT_EQ(linked.runAt({2, 10}), 0);
    // Beside the text there is no run, so a touch there must not count as one on the last run.
    EXPECT_EQ(linked.runAt({linked.width() + 5, 10}), -1);
}

TEST_F(DrawingTest, PicturesAreLaidOutWithinTheLine) {
    write("atlas/Inline.atlas", "gem 0 0 0 10 10 10 10\n");
    draw([](Canvas& canvas) { canvas.rectangle({0, 0, 100, 100}, Color::rgb(0x00ff00)); });
    // The frame that was just drawn becomes the page of the atlas, so drawing has to come before
    // save().
    ASSERT_TRUE(Canvas::inst().save(folder + "/atlas/Inline_0.png"));
    TextRun text{"a", {}}, gem;
    text.style.size = gem.style.size = 20;
    text.style.color = {};
    gem.picture = "ui://Inline/gem";
    gem.pictureWidth = gem.pictureHeight = 30;
    TextBlock one;
    one.set({text, gem, text}, 0, TextAlign::Left);
    EXPECT_GE(one.height(), 30);
    // The picture takes its own width of 30 between the two letters. The middle of the block
    // therefore lies inside it and has to be green.
    EXPECT_NEAR(one.width(), 30 + 2 * makeBlock("a", 20).width(), 0.1f);
    draw([&](Canvas& canvas) { canvas.text(one, {0, 0}); });
    EXPECT_EQ(colorAt(static_cast<int>(one.width() / 2), static_cast<int>(one.height() / 2)), 0x00ff00u);
    engine::Pictures::unloadPackage("Inline");
}

TEST_F(DrawingTest, InvalidUtf8IsDrawnWithoutHarm) {
    // These are invalid bytes, a three-byte character that is cut short, another invalid byte,
    // control characters and a valid character of four bytes.
    for (const char* text : {"\xff\xfe", "a\xe6\xa3", "\xc0", "\r\n\t", "\xf0\x9f\x98\x80"}) {
        const TextBlock one = makeBlock(text, 20, 50);
        draw([&](Canvas& canvas) { canvas.text(one, {0, 0}); });
        for (const TextBlock::Glyph& glyph : one.glyphs()) EXPECT_LT(glyph.byte, static_cast<int>(strlen(text)));
    }
    // Characters that no font contains must not reverse the order of the others.
    const TextBlock mixed = makeBlock("مر Pip", 20);
    EXPECT_TRUE(std::ranges::is_sorted(mixed.glyphs(), {}, &TextBlock::Glyph::byte));
}

// Draws more characters than the glyph atlas holds. Old and new ones must look right in each frame.
TEST_F(DrawingTest, AFullGlyphAtlasIsRefilled) {
    // This is U+68CB. The loop draws U+4E00 to U+55CF, so it never draws this character itself,
    // and a refilled atlas has to provide it again.
    const TextBlock first = makeBlock("棋", 40);
    int ink = 0;
    for (int row = 0; row < 20; ++row) {
        std::string many;
        for (int i = 0; i < 100; ++i) {
            const int c = 0x4e00 + row * 100 + i;
            many += {static_cast<char>(0xe0 | c >> 12), static_cast<char>(0x80 | (c >> 6 & 63)),
                     static_cast<char>(0x80 | (c & 63))};
        }
        draw([&](Canvas& canvas) {
            canvas.text(first, {0, 0});
            canvas.text(makeBlock(many, 40), {0, 50});
        });
        // The first frame gives the reference. A different count in a later frame would mean that
        // the glyph was lost or overwritten.
        if (row == 0) ink = countLit({0, 0, 50, 50});
        EXPECT_EQ(countLit({0, 0, 50, 50}), ink) << row;
        EXPECT_GT(countLit({0, 50, 100, 50}), 300) << row;
    }
}

}  // namespace
