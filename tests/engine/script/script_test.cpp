#include "engine/script/script.h"

#include <ctime>
#include <deque>

#include "tests/engine/engine_test.h"

using namespace engine;

// Not in the unnamed namespace, because scripts use these names without a namespace.
enum class ScriptedCoin { Copper = 1, Silver };
struct ScriptedPrice {
    int itemId = 0;
    std::string text;
    std::vector<int> steps;
    ScriptedCoin coin = ScriptedCoin::Copper;
    FIELDS(ScriptedPrice, itemId, text, steps, coin)
};

struct ScriptedShop : Object {
    int sold = 0;
    ScriptedPrice price{7, "dear", {1, 2}};
    int sell(int count) { return sold += count; }
    const ScriptedPrice& priceOf(std::string_view) const { return price; }
    void setPrice(const ScriptedPrice& to) { price = to; }
    std::vector<ScriptedPrice> prices() { return {price, {8, "cheap", {}}}; }
    void fail() { throw std::runtime_error("the shop is closed"); }
    void onSale(Action<int> listener) { sale = listener; }
    Action<int> sale;
    Ref<ScriptedShop> next;
};
OFFER(ScriptedShop::sell);
OFFER(ScriptedShop::priceOf);
OFFER(ScriptedShop::setPrice);
OFFER(ScriptedShop::prices);
OFFER(ScriptedShop::fail);
OFFER(ScriptedShop::onSale);
OFFER_FIELD(ScriptedShop::sold);
OFFER_FIELD(ScriptedShop::next);

struct ScriptedMath {
    static int twice(int value) { return value * 2; }
    // Uses 0.05 s of processor time.
    static void slowly() {
        for (const std::clock_t begin = std::clock(); std::clock() < begin + CLOCKS_PER_SEC / 20;) continue;
    }
    static void hold() { held.emplace_back(4 << 20, 'x'); }
    static inline std::deque<std::string> held;
};
OFFER(ScriptedMath::twice);
OFFER(ScriptedMath::slowly);
OFFER(ScriptedMath::hold);

namespace {

class ScriptTest : public EngineTest {
  protected:
    // Runs a script. Returns the first line of its error message, or an empty text.
    std::string errorOf(const std::string& text) {
        try {
            script.run(text, "test");
        } catch (const ScriptError& error) {
            const std::string whole = error.what();
            return whole.substr(0, whole.find('\n'));
        }
        return {};
    }
    template <class T>
    T result(const char* name) {
        return script.global(name).as<T>();
    }

    std::map<std::string, std::string> modules;
    Script script{[this](const std::string& name) {
        const auto found = modules.find(name);
        return found == modules.end() ? std::nullopt : std::optional(found->second);
    }};
};

class HarmfulScript : public ScriptTest, public testing::WithParamInterface<const char*> {};

TEST_P(HarmfulScript, IsRefused) {
    EXPECT_NE(errorOf(GetParam()), "");
    EXPECT_EQ(errorOf("ok = 1 + 1"), "") << "scripts must still run after an error";
}
INSTANTIATE_TEST_SUITE_P(Script, HarmfulScript,
                         testing::Values("io.open('/etc/passwd')", "os.execute('true')", "os.remove('x')",
                                         "package.loadlib('libc.so.6', 'system')", "debug.getregistry()",
                                         "dofile('/etc/passwd')", "string.dump(print)", "assert(load('\\27Lua'))",
                                         "setmetatable({}, {__gc = function() end})",
                                         "setmetatable({}, {__close = function() end})",
                                         "table.move({}, 1, 1 << 60, 2)", "Json.encode{0 / 0}",
                                         "local t = {} for i = 1, 60 do t = {t, t} end Json.encode(t)",
                                         "getmetatable(_G).__index = nil", "local t = ('x'):rep(1 << 30)",
                                         "local t = {} while true do t[#t + 1] = {} end",
                                         "local function f() return f() + 1 end f()", "local s = (", "error({})"));

class EndlessScript : public ScriptTest, public testing::WithParamInterface<const char*> {};

TEST_P(EndlessScript, IsStopped) {
    const std::clock_t begin = std::clock();  // processor time, as other programs may be busy meanwhile
    EXPECT_NE(errorOf(GetParam()).find("ran too long"), std::string::npos);
    EXPECT_LT(std::clock() - begin, 30 * CLOCKS_PER_SEC);
    EXPECT_EQ(errorOf("for i = 1, 1e6 do end"), "") << "the next script must have its full time";
}
INSTANTIATE_TEST_SUITE_P(
    Script, EndlessScript,
    testing::Values(
        "while true do end", "while true do pcall(function() while true do end end) end",
        "coroutine.wrap(function() while true do end end)()", "while true do ScriptedMath.twice(1) end",
        "local function again() while true do end end xpcall(again, again)",
        "local t = ('x'):rep(1 << 20) while true do t:reverse() end", "('a'):rep(5000):find('.-.-.-.-b')",
        "('('):rep(1e6):match('%b()')", "('a'):rep(1e6):gsub('(b-)', ('%1'):rep(1e6))",
        "local t = {} for i = 1, 2e6 do t[i] = i end table.sort(t, rawequal)",
        "while true do ScriptedMath.slowly() end",
        "local meta = {} local last = setmetatable({}, meta) meta.__close = function() while true do end end "
        "coroutine.wrap(function() local x <close> = last while true do end end)()",
        "table.insert(setmetatable({}, {__len = function() return 1 << 60 end}), 1, 0)"));

// Memory that the game allocates for a script counts, too. The address sanitizer hides how much memory is in use, so
// this test is left out with it.
#ifndef __SANITIZE_ADDRESS__
TEST_F(ScriptTest, CannotMakeTheGameAllocateTooMuch) {
    EXPECT_NE(errorOf("for i = 1, 1000 do ScriptedMath.hold() end").find("too much memory"), std::string::npos);
    ScriptedMath::held.clear();
    EXPECT_EQ(errorOf("for i = 1, 10 do ScriptedMath.hold() end"), "");
    ScriptedMath::held.clear();
}
#endif

// A call that searches `s`, "to be, or not to be", and its results, separated by spaces, or its error message.
struct Pattern {
    const char* search;
    const char* result;
};
class PatternSearch : public ScriptTest, public testing::WithParamInterface<Pattern> {};

TEST_P(PatternSearch, GivesItsResultOrError) {
    const std::string error =
        errorOf(std::string("local s = 'to be, or not to be' local r = table.pack(") + GetParam().search +
                ") for i = 1, r.n do r[i] = tostring(r[i]) end result = table.concat(r, ' ')");
    EXPECT_EQ(error.empty() ? result<std::string>("result") : error.substr(error.find(' ') + 1), GetParam().result)
        << GetParam().search;
}
INSTANTIATE_TEST_SUITE_P(
    Script, PatternSearch,
    testing::Values(
        Pattern{"s:find('be')", "4 5"}, Pattern{"s:find('be', -3)", "18 19"}, Pattern{"s:find('', 99)", "nil"},
        Pattern{"s:find('.', 1, true)", "nil"}, Pattern{"('a.b'):find('.', 1, true)", "2 2"},
        Pattern{"s:find('(%a+)%W+(%a+)', 4)", "4 9 be or"}, Pattern{"s:match('^(%l-) ()')", "to 4"},
        Pattern{"s:match('^be')", "nil"}, Pattern{"s:match('be$')", "be"}, Pattern{"s:match('(t.).*%1')", "to"},
        Pattern{"('f(a(b)c)d'):match('%b()')", "(a(b)c)"},
        Pattern{"('THE (quick) fox'):find('%f[%a]%a+%f[%A]', 2)", "6 10"},
        Pattern{"('x-]^1'):gsub('[]^-]', '')", "x1 3"}, Pattern{"('a\\0b'):find('%z')", "2 2"},
        Pattern{"('abc'):gsub('', '-')", "-a-b-c- 4"}, Pattern{"('abc'):gsub('%w', '%0%0', 2)", "aabbc 2"},
        Pattern{"('a=1, b=2'):gsub('(%w)=(%w)', '%2=%1')", "1=a, 2=b 2"}, Pattern{"('aaa'):gsub('^a', 'b')", "baa 1"},
        Pattern{"('$a $b'):gsub('%$(%w)', {a = 5, b = false})", "5 $b 2"},
        Pattern{"('ab'):gsub('.', function(c) return c == 'a' and c:upper() end)", "Ab 2"},
        Pattern{"(function(t) for k, v in ('a=1, b=2'):gmatch('(%w)=(%w)', 3) do t = t .. k .. v end return t end)('')",
                "b2"},
        Pattern{"s:find('[a')", "malformed pattern (missing ']')"},
        Pattern{"s:find('%')", "malformed pattern (ends with '%')"},
        Pattern{"s:find('%1')", "invalid capture index %1"}, Pattern{"s:find('(t')", "unfinished capture"},
        Pattern{"s:gsub('t', '%2')", "invalid capture index %2"}, Pattern{"s:find(('a?'):rep(250))", "1 0"},
        Pattern{"('a'):rep(250):find(('a?'):rep(250))", "pattern too complex"}));

TEST_F(ScriptTest, TableFunctionsChangeAndSortLists) {
    EXPECT_EQ(errorOf(R"(
        local t = {3, 1, 2}
        table.insert(t, 5) table.insert(t, 1, 4)
        assert(table.concat(t, ' ') == '4 3 1 2 5')
        assert(table.remove(t, 2) == 3 and table.remove(t) == 5 and table.remove(t, 4) == nil)
        assert(table.concat(t, ' ') == '4 1 2' and table.concat(t, '', 2, 3) == '12' and #t == 3)
        table.sort(t) assert(table.concat(t) == '124')
        table.sort(t, function(a, b) return a > b end) assert(table.concat(t) == '421')
        assert(table.remove{} == nil)
        assert(not pcall(table.insert, t, 9, 1) and not pcall(table.remove, t, 9) and not pcall(table.sort, {1, 'a'}))
    )"),
              "");
}

TEST_F(ScriptTest, CallsOfferedMethods) {
    auto* shop = new ScriptedShop;
    script.run("function try(s) shop = s; s:sell(2); sold = s:sell(ScriptedMath.twice(2)) end", "test");
    script.global("try").call(shop);
    EXPECT_EQ(result<int>("sold"), 6);
    EXPECT_NE(errorOf("shop:sell('two')").find("argument 2: a string was given, but a whole number"),
              std::string::npos);
    EXPECT_NE(errorOf("shop:sell(1 << 40)"), "") << "too large for the parameter";
    EXPECT_NE(errorOf("shop:sell(1, 2, 3)"), "");
    EXPECT_NE(errorOf("shop.sell({}, 2)"), "");
    EXPECT_NE(errorOf("shop:sel(1)").find("has no sel"), std::string::npos);
    EXPECT_NE(errorOf("shop:fail()").find("the shop is closed"), std::string::npos);
    EXPECT_EQ(errorOf("ok = not pcall(shop.fail, shop)"), "");
    EXPECT_TRUE(result<bool>("ok"));

    shop->destroy();
    EXPECT_NE(errorOf("shop:sell(1)").find("no longer exists"), std::string::npos);
}

TEST_F(ScriptTest, ReadsAndSetsOfferedFields) {
    auto* shop = new ScriptedShop;
    script.run("function try(s) shop = s; s.sold = s.sold + 3; s.next = s; same = s.next == s; s.next = nil end",
               "test");
    script.global("try").call(shop);
    EXPECT_EQ(shop->sold, 3);
    EXPECT_TRUE(result<bool>("same"));
    EXPECT_FALSE(shop->next);
    EXPECT_NE(errorOf("shop.sold = 'many'").find("a string was given, but a whole number"), std::string::npos);
    EXPECT_NE(errorOf("shop.sell = 5").find("can't be set"), std::string::npos);
    shop->destroy();
    EXPECT_NE(errorOf("shop.sold = 5").find("no longer exists"), std::string::npos);
}

TEST_F(ScriptTest, ReadsAndMakesRecordsByFieldName) {
    auto* shop = new ScriptedShop;
    script.run(R"(
        function try(shop)
            local price = shop:priceOf('pearl')
            text = price.text .. price.itemId .. #price.steps
            kept = price
            coin = price.coin
            shop:setPrice{itemId = 9, text = 'fair', steps = {4, 5, 6}, coin = coin + 1}
            prices = shop:prices()
            cheap = prices[2].text
        end)",
               "test");
    script.global("try").call(shop);
    EXPECT_EQ(result<std::string>("text"), "dear72");
    EXPECT_EQ(result<std::string>("cheap"), "cheap");
    EXPECT_EQ(shop->price.steps, (std::vector<int>{4, 5, 6}));
    EXPECT_EQ(result<int>("coin"), 1) << "scripts must get an enum as a number";
    EXPECT_EQ(shop->price.coin, ScriptedCoin::Silver);
    // A reference that a method returned is invalid after the call. A returned copy belongs to the script.
    EXPECT_NE(errorOf("print(kept.text)").find("no longer exists"), std::string::npos);
    EXPECT_EQ(errorOf("assert(prices[1].text == 'fair')"), "");
    shop->destroy();
}

TEST_F(ScriptTest, CallbacksEndAfterAnEndlessRunAndWithTheirScript) {
    auto* shop = new ScriptedShop;
    script.run(
        "function try(s) s:onSale(function(count) heard = count; if count > 5 then error('too many') end end) end",
        "test");
    script.global("try").call(shop);
    shop->sale(3);
    EXPECT_EQ(result<int>("heard"), 3);
    shop->sale(6);
    EXPECT_NE(log.find("too many"), std::string::npos);

    script.run("function try(s) s:onSale(function() while true do end end) end", "test");
    script.global("try").call(shop);
    shop->sale(1);
    log.clear();
    const std::clock_t begin = std::clock();
    shop->sale(1);
    EXPECT_LT(std::clock() - begin, CLOCKS_PER_SEC / 2) << "a listener that was stopped must not be called again";
    {
        Script shortLived{[](const std::string&) { return std::nullopt; }};
        shortLived.run("function try(s) s:onSale(function() end) end", "test");
        shortLived.global("try").call(shop);
    }
    shop->sale(1);
    shop->destroy();
}

TEST_F(ScriptTest, ModulesAreLoadedOnce) {
    modules = {{"a.b", "runs = (runs or 0) + 1; return {name = ...}"}, {"bad", "missing.field = 1"}};
    script.run("require 'a.b' name = require('a.b').name", "test");
    EXPECT_EQ(result<int>("runs"), 1);
    EXPECT_EQ(result<std::string>("name"), "a.b");
    EXPECT_NE(errorOf("require 'bad'").find("bad:1:"), std::string::npos);
    EXPECT_NE(errorOf("require '../secret'").find("there is no module"), std::string::npos);

    const ScriptValue own = script.makeEnvironment();
    own.set("self", 5);
    script.run("mine = self; seen = runs", "test", own);
    EXPECT_EQ(own["mine"].as<int>(), 5);
    EXPECT_EQ(own["seen"].as<int>(), 1);
    EXPECT_FALSE(script.global("mine"));
}

}  // namespace
