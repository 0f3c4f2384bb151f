/*
 * Builds progress bars and sliders from small XML components and checks how a value becomes the
 * size or place of a part, and how tweens and direct changes of the value affect each other.
 * makeBar writes the bar's component first, because the outer component that build() creates
 * refers to it by name.
 */
#include "tests/engine/toolkit/toolkit_test.h"

class BarsTest : public ToolkitTest {
  protected:
    template <class T>
    T* makeBar(const std::string& attributes, const std::string& children, const std::string& barAttributes = {}) {
        write("Bar", "<component id=\"bar1\" " + attributes + ">" + children + "</component>");
        return build("<component id=\"hold\" size=\"900,900\"><progressbar name=\"bar\" component=\"Test/Bar\" " +
                     barAttributes + "/></component>")
            ->template child<T>("bar");
    }
};

TEST_F(BarsTest, ABarsLengthShowsItsValue) {
    // The filled part is the value's share of 400 x 30. At 25 of 100, "bar" is 100 wide, and
    // reversed it starts at 10 + 400 - 100 = 310. "bar_v" fills upwards: 40% of 30 is 12, so it
    // starts at 5 + 30 - 12 = 23, and reversed it starts at the top. A value below the minimum
    // gives width 0.
    const struct {
        const char *attributes, *bar;
        double value;
        engine::Rect filled;
        const char* title;
    } cases[] = {
        {"", "bar", 25, {10, 5, 100, 30}, "25%"},
        {"reverse=\"yes\"", "bar", 25, {310, 5, 100, 30}, "25%"},
        {"title-shows=\"value\"", "bar", 50, {10, 5, 200, 30}, "50/100"},
        {"title-shows=\"none\"", "bar", -5, {10, 5, 0, 30}, ""},
        {"", "bar_v", 40, {10, 23, 400, 12}, "40%"},
        {"reverse=\"yes\"", "bar_v", 40, {10, 5, 400, 12}, "40%"},
    };
    for (const auto& one : cases) {
        auto* bar = makeBar<ui::ProgressBar>(std::string(R"(kind="progressbar" size="420,40" )") + one.attributes,
                                             std::string("<graph name=\"") + one.bar +
                                                 R"(" at="10,5" size="400,30"/><text name="title" size="420,40"/>)");
        bar->setValue(one.value);
        const ui::Widget* part = bar->child(one.bar);
        EXPECT_EQ((engine::Rect{part->x(), part->y(), part->width(), part->height()}), one.filled)
            << one.bar << one.attributes;
        EXPECT_EQ(bar->text(), one.title);
    }
}

TEST_F(BarsTest, SettingAValueStopsItsAnimation) {
    auto* bar = makeBar<ui::ProgressBar>(R"(kind="progressbar" size="420,40")", R"(<graph name="bar" size="400,30"/>)",
                                         R"(max="200" value="0")");
    double last = -1;
    bool done = false;
    bar->tweenValue(
        100, 0.4, [&](double value) { last = value; }, [&] { done = true; });
    // Ten frames of 0.02 s are half of the 0.4 s, so about 50 of 100 is reached.
    runFrames(10);
    EXPECT_NEAR(last, 50, 6);
    EXPECT_EQ(last, bar->shownValue());
    bar->tweenValue(0, 0.4);
    EXPECT_NEAR(bar->shownValue(), last, 0.01) << "a new tween must start from the shown value";
    bar->setValue(150);
    // Longer than either tween, so one that was still running would have changed the value and
    // called done.
    runFrames(40);
    EXPECT_EQ(bar->shownValue(), 150);
    EXPECT_FALSE(done);
    EXPECT_EQ(bar->child("bar")->width(), 300);
    // The bar becomes 200 narrower, and so does the full length of its part: 400 - 200 = 200. With
    // 150 of 200 that gives 150.
    bar->setWidth(220);
    EXPECT_EQ(bar->child("bar")->width(), 150);
}

TEST_F(BarsTest, ASlidersGripIsAtItsValue) {
    auto* slider =
        makeBar<ui::Slider>(R"(kind="slider" size="420,40")",
                            R"(<graph name="bar" at="10,0" size="400,30"/><graph name="grip" size="20,40"/>)",
                            R"(min="50" max="150" value="75")");
    // 75 is a quarter of the way from 50 to 150, and a quarter of 400 is 100.
    EXPECT_EQ(slider->child("grip")->x(), 100);
    slider->setValue(900);
    // The slider keeps a value beyond its maximum, but the grip stops at the end of the bar.
    EXPECT_EQ(slider->value(), 900);
    EXPECT_EQ(slider->child("grip")->x(), 400);
}
