/*
 * Runs short scripts through a Script and checks what passes between them and C++: calls, fields,
 * records, callbacks, modules and errors. The OFFER lines name the members of the sample types
 * that scripts may use. A test often hands a ScriptedShop to a script function, which keeps it in
 * a global so that later runs can reach it. Results are read back from globals, and errors as the
 * first line of a ScriptError. The tests end a shop with destroy(), since part of what they check
 * is how a script meets an object that has ended.
 */
#include "engine/script/script.h"

#include <ctime>

#include "tests/engine/engine_test.h"

using namespace engine;

// Not in the unnamed namespace, because scripts use these names without a namespace.
enum class ScriptedCoin { Copper = 1, Silver };
// Scripts read this record by field name, and a script table with the same names is turned into
// one when a method takes it as a parameter.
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
    // Gives out a reference to the shop's own field, while prices() gives copies. The record test
    // needs both, because a script may keep the copies but not the reference.
    const ScriptedPrice& priceOf(std::string_view) const { return price; }
    void setPrice(const ScriptedPrice& to) { price = to; }
    std::vector<ScriptedPrice> prices() { return {price, {8, "cheap", {}}}; }
    void fail() { throw std::runtime_error("the shop is closed"); }
    void onSale(Action<int> listener) { sale = listener; }
    // Keeps the listener after the script's call has returned, so it can outlive the Script that
    // made it.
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
        // The loop has to spin: std::clock() counts processor time, which hardly advances while a
        // process sleeps.
        for (const std::clock_t begin = std::clock(); std::clock() < begin + CLOCKS_PER_SEC / 20;) continue;
    }
};
OFFER(ScriptedMath::twice);
OFFER(ScriptedMath::slowly);

namespace {

class ScriptTest : public EngineTest {
  protected:
    // Runs a script. Returns the first line of its error message, or an empty text.
    std::string errorOf(const std::string& text) {
        try {
            script.run(text, "test");
        } catch (const ScriptError& error) {
            const std::string whole = error.what();
            // If the message has no line break, find() gives npos and substr() keeps the whole
            // text.
            return whole.substr(0, whole.find('\n'));
        }
        return {};
    }
    template <class T>
    T result(const char* name) {
        return script.global(name).as<T>();
    }

    // Declared before the script, whose loader reads it, so that it is built first and destroyed
    // last.
    std::map<std::string, std::string> modules;
    // An empty optional tells the Script that there is no module of this name.
    Script script{[this](const std::string& name) {
        const auto found = modules.find(name);
        return found == modules.end() ? std::nullopt : std::optional(found->second);
    }};
};

class HarmfulScript : public ScriptTest, public testing::WithParamInterface<const char*> {};

TEST_P(HarmfulScript, IsRefused) {
    // The cases fail for different reasons, so just the presence of a message is checked. The
    // second run uses the same Script, which must have survived the first.
    EXPECT_NE(errorOf(GetParam()), "");
    EXPECT_EQ(errorOf("ok = 1 + 1"), "") << "scripts must still run after an error";
}
// Some cases look small but aren't. Sixty rounds of t = {t, t} make 60 small tables, yet as JSON
// the innermost would be written 2^60 times. f() + 1 isn't a tail call, so the stack grows without
// end. 0 / 0 is not a number, which JSON can't express, and error({}) raises a table instead of a
// text.
INSTANTIATE_TEST_SUITE_P(Script, HarmfulScript,
                         testing::Values("io.open('/etc/passwd')", "os.execute('true')", "os.remove('x')",
                                         "package.loadlib('libc.so.6', 'system')", "debug.getregistry()",
                                         "dofile('/etc/passwd')", "string.dump(print)", "assert(load('\\27Lua'))",
                                         "setmetatable({}, {__gc = function() end})", "Json.encode{0 / 0}",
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
// Each case spends its time somewhere else: in plain instructions, behind a pcall that would
// swallow the stopping error, in a coroutine, in many short C++ calls, in a library function that
// reverses 1 MiB, and in C++ calls of 0.05 s. A limit that merely counted script instructions
// would let the last two run far longer.
INSTANTIATE_TEST_SUITE_P(Script, EndlessScript,
                         testing::Values("while true do end",
                                         "while true do pcall(function() while true do end end) end",
                                         "coroutine.wrap(function() while true do end end)()",
                                         "while true do ScriptedMath.twice(1) end",
                                         "local t = ('x'):rep(1 << 20) while true do t:reverse() end",
                                         "while true do ScriptedMath.slowly() end"));

TEST_F(ScriptTest, CallsOfferedMethods) {
    auto* shop = new ScriptedShop;
    // Sells 2 and then twice(2) = 4, so the second call returns 6.
    script.run("function try(s) shop = s; s:sell(2); sold = s:sell(ScriptedMath.twice(2)) end", "test");
    script.global("try").call(shop);
    EXPECT_EQ(result<int>("sold"), 6);
    EXPECT_NE(errorOf("shop:sell('two')").find("argument 2: a string was given, but a whole number"),
              std::string::npos);
    EXPECT_NE(errorOf("shop:sell(1 << 40)"), "") << "too large for the parameter";
    EXPECT_NE(errorOf("shop:sell(1, 2, 3)"), "");
    // The dot passes the empty table as the object itself, which must be refused because it isn't
    // a shop.
    EXPECT_NE(errorOf("shop.sell({}, 2)"), "");
    EXPECT_NE(errorOf("shop:sel(1)").find("has no sel"), std::string::npos);
    EXPECT_NE(errorOf("shop:fail()").find("the shop is closed"), std::string::npos);
    // A script can catch an exception from C++ with pcall, unlike the error that stops an endless
    // run.
    EXPECT_EQ(errorOf("ok = not pcall(shop.fail, shop)"), "");
    EXPECT_TRUE(result<bool>("ok"));

    // The script's global still refers to the shop, so using it now must give an error.
    shop->destroy();
    EXPECT_NE(errorOf("shop:sell(1)").find("no longer exists"), std::string::npos);
}

TEST_F(ScriptTest, ReadsAndSetsOfferedFields) {
    auto* shop = new ScriptedShop;
    // Reading s.next must give something equal to s, though it comes back through a Ref. The
    // comparison runs before next is set to nil.
    script.run("function try(s) shop = s; s.sold = s.sold + 3; s.next = s; same = s.next == s; s.next = nil end",
               "test");
    script.global("try").call(shop);
    EXPECT_EQ(shop->sold, 3);
    EXPECT_TRUE(result<bool>("same"));
    EXPECT_FALSE(shop->next);
    EXPECT_NE(errorOf("shop.sold = 'many'").find("a string was given, but a whole number"), std::string::npos);
    // sell is offered as a method, so a script can't assign to it as it can to sold.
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
    // The text "dear", the itemId 7 and the count of 2 steps, joined.
    EXPECT_EQ(result<std::string>("text"), "dear72");
    EXPECT_EQ(result<std::string>("cheap"), "cheap");
    EXPECT_EQ(shop->price.steps, (std::vector<int>{4, 5, 6}));
    EXPECT_EQ(result<int>("coin"), 1) << "scripts must get an enum as a number";
    // The script got Copper as 1 and sent back 1 + 1, which is Silver.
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
    // The script's error goes to the log. If it were thrown to the caller of sale, it would end
    // this test.
    shop->sale(6);
    EXPECT_NE(log.find("too many"), std::string::npos);

    script.run("function try(s) s:onSale(function() while true do end end) end", "test");
    script.global("try").call(shop);
    // Runs until the time limit stops it. The next call must return at once.
    shop->sale(1);
    log.clear();
    const std::clock_t begin = std::clock();
    shop->sale(1);
    EXPECT_LT(std::clock() - begin, CLOCKS_PER_SEC / 2) << "a listener that was stopped must not be called again";
    {
        // Ends with this block, while the shop still holds its listener. The call after the block
        // must then do nothing.
        Script shortLived{[](const std::string&) { return std::nullopt; }};
        shortLived.run("function try(s) s:onSale(function() end) end", "test");
        shortLived.global("try").call(shop);
    }
    shop->sale(1);
    shop->destroy();
}

TEST_F(ScriptTest, ModulesAreLoadedOnce) {
    modules = {{"a.b", "runs = (runs or 0) + 1; return {name = ...}"}, {"bad", "missing.field = 1"}};
    // The second require must return the kept table without running the module again, or runs
    // would be 2. The module receives its own name as "...".
    script.run("require 'a.b' name = require('a.b').name", "test");
    EXPECT_EQ(result<int>("runs"), 1);
    EXPECT_EQ(result<std::string>("name"), "a.b");
    EXPECT_NE(errorOf("require 'bad'").find("bad:1:"), std::string::npos);
    EXPECT_NE(errorOf("require '../secret'").find("there is no module"), std::string::npos);

    // What the script writes stays in its own environment, while names not found there are looked
    // up in the globals. So it sees runs, but mine doesn't become a global.
    const ScriptValue own = script.makeEnvironment();
    own.set("self", 5);
    script.run("mine = self; seen = runs", "test", own);
    EXPECT_EQ(own["mine"].as<int>(), 5);
    EXPECT_EQ(own["seen"].as<int>(), 1);
    EXPECT_FALSE(script.global("mine"));
}

}  // namespace
