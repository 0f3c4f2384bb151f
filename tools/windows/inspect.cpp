#include "tools/windows/inspect.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <regex>

#include "engine/toolkit/button.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/scroll_pane.h"
#include "engine/toolkit/text_field.h"
#include "engine/toolkit/window.h"

using engine::Rect;
using engine::Vec2;

namespace {

struct TextFieldAccess : ui::TextField {
    static const engine::TextBlock& block(const ui::TextField& field) {
        (field.*(&TextFieldAccess::ensureBlock))();
        return field.*(&TextFieldAccess::m_block);
    }
    static Vec2 textPosition(const ui::TextField& field) { return (field.*(&TextFieldAccess::blockPosition))(); }
};

struct VisibleText {
    const ui::Widget* widget;
    std::string path, text;
    Rect area;
};

std::string quoted(std::string text) {
    std::ranges::replace(text, '\n', '/');
    return "\"" + text.substr(0, 60) + "\"";
}

Rect intersection(const Rect& a, const Rect& b) {
    const float left = std::max(a.x, b.x), top = std::max(a.y, b.y);
    return {left, top, std::min(a.x + a.width, b.x + b.width) - left, std::min(a.y + a.height, b.y + b.height) - top};
}
bool isEmpty(const Rect& area) {
    return area.width <= 0 || area.height <= 0;
}

struct Inspection {
    std::vector<std::string> faults;
    std::vector<VisibleText> texts;
    bool isTop = false;
    Rect screen{0, 0, ui::Root::inst().width(), ui::Root::inst().height()};

    void inspect(const ui::Widget& widget, const std::string& path, Rect view, bool touchable) {
        if (!widget.shown() || widget.alpha() < 0.05f || std::abs(widget.scaleX()) < 0.05f) return;
        if (auto* field = dynamic_cast<const ui::TextField*>(&widget)) inspectText(*field, path, view);
        touchable &= widget.touchable();
        if (auto* button = dynamic_cast<const ui::Button*>(&widget); button && touchable)
            inspectButton(*button, path, view);
        auto* parent = dynamic_cast<const ui::Component*>(&widget);
        if (!parent) return;
        if (parent->scrollPane()) view = intersection(view, parent->localToRoot(parent->localArea()));
        if (isEmpty(view)) return;
        int index = 0;
        for (const ui::Widget* child : parent->children())
            inspect(*child, path + "/" + (child->name.empty() ? std::to_string(index++) : child->name), view,
                    touchable);
    }

    void inspectText(const ui::TextField& field, const std::string& path, const Rect& view) {
        const engine::TextBlock& block = TextFieldAccess::block(field);
        if (block.glyphs().empty() || block.runs().empty()) return;
        const Vec2 place = TextFieldAccess::textPosition(field);
        float left = 1e9f, right = -1e9f;
        for (const auto& line : block.lines()) {
            left = std::min(left, line.x);
            right = std::max(right, line.x + line.width);
        }
        const Rect area = field.localToRoot(Rect{place.x + left, place.y, right - left, block.height()});
        const Rect shown = intersection(area, view);
        if (isEmpty(shown)) return;
        std::string content;
        for (const auto& run : block.runs()) content += run.text;
        if (content.find_first_not_of(" \n") == std::string::npos) return;
        const float scale = area.height / std::max(block.height(), 1.f);
        const float size = block.runs().front().style.size * scale;
        char line[300];
        if (size < 23 || block.runs().front().style.size < 0.72f * field.fontSize()) {
            std::snprintf(line, sizeof line, "text shrunk to size %.0f, was %.0f", size, field.fontSize() * scale);
            addFault(line, path, content);
        }
        if (area.x < 4 || area.x + area.width > screen.width - 4 || area.y < 0 || area.y + area.height > screen.height)
            if (view.width >= screen.width - 1) addFault("text leaves the screen", path, content);
        const bool hasMarkup = std::regex_search(content, std::regex(R"(ui://|\{[a-zA-Z_]*[=}]|\[color|<[a-z]+|\?\?)"));
        if (hasMarkup) addFault("unresolved markup in a text", path, content);
        texts.push_back({&field, path, content, shown});
    }

    void inspectButton(const ui::Button& button, const std::string& path, const Rect& view) {
        if (!isTop) return;
        const Rect area = button.localToRoot(Rect{0, 0, button.width(), button.height()});
        const Rect shown = intersection(area, view);
        if (isEmpty(shown) || shown.width * shown.height < 0.6f * area.width * area.height) {
            if (view.width >= screen.width - 1 && view.height >= screen.height - 1)
                addFault("button outside the screen", path, "");
            return;
        }
        if (area.width < 71 || area.height < 71) {
            char line[100];
            std::snprintf(line, sizeof line, "button too small, only %.0fx%.0f", area.width, area.height);
            addFault(line, path, "");
        }
        if (!ui::Root::inst().canTap(&button)) addFault("button can't be tapped", path, "");
    }

    void addFault(const std::string& what, const std::string& path, const std::string& content) {
        faults.push_back(what + ": " + path + (content.empty() ? "" : " " + quoted(content)));
    }

    void findOverlaps() {
        for (size_t i = 0; i < texts.size(); ++i)
            for (size_t j = i + 1; j < texts.size(); ++j) {
                const Rect both = intersection(texts[i].area, texts[j].area);
                // Letters don't fill the height of their lines, so a small overlap is harmless.
                if (both.width < 3 || both.height < 0.3f * std::min(texts[i].area.height, texts[j].area.height))
                    continue;
                addFault("text over text", texts[i].path + " + " + texts[j].path,
                         texts[i].text + " | " + texts[j].text);
            }
        texts.clear();
    }
};

}  // namespace

std::vector<std::string> faultsOnScreen() {
    Inspection inspection;
    for (const ui::Widget* window : ui::Root::inst().children()) {
        inspection.isTop = window == ui::Root::inst().topWindow();
        inspection.inspect(*window, window->name, inspection.screen, true);
        inspection.findOverlaps();
    }
    return inspection.faults;
}
