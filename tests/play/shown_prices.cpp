#include "tests/play/shown_prices.h"

#include <algorithm>
#include <cstdlib>
#include <regex>
#include <utility>

#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/toolkit/ui.h"
#include "tests/numbers_in.h"
#include "tests/play/journal.h"

namespace {

struct Content {
    std::set<int> numbers;
    bool hasCurrency = false;  // shows a picture of gold, gems or guild coins
};

bool isCurrency(const std::string& picture) {
    static const std::regex currencies("(ui://)?common/(gold|gem|item_(2|3|18))");
    return std::regex_match(picture, currencies);
}

void readText(const std::string& text, Content& content) {
    static const std::regex pictures("src='([^']*)'");
    for (std::sregex_iterator one(text.begin(), text.end(), pictures), end; one != end; ++one)
        content.hasCurrency |= isCurrency((*one)[1]);
    for (const int number : numbersWithoutMarkup(text)) content.numbers.insert(number);
}

// Reads all texts and pictures whose centres lie in this area of the screen. Forgets those that are drawn before
// `button`, because it may cover them.
void read(const ui::Widget& widget, const engine::Rect& area, Content& content, const ui::Widget* button = nullptr) {
    if (!widget.shown()) return;
    if (&widget == button) content = {};
    if (area.contains(widget.localToRoot(engine::Vec2{widget.width() / 2, widget.height() / 2}))) {
        content.hasCurrency |= isCurrency(widget.icon());
        if (dynamic_cast<const ui::TextField*>(&widget)) readText(shownText(widget), content);
    }
    if (const auto* parent = dynamic_cast<const ui::Component*>(&widget))
        for (const ui::Widget* child : parent->children()) read(*child, area, content, button);
}

}  // namespace

std::string shownText(const ui::Widget& widget) {
    // Gives access to a protected method.
    struct Field : ui::TextField {
        static std::string textOf(const ui::TextField& field) { return (field.*&Field::textWithVars)(); }
    };
    const auto* field = dynamic_cast<const ui::TextField*>(&widget);
    return field ? Field::textOf(*field) : widget.text();
}

const ui::Widget* windowOf(const ui::Widget& widget) {
    const ui::Widget* window = &widget;
    while (window->parent() && window->parent() != &ui::Root::inst()) window = window->parent();
    return window;
}

int priceOn(const ui::Widget& button) {
    Content content;
    read(*windowOf(button), button.localToRoot(engine::Rect{0, 0, button.width(), button.height()}), content, &button);
    constexpr int lowestPrice = 5;  // smaller numbers are levels and factors
    const int number = content.numbers.size() == 1 ? *content.numbers.begin() : 0;
    return content.hasCurrency && number >= lowestPrice ? number : 0;
}

void ShownPrices::recordTap(const ui::Widget& button) {
    Content content;
    constexpr float farAway = 1e6;
    read(*windowOf(button), {-farAway, -farAway, 2 * farAway, 2 * farAway}, content);
    // Rows of goods and rewards also show sums, but a tap on them only opens a window.
    static const std::regex names("^(?!close).*(btn|button)$", std::regex::icase);
    const bool isButton = button.enabled() && std::regex_search(button.name, names);
    m_taps.push_back({.button = windowOf(button)->name + "/" + button.name,
                      .time = engine::Clock::sinceStart(),
                      .openings = m_openings,
                      .price = isButton ? priceOn(button) : 0,
                      .numbers = std::move(content.numbers)});
}

void ShownPrices::onFrame() {
    if (FloatTipsController::inst().IsTipShowing())
        for (Tap& tap : m_taps) tap.isAnswered = true;
    std::set<std::string> windows;
    for (const ui::Widget* one : ui::Root::inst().children()) {
        const int layer = one->sortingOrder();
        const bool isAnswer = layer != static_cast<int>(Layer::Waiting) && layer < static_cast<int>(Layer::Tips);
        if (one->shown() && isAnswer) windows.insert(one->name);
    }
    if (!std::ranges::includes(m_windows, windows)) noteNewWindow();
    m_windows = std::move(windows);
}

void ShownPrices::noteNewWindow() {
    ++m_openings;
    if (m_taps.empty()) return;
    // A window that opens immediately answers only the last tap, or double tap. Later, it may answer any tap.
    constexpr double immediately = 0.15;
    const Tap last = m_taps.back();
    const bool isImmediate = engine::Clock::sinceStart() - last.time < immediately;
    for (Tap& tap : m_taps)
        if (!isImmediate || (tap.button == last.button && tap.openings == last.openings)) tap.isAnswered = true;
}

// Finds the tap that has probably changed an amount by this sum. Returns false if none can have.
bool ShownPrices::findCause(int sum) {
    const auto likelihood = [sum](const Tap& tap) {
        if (tap.isDone) return 0;
        if (tap.price == sum) return tap.isAnswered ? 2 : 3;
        return tap.numbers.contains(sum) ? 1 : 0;
    };
    const auto cause = std::ranges::max_element(m_taps, {}, likelihood);
    if (cause == m_taps.end() || likelihood(*cause) == 0) return false;
    cause->isDone = true;
    // An impatient player may have tapped several times to pay once.
    for (Tap& tap : m_taps)
        if (tap.price == sum && tap.openings == cause->openings) tap.isAnswered = true;
    return true;
}

std::string ShownPrices::describeRound(const std::vector<int>& changes) const {
    std::string text = "the player tapped";
    for (const Tap& tap : m_taps) text += " " + tap.button + (tap.price > 0 ? ":" + std::to_string(tap.price) : "");
    text += ", and their amounts changed by";
    for (const int change : changes) text += " " + std::to_string(change);
    return text;
}

std::vector<std::string> ShownPrices::findFaults() {
    std::vector<std::string> faults;
    std::vector<int> changes = takeOwnChanges();
    std::ranges::sort(changes);  // payments first: each of them needs a tap
    for (const int change : changes) {
        const bool hasCause = findCause(std::abs(change));
        if (change > 0) continue;
        ++payments;
        if (!hasCause) faults.push_back("the player paid " + std::to_string(-change) + ", but hasn't tapped on that");
    }
    const gameData& own = gameDataPorx::inst()._data;
    const int affordable = std::min({own.coin, own.gems, own.guildCoin});
    // At midnight, some things become free that had a price when the player tapped.
    const int64_t day = engine::Clock::utcMilliseconds() / 86'400'000;
    const bool isSameDay = std::exchange(m_day, day) == day;
    for (const Tap& tap : m_taps)
        if (isSameDay && tap.price > 0 && tap.price <= affordable && !tap.isAnswered)
            faults.push_back("a tap on a price had no effect: " + tap.button + ", " + std::to_string(tap.price));
    if (!faults.empty()) faults.push_back(describeRound(changes));
    m_taps.clear();
    return faults;
}
