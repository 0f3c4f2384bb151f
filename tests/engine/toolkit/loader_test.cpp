/*
 * Checks how a loader places a picture in its box, what it does with pictures that arrive late,
 * and how it lets go of a component that it has loaded. SlowLoader starts no loading by itself: it
 * notes the requested address, and the test delivers the picture later, in any order it likes.
 * LoaderTest draws the result and counts pixels, while the last test loads components from a
 * package.
 */
#include "engine/toolkit/layout.h"
#include "engine/toolkit/ui.h"
#include "tests/engine/render/drawing_test.h"
#include "tests/engine/toolkit/toolkit_test.h"

using engine::Picture;

namespace {

// A loader whose pictures arrive when the test calls finishLoading().
class SlowLoader : public ui::Loader {
  public:
    void finishLoading(const std::string& url, std::shared_ptr<const Picture> picture) {
        onExternalLoadSuccess(std::move(picture), url);
    }
    void LoadExternal() override { requestedUrls += url() + " "; }
    // Only counts, so that a test can see when the loader gives a picture back.
    void FreeExternal(std::shared_ptr<const Picture> picture) override { ++freed; }
    std::string requestedUrls;
    int freed = 0;
};

class LoaderTest : public DrawingTest {
  protected:
    LoaderTest() : loader(new SlowLoader) {}
    ~LoaderTest() override {
        // The loader has no parent that would dispose of it. Disposed objects are freed in the
        // next step, so nothing is left for another test.
        loader->dispose();
        engine::Object::freeDestroyed();
    }
    void applyAttributes(const std::string& attributes) {
        std::string fault;
        loader->setup(*engine::LayoutElement::parse("<loader " + attributes + "/>", "test", fault));
    }
    // Gives ten rows of 20 pixels. Only the first character of the color is used.
    std::shared_ptr<const Picture> makeRectangle(const char* color) {
        const std::string row(20, *color);
        return std::make_shared<const Picture>(makePicture({row, row, row, row, row, row, row, row, row, row}));
    }
    void show() {
        draw([this](engine::Canvas& canvas) { ui::Root::drawWidget(loader, canvas, {}); });
    }
    SlowLoader* loader;
};

TEST_F(LoaderTest, FitsPicturesIntoItsBox) {
    // A picture of 20 x 10 in a box of 40 x 40 at 10,10.
    const struct {
        const char* attributes;
        engine::Rect shown;
    } cases[] = {
        {"", {10, 20, 40, 20}},
        {"fit=\"none\"", {20, 25, 20, 10}},
        {"fit=\"none\" align=\"right\" valign=\"top\"", {30, 10, 20, 10}},
        {"fit=\"fill\"", {10, 10, 40, 40}},
        {"fit=\"stretch\"", {10, 10, 40, 40}},
        {"fit=\"width\" valign=\"bottom\"", {10, 30, 40, 20}},
        {"fit=\"height\" align=\"left\"", {10, 10, 80, 40}},
        {"fit=\"size\"", {10, 10, 20, 10}},
    };
    for (const auto& one : cases) {
        applyAttributes(std::string("at=\"10,10\" size=\"40,40\" ") + one.attributes);
        loader->setUrl("wide");
        loader->finishLoading("wide", makeRectangle("r"));
        show();
        EXPECT_EQ(countLit(one.shown), static_cast<int>(one.shown.width * one.shown.height)) << one.attributes;
        // The first count shows that the expected area is filled, and this one that nothing is lit
        // outside it.
        EXPECT_EQ(countLit({0, 0, 100, 100}), static_cast<int>(one.shown.width * one.shown.height)) << one.attributes;
        // The address is cleared because the next case sets the same one and needs a new load.
        loader->setUrl("");
    }
}

TEST_F(LoaderTest, DiscardsPicturesOfAnOldAddress) {
    applyAttributes("size=\"100,100\" fit=\"stretch\"");
    loader->setUrl("old");
    loader->setUrl("new");
    loader->finishLoading("new", makeRectangle("g"));
    // The answer to the first request comes last. It must be freed at once and leave the green
    // picture on screen.
    loader->finishLoading("old", makeRectangle("r"));
    EXPECT_EQ(loader->requestedUrls, "old new ");
    EXPECT_EQ(loader->freed, 1);
    show();
    EXPECT_EQ(colorAt(50, 50), 0x00ff00u);

    loader->setUrl("");
    EXPECT_EQ(loader->freed, 2);
    // This picture arrives after the address was cleared, so it must not appear either.
    loader->finishLoading("new", makeRectangle("r"));
    show();
    EXPECT_EQ(countLit({0, 0, 100, 100}), 0);
}

using LoadedComponentTest = ToolkitTest;

TEST_F(LoadedComponentTest, MayBeDestroyedOrMovedToAnotherParent) {
    write("Inner", R"(<component id="in" size="20,20"/>)");
    ui::Component* holder = build(R"(
        <component id="out" size="100,100">
          <loader name="ended" size="50,50" url="ui://Test/Inner"/><loader name="moved" size="50,50" url="ui://Test/Inner"/>
        </component>)");
    auto *ended = holder->child<ui::Loader>("ended"), *moved = holder->child<ui::Loader>("moved");
    // One component is destroyed and the other taken away, both behind their loader's back. Each
    // loader must forget its component, so that a later resize or new address doesn't touch it.
    ended->component()->destroy();
    ui::Component* taken = moved->component();
    holder->addChild(taken);
    runFrames(1);
    for (ui::Loader* one : {ended, moved}) {
        EXPECT_EQ(one->component(), nullptr);
        one->setSize(80, 80);
        one->setUrl("");
    }
    EXPECT_EQ(taken->parent(), holder);
}

}  // namespace
