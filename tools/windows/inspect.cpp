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

struct Inner : ui::TextField {
    static const engine::TextBlock& block(const ui::TextField& field) {
        (field.*(&Inner::ensureBlock))();
        return field.*(&Inner::m_block);
    }
    static Vec2 place(const ui::TextField& field) { return (field.*(&Inner::blockPlace))(); }
};

struct Seen {
    const ui::Widget* widget;
    std::string path, text;
    Rect area;
};

std::string quoted(std::string text) {
    std::ranges::replace(text, '\n', '/');
    return "\"" + text.substr(0, 60) + "\"";
}

Rect common(const Rect& a, const Rect& b) {
    const float left = std::max(a.x, b.x), top = std::max(a.y, b.y);
    return {left, top, std::min(a.x + a.width, b.x + b.width) - left, std::min(a.y + a.height, b.y + b.height) - top};
}
bool isEmpty(const Rect& area) {
    return area.width <= 0 || area.height <= 0;
}

struct Inspection {
    std::vector<std::string> faults;
    std::vector<Seen> texts;
    bool isTop = false;
    Rect screen{0, 0, ui::Root::inst().width(), ui::Root::inst().height()};

    void at(const ui::Widget& widget, const std::string& path, Rect view, bool touchable) {
        if (!widget.shown() || widget.alpha() < 0.05f || std::abs(widget.scaleX()) < 0.05f) return;
        if (auto* field = dynamic_cast<const ui::TextField*>(&widget)) text(*field, path, view);
        touchable &= widget.touchable();
        if (auto* button = dynamic_cast<const ui::Button*>(&widget); button && touchable) tap(*button, path, view);
        auto* parent = dynamic_cast<const ui::Component*>(&widget);
        if (!parent) return;
        if (parent->scrollPane()) view = common(view, parent->localToRoot(parent->viewArea()));
        if (isEmpty(view)) return;
        int index = 0;
        for (const ui::Widget* child : parent->children())
            at(*child, path + "/" + (child->name.empty() ? std::to_string(index++) : child->name), view, touchable);
    }

    void text(const ui::TextField& field, const std::string& path, const Rect& view) {
        const engine::TextBlock& block = Inner::block(field);
        if (block.glyphs().empty() || block.runs().empty()) return;
        const Vec2 place = Inner::place(field);
        float left = 1e9f, right = -1e9f;
        for (const auto& line : block.lines()) {
            left = std::min(left, line.x);
            right = std::max(right, line.x + line.width);
        }
        const Rect area = field.localToRoot(Rect{place.x + left, place.y, right - left, block.height()});
        const Rect shown = common(area, view);
        if (isEmpty(shown)) return;
        std::string said;
        for (const auto& run : block.runs()) said += run.text;
        if (said.find_first_not_of(" \n") == std::string::npos) return;
        const float scale = area.height / std::max(block.height(), 1.f);
        const float size = block.runs().front().style.size * scale;
        char line[300];
        if (size < 23 || block.runs().front().style.size < 0.72f * field.fontSize()) {
            std::snprintf(line, sizeof line, "small %.0f of %.0f", size, field.fontSize() * scale);
            add(line, path, said);
        }
        if (area.x < 4 || area.x + area.width > screen.width - 4 || area.y < 0 || area.y + area.height > screen.height)
            if (view.width >= screen.width - 1) add("beyond the screen", path, said);
        const bool odd = std::regex_search(said, std::regex(R"(ui://|\{[a-zA-Z_]*[=}]|\[color|<[a-z]+|\?\?)"));
        if (odd) add("odd", path, said);
        texts.push_back({&field, path, said, shown});
    }

    void tap(const ui::Button& button, const std::string& path, const Rect& view) {
        if (!isTop) return;
        const Rect area = button.localToRoot(Rect{0, 0, button.width(), button.height()});
        const Rect shown = common(area, view);
        if (isEmpty(shown) || shown.width * shown.height < 0.6f * area.width * area.height) {
            if (view.width >= screen.width - 1 && view.height >= screen.height - 1)
                add("button off the screen", path, "");
            return;
        }
        if (area.width < 71 || area.height < 71) {
            char line[100];
            std::snprintf(line, sizeof line, "button of %.0fx%.0f", area.width, area.height);
            add(line, path, "");
        }
        if (!ui::Root::inst().reaches(&button)) add("button out of reach", path, "");
    }

    void add(const std::string& what, const std::string& path, const std::string& said) {
        faults.push_back(what + ": " + path + (said.empty() ? "" : " " + quoted(said)));
    }

    void overlaps() {
        for (size_t i = 0; i < texts.size(); ++i)
            for (size_t j = i + 1; j < texts.size(); ++j) {
                const Rect both = common(texts[i].area, texts[j].area);
                // The letters are lower than their lines.
                if (both.width < 3 || both.height < 0.3f * std::min(texts[i].area.height, texts[j].area.height))
                    continue;
                add("text over text", texts[i].path + " + " + texts[j].path, texts[i].text + " | " + texts[j].text);
            }
        texts.clear();
    }
};

}  // namespace

std::vector<std::string> faultsOnScreen() {
    Inspection look;
    for (const ui::Widget* window : ui::Root::inst().children()) {
        look.isTop = window == ui::Root::inst().topWindow();
        look.at(*window, window->name, look.screen, true);
        look.overlaps();
    }
    return look.faults;
}
