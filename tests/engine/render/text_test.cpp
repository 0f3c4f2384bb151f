#include "engine/render/text.h"

#include "tests/engine/render/drawing.h"

using engine::Canvas;
using engine::Color;
using engine::TextAlign;
using engine::TextBlock;
using engine::TextRun;
using engine::TextStyle;

namespace {

TextBlock block(const std::string& text, float size, float wrap = 0, TextAlign align = TextAlign::Left) {
    TextStyle style;
    style.size = size;
    style.color = {};
    TextBlock made;
    made.set({{text, style}}, wrap, align);
    return made;
}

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

TEST_F(DrawingTest, LinesBreakWhereReadersExpectIt) {
    struct Case {
        const char* text;
        float wrap;
        std::vector<std::string> lines;
    };
    const Case cases[] = {
        {"one two three", 90, {"one two ", "three"}},
        {"a\nb\n", 0, {"a\n", "b\n", ""}},
        {"欢迎来到棋盘", 65, {"欢迎来", "到棋盘"}},
        {"欢迎来，到棋", 65, {"欢迎", "来，到", "棋"}},  // no comma at a line's start
        {"unbreakable", 60, {"unbre", "akabl", "e"}},
        {"", 50, {""}},
    };
    for (const Case& one : cases) EXPECT_EQ(linesOf(block(one.text, 20, one.wrap)), one.lines) << one.text;
}

TEST_F(DrawingTest, InkStandsWhereTheExtentsSay) {
    for (const char* text : {"Hm", "棋盘", "∞", "Ж", "É"}) {
        const TextBlock one = block(text, 30);
        EXPECT_GT(one.width(), 10) << text;
        EXPECT_LT(one.height(), 50) << text;
        draw([&](Canvas& canvas) { canvas.text(one, {10, 20}); });
        const engine::Rect area{10, 20, one.width() + 1, one.height() + 1};
        EXPECT_GT(countLit(area), 40) << text;
        EXPECT_EQ(countLit(area), countLit({0, 0, 100, 100})) << text;
    }
    const TextBlock right = block("i", 30, 90, TextAlign::Right);
    draw([&](Canvas& canvas) { canvas.text(right, {0, 20}); });
    EXPECT_EQ(countLit({0, 0, 75, 100}), 0);
    EXPECT_GT(countLit({75, 0, 16, 100}), 0);
}

TEST_F(DrawingTest, OutlinesSurroundLettersAndShadowsMoveThem) {
    TextRun run{"l", {}};
    run.style.size = 60;
    run.style.color = Color::rgb(0x00ff00);
    run.style.outline = 5;
    run.style.outlineColor = Color::rgb(0xff0000);
    run.style.shadowOffset = {30, 0};
    run.style.shadowColor = Color::rgb(0x0000ff);
    TextBlock one;
    one.set({run}, 0, TextAlign::Left);
    draw([&](Canvas& canvas) { canvas.text(one, {20, 10}); });
    std::string seen;
    for (int x = 0; x < 100; ++x) {
        const uint32_t color = at(x, 45);
        const char letter = color == 0xff0000 ? 'r' : color == 0x00ff00 ? 'g' : color == 0x0000ff ? 'b' : 0;
        if (letter && (seen.empty() || seen.back() != letter)) seen += letter;
    }
    EXPECT_EQ(seen, "rgrb");
}

TEST_F(DrawingTest, TheLanguagePicksChineseShapes) {
    const auto shape = [&](const char* language) {
        engine::Fonts::setLanguage(language);
        const TextBlock one = block("骨", 80);
        draw([&](Canvas& canvas) { canvas.text(one, {10, 0}); });
        std::vector<uint32_t> pixels;
        for (int i = 0; i < 100 * 100; ++i) pixels.push_back(at(i % 100, i / 100));
        return pixels;
    };
    const auto simplified = shape("zh-Hans"), traditional = shape("zh-Hant"), again = shape("zh-CN");
    EXPECT_NE(simplified, traditional);
    EXPECT_EQ(simplified, again);
}

TEST_F(DrawingTest, CaretsAndTouchesFindTheirCharacter) {
    const TextBlock one = block("fi棋\nab", 20);
    float before = -1;
    for (const int byte : {0, 1, 2, 5}) {
        const engine::Vec2 caret = one.caretAt(byte);
        EXPECT_GT(caret.x, before);
        EXPECT_EQ(caret.y, 0);
        EXPECT_EQ(one.byteAt({caret.x + 1, 5}), byte);
        before = caret.x;
    }
    EXPECT_EQ(one.caretAt(6), (engine::Vec2{0, one.lines()[1].y}));
    EXPECT_EQ(one.byteAt({500, 5}), 5);
    EXPECT_EQ(one.byteAt({500, 500}), 8);
    EXPECT_EQ(one.caretAt(8).x, one.lines()[1].width);

    TextBlock linked;
    TextRun plain{"go ", {}}, link{"there", {}, "town"};
    linked.set({plain, link}, 0, TextAlign::Left);
    EXPECT_EQ(linked.runAt({linked.width() - 2, 10}), 1);
    EXPECT_EQ(linked.runAt({2, 10}), 0);
    EXPECT_EQ(linked.runAt({linked.width() + 5, 10}), -1);
}

TEST_F(DrawingTest, PicturesStandInTheLine) {
    write("atlas/Inline.atlas", "gem 0 0 0 10 10 10 10\n");
    draw([](Canvas& canvas) { canvas.rectangle({0, 0, 100, 100}, Color::rgb(0x00ff00)); });
    ASSERT_TRUE(Canvas::inst().save(folder + "/atlas/Inline_0.png"));
    TextRun text{"a", {}}, gem;
    text.style.size = gem.style.size = 20;
    text.style.color = {};
    gem.picture = "ui://Inline/gem";
    gem.pictureWidth = gem.pictureHeight = 30;
    TextBlock one;
    one.set({text, gem, text}, 0, TextAlign::Left);
    EXPECT_GE(one.height(), 30);
    EXPECT_NEAR(one.width(), 30 + 2 * block("a", 20).width(), 0.1f);
    draw([&](Canvas& canvas) { canvas.text(one, {0, 0}); });
    EXPECT_EQ(at(static_cast<int>(one.width() / 2), static_cast<int>(one.height() / 2)), 0x00ff00u);
    engine::Pictures::unloadPackage("Inline");
}

TEST_F(DrawingTest, BrokenTextStaysHarmless) {
    for (const char* text : {"\xff\xfe", "a\xe6\xa3", "\xc0", "\r\n\t", "\xf0\x9f\x98\x80"}) {
        const TextBlock one = block(text, 20, 50);
        draw([&](Canvas& canvas) { canvas.text(one, {0, 0}); });
        for (const TextBlock::Glyph& glyph : one.glyphs()) EXPECT_LT(glyph.byte, static_cast<int>(strlen(text)));
    }
    // Letters that no font has don't turn the others round.
    const TextBlock mixed = block("مر Pip", 20);
    EXPECT_TRUE(std::ranges::is_sorted(mixed.glyphs(), {}, &TextBlock::Glyph::byte));
}

// More characters than the atlas holds: earlier ones of the same frame stay right, and come back later.
TEST_F(DrawingTest, TheGlyphAtlasStartsAgainWhenItIsFull) {
    const TextBlock first = block("棋", 40);
    draw([&](Canvas& canvas) { canvas.text(first, {0, 0}); });
    const int ink = countLit({0, 0, 50, 50});
    draw([&](Canvas& canvas) {
        canvas.text(first, {0, 0});
        for (int row = 0; row < 20; ++row) {
            std::string many;
            for (int i = 0; i < 100; ++i) {
                const int c = 0x4e00 + row * 100 + i;
                many += {static_cast<char>(0xe0 | c >> 12), static_cast<char>(0x80 | (c >> 6 & 63)),
                         static_cast<char>(0x80 | (c & 63))};
            }
            canvas.text(block(many, 1), {0, 90});
        }
        canvas.text(first, {50, 0});
    });
    EXPECT_EQ(countLit({0, 0, 50, 50}), ink);
    EXPECT_EQ(countLit({50, 0, 50, 50}), ink);
}

}  // namespace
