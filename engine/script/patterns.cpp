// Implements string.find, match, gmatch and gsub. Lua's own versions can't be interrupted, so these versions check the
// time limit while they search.
#include <array>
#include <cctype>
#include <cstring>

#include "engine/script/state.h"

namespace engine {

namespace {

constexpr size_t none = std::string_view::npos;

// `letter` is the lower-case form. isInClass() derives the opposite class from the same entry.
struct CharacterClass {
    char letter;
    int (*contains)(int character);
};
constexpr CharacterClass classes[] = {{'a', std::isalpha},
                                      {'c', std::iscntrl},
                                      {'d', std::isdigit},
                                      {'g', std::isgraph},
                                      {'l', std::islower},
                                      {'p', std::ispunct},
                                      {'s', std::isspace},
                                      {'u', std::isupper},
                                      {'w', std::isalnum},
                                      {'x', std::isxdigit},
                                      {'z', [](int one) { return int{one == 0}; }}};

// Returns whether a character belongs to a class such as %d or %a. An upper-case letter stands for the opposite class.
bool isInClass(unsigned char character, unsigned char letter) {
    // For '7' and %D, the entry 'd' contains the character and the letter is upper-case, so both
    // sides are true and the result is false. A letter without an entry stands for itself, which
    // is how "%." matches a dot.
    for (const CharacterClass& one : classes)
        if (one.letter == std::tolower(letter)) return (one.contains(character) != 0) != (std::isupper(letter) != 0);
    return character == letter;
}

// A backtracking matcher for one text and one pattern, whose leading '^' the caller has already
// removed if it is an anchor. It only views both strings, so Lua must keep them alive as arguments
// or upvalues. find() sets the bounds and captures that the push functions then read.
class PatternMatcher {
  public:
    PatternMatcher(lua_State* lua, std::string_view text, std::string_view pattern)
        : m_lua(lua), m_text(text), m_pattern(pattern) {}

    // Finds the first match that begins at `from` or later. With `anchored`, it must begin exactly there. Skips matches
    // that end at `excludedEnd`.
    bool find(size_t from, bool anchored, size_t excludedEnd = none) {
        // The end of the text is a valid start too, because a pattern such as "a*" can match
        // nothing there.
        for (m_begin = from; m_begin <= m_text.size(); ++m_begin) {
            m_depth = m_captured = 0;
            m_end = match(m_begin, 0);
            // After a match with an excluded end, the search goes on at the next character and
            // doesn't try other lengths from the same start.
            if (m_end != none && m_end != excludedEnd) return true;
            if (anchored) break;
        }
        return false;
    }
    // begin() and end() are meaningful only after find() has returned true. They count from 0, and
    // the end is exclusive.
    size_t begin() const { return m_begin; }
    size_t end() const { return m_end; }

    void pushMatch() const { pushText(m_begin, m_end); }
    // If the pattern has no captures, the first one is the whole match.
    void pushCapture(int index) const {
        if (index == 0 && m_captured == 0) return pushMatch();
        // `index` counts from 0, but messages count from 1 as scripts do.
        if (index >= m_captured) luaL_error(m_lua, "invalid capture index %%%d", index + 1);
        const Capture& capture = m_captures[index];
        // A pattern such as "(a" can match to its end without closing the capture, so the error
        // appears only here.
        if (capture.kind == Capture::Open) luaL_error(m_lua, "unfinished capture");
        if (capture.kind == Capture::Text) return pushText(capture.begin, capture.end);
        lua_pushinteger(m_lua, static_cast<lua_Integer>(capture.begin) + 1);
    }
    // Returns the number of pushed values. With 1, a pattern without captures gives the whole
    // match. string.find passes 0, because it already returns the bounds.
    int pushCaptures(int atLeast = 1) const {
        const int all = std::max(m_captured, atLeast);
        luaL_checkstack(m_lua, all, "too many captures");
        for (int i = 0; i < all; ++i) pushCapture(i);
        return all;
    }

    // Each loop whose length depends on the text or pattern must report its work here, or the time
    // limit can't interrupt it.
    void countSteps(size_t steps) { Script::State::of(m_lua).countSteps(m_lua, steps); }

  private:
    struct Capture {
        // A capture is Open from its '(' until its ')' is reached. Position is the kind for "()",
        // which holds a place and no text.
        enum Kind { Open, Text, Position } kind;
        size_t begin, end;
    };

    void pushText(size_t begin, size_t end) const { lua_pushlstring(m_lua, m_text.data() + begin, end - begin); }
    // Both functions return 0 for a position outside the text.
    unsigned char textAt(size_t position) const { return position < m_text.size() ? m_text[position] : 0; }
    // The 0 lets callers look one character ahead without checking for the end of the pattern.
    unsigned char patternAt(size_t item) const { return item < m_pattern.size() ? m_pattern[item] : 0; }

    // Returns the end of a pattern item that matches one character, such as "a", "%d" or "[a-z]".
    size_t endOfItem(size_t item) const {
        // For "[a-z]+" at 0 this returns 5, the index of the quantifier. For "%d" it returns 2.
        const unsigned char first = patternAt(item++);
        if (first == '%' && item == m_pattern.size()) luaL_error(m_lua, "malformed pattern (ends with '%%')");
        if (first != '[') return first == '%' ? item + 1 : item;
        if (patternAt(item) == '^') ++item;
        do {  // a ']' directly after the '[' belongs to the set
            // Skips the character after a '%', so that "%]" doesn't end the set.
            if (patternAt(item++) == '%') ++item;
            if (item >= m_pattern.size()) luaL_error(m_lua, "malformed pattern (missing ']')");
        } while (patternAt(item) != ']');
        return item + 1;
    }

    // `set` is the index of the '[' and `end` the index after the ']', as endOfItem() returns it.
    bool isInSet(unsigned char character, size_t set, size_t end) const {
        const bool isNegated = patternAt(++set) == '^';
        if (isNegated) ++set;
        // Moves `end` back to the ']'. A '-' forms a range only if another character follows it
        // before that, so "[a-]" contains 'a' and '-'.
        for (--end; set < end; ++set) {
            const unsigned char first = patternAt(set);
            if (first == '%') {
                if (isInClass(character, patternAt(++set))) return !isNegated;
            } else if (patternAt(set + 1) == '-' && set + 2 < end) {
                // Moves to the upper bound of the range, which the loop then steps over.
                set += 2;
                if (first <= character && character <= patternAt(set)) return !isNegated;
            } else if (first == character) {
                return !isNegated;
            }
        }
        return isNegated;
    }

    // Counts the length of the item, since a long set takes longer to test. Past the end of the
    // text nothing matches, not even '.'.
    bool matchesItem(size_t position, size_t item, size_t end) {
        countSteps(end - item);
        if (position >= m_text.size()) return false;
        const unsigned char first = patternAt(item);
        if (first == '[') return isInSet(textAt(position), item, end);
        if (first == '%') return isInClass(textAt(position), patternAt(item + 1));
        return first == '.' || first == textAt(position);
    }

    // Matches the pattern from `item` on against the text at `position`. Returns the end of the match, or `none`.
    size_t match(size_t position, size_t item) {
        // Limits the recursion, so that a pattern can't exhaust the C++ stack. Plain characters
        // don't add depth, as matchItems() handles them in its loop.
        if (++m_depth > 200) luaL_error(m_lua, "pattern too complex");
        countSteps(1);
        const size_t end = matchItems(position, item);
        --m_depth;
        return end;
    }

    // Items with one possible outcome advance `position` and `item` in the loop. Captures and
    // repetitions hand the rest of the pattern to match(), so that they can undo their choice if
    // the rest fails. A `position` of `none` ends the loop and is returned as the failure.
    size_t matchItems(size_t position, size_t item) {
        while (position != none && item < m_pattern.size()) {
            const unsigned char first = patternAt(item), second = patternAt(item + 1);
            // Must come before the test for a single '(', which would also accept "()".
            if (first == '(' && second == ')') return startCapture(position, item + 2, Capture::Position);
            if (first == '(') return startCapture(position, item + 1, Capture::Open);
            if (first == ')') return closeCapture(position, item + 1);
            // Only a '$' at the very end is an anchor. Elsewhere it is an ordinary character.
            if (first == '$' && item + 1 == m_pattern.size()) return position == m_text.size() ? position : none;
            if (first == '%' && second == 'b') {
                position = skipBalanced(position, item + 2);
                item += 4;
            } else if (first == '%' && second == 'f') {
                item += 2;
                if (patternAt(item) != '[') luaL_error(m_lua, "missing '[' after '%%f' in pattern");
                const size_t end = endOfItem(item);
                countSteps(end - item);
                // Matches a border without consuming a character: the one before must be outside
                // the set and the one here inside. In "(quick)", "%f[%a]" matches at index 1,
                // between '(' and 'q'. Both ends of the text count as the character 0.
                if (isInSet(position > 0 ? textAt(position - 1) : 0, item, end) ||
                    !isInSet(textAt(position), item, end))
                    return none;
                item = end;
            } else if (first == '%' && std::isdigit(second)) {
                // "%1" becomes index 0. "%0" becomes -1, which skipCaptured() refuses.
                position = skipCaptured(position, second - '1');
                item += 2;
            } else {
                const size_t end = endOfItem(item);
                const unsigned char quantifier = patternAt(end);
                if (!matchesItem(position, item, end)) {
                    // The item doesn't match here, which is fine if zero repetitions are allowed.
                    // The loop then goes on after the quantifier.
                    if (quantifier != '*' && quantifier != '-' && quantifier != '?') return none;
                    item = end + 1;
                } else if (quantifier == '*' || quantifier == '+') {
                    return matchLongest(position, item, end, quantifier == '+' ? 1 : 0);
                } else if (quantifier == '-') {
                    return matchShortest(position, item, end);
                } else if (quantifier == '?') {
                    // Tries with the character first. For "a?ab" and the text "ab" the rest fails
                    // after taking the 'a', so the loop goes on without it.
                    if (const size_t found = match(position + 1, end + 1); found != none) return found;
                    item = end + 1;
                } else {
                    ++position;
                    item = end;
                }
            }
        }
        return position;
    }

    // The caller has already matched the item once, so counting starts at 1. It takes as many as
    // possible and gives them back one by one. For "a*ab" and "aaab" it takes three, the rest "ab"
    // fails there, and with two it matches up to 4.
    size_t matchLongest(size_t position, size_t item, size_t end, size_t least) {
        size_t times = 1;
        while (matchesItem(position + times, item, end)) ++times;
        for (;; --times) {
            const size_t found = match(position + times, end + 1);
            if (found != none || times == least) return found;
        }
    }

    // Tries the rest of the pattern first and takes one more character only if that fails. For
    // "<.->" and "<a><b>" it stops at the first '>', so the match ends at 3.
    size_t matchShortest(size_t position, size_t item, size_t end) {
        for (;; ++position) {
            if (const size_t found = match(position, end + 1); found != none) return found;
            if (!matchesItem(position, item, end)) return none;
        }
    }

    size_t startCapture(size_t position, size_t item, Capture::Kind kind) {
        if (m_captured == static_cast<int>(m_captures.size())) luaL_error(m_lua, "too many captures");
        m_captures[m_captured++] = {kind, position, position};
        const size_t end = match(position, item);
        // Frees the slot, so that another attempt numbers its captures the same way.
        if (end == none) --m_captured;
        return end;
    }

    // A ')' closes the capture opened last that is still open, so in "(a(b))" the first one closes
    // the second capture.
    size_t closeCapture(size_t position, size_t item) {
        int last = m_captured - 1;
        while (last >= 0 && m_captures[last].kind != Capture::Open) --last;
        if (last < 0) luaL_error(m_lua, "invalid pattern capture");
        m_captures[last].kind = Capture::Text;
        m_captures[last].end = position;
        const size_t end = match(position, item);
        // Opens the capture again, so that another attempt can close it elsewhere. With "(a*)a"
        // and "aa" it is first closed at 2, where the rest fails, and then at 1.
        if (end == none) m_captures[last].kind = Capture::Open;
        return end;
    }

    // Matches the captured text once more. The capture must be closed by now. One that holds a
    // position has no text to repeat and fails.
    size_t skipCaptured(size_t position, int index) {
        if (index < 0 || index >= m_captured || m_captures[index].kind == Capture::Open)
            luaL_error(m_lua, "invalid capture index %%%d", index + 1);
        const Capture& capture = m_captures[index];
        const std::string_view captured = m_text.substr(capture.begin, capture.end - capture.begin);
        countSteps(captured.size() / 16);
        const bool isRepeated = capture.kind == Capture::Text && m_text.substr(position).starts_with(captured);
        return isRepeated ? position + captured.size() : none;
    }

    // `item` is the index of the opening character, and the closing one follows it. For "%b()" and
    // "(a(b))c", `open` rises to 2 and returns to 0 at index 5, so the result is 6.
    size_t skipBalanced(size_t position, size_t item) {
        if (item + 1 >= m_pattern.size()) luaL_error(m_lua, "malformed pattern (missing arguments to '%%b')");
        if (position >= m_text.size() || textAt(position) != patternAt(item)) return none;
        for (int open = 1; ++position < m_text.size();) {
            countSteps(1);
            // Tests the closing character first, so that two equal delimiters end at the next
            // occurrence instead of nesting.
            if (textAt(position) == patternAt(item + 1)) {
                if (--open == 0) return position + 1;
            } else if (textAt(position) == patternAt(item)) {
                ++open;
            }
        }
        return none;
    }

    lua_State* m_lua;
    std::string_view m_text, m_pattern;
    size_t m_begin = 0, m_end = none;
    // Only the first m_captured entries are valid.
    std::array<Capture, 32> m_captures;
    int m_captured = 0;
    int m_depth = 0;
};

// The view points into Lua's string, so it is valid only while the argument stays where it is. A
// number is converted to a string in place.
std::string_view textArgument(lua_State* lua, int index) {
    size_t size = 0;
    const char* text = luaL_checklstring(lua, index, &size);
    return {text, size};
}

// Converts an optional argument to a start index. Scripts count from 1, or from the end with negative numbers.
size_t startIndexArgument(lua_State* lua, int index, size_t size) {
    // For a size of 5, the argument 1 gives 0, -2 gives 3, and both 0 and -9 give 0. A positive
    // start isn't limited to the size, so callers must handle one after the end.
    const lua_Integer begin = luaL_optinteger(lua, index, 1);
    if (begin > 0) return static_cast<size_t>(begin) - 1;
    // Negates as unsigned, because the smallest integer has no positive counterpart.
    const size_t fromEnd = size_t{0} - static_cast<size_t>(begin);
    return begin == 0 || fromEnd > size ? 0 : size - fromEnd;
}

// string.gmatch doesn't call this, so a leading '^' is an ordinary character there.
bool removeAnchor(std::string_view& pattern) {
    const bool anchored = pattern.starts_with('^');
    if (anchored) pattern.remove_prefix(1);
    return anchored;
}

int findText(lua_State* lua) {
    const std::string_view text = textArgument(lua, 1);
    std::string_view pattern = textArgument(lua, 2);
    const size_t begin = startIndexArgument(lua, 3, text.size());
    // Must come before the plain search, where the remaining size would otherwise wrap around.
    if (begin > text.size()) return lua_pushnil(lua), 1;
    // A pattern without these characters means the same as plain text, so it needs no matcher.
    if (lua_toboolean(lua, 4) || pattern.find_first_of("^$*+?.([%-") == none) {
        const void* found = memmem(text.data() + begin, text.size() - begin, pattern.data(), pattern.size());
        if (!found) return lua_pushnil(lua), 1;
        const lua_Integer before = static_cast<const char*>(found) - text.data();
        // For "lo" in "hello", `before` is 3 and the results are 4 and 5. An empty pattern gives
        // an end one less than the start.
        lua_pushinteger(lua, before + 1);
        lua_pushinteger(lua, before + static_cast<lua_Integer>(pattern.size()));
        return 2;
    }
    const bool anchored = removeAnchor(pattern);
    PatternMatcher search(lua, text, pattern);
    if (!search.find(begin, anchored)) return lua_pushnil(lua), 1;
    lua_pushinteger(lua, static_cast<lua_Integer>(search.begin()) + 1);
    // An exclusive end that counts from 0 equals an inclusive end that counts from 1, so nothing
    // is added.
    lua_pushinteger(lua, static_cast<lua_Integer>(search.end()));
    return 2 + search.pushCaptures(0);
}

int matchText(lua_State* lua) {
    const std::string_view text = textArgument(lua, 1);
    std::string_view pattern = textArgument(lua, 2);
    const size_t begin = startIndexArgument(lua, 3, text.size());
    const bool anchored = removeAnchor(pattern);
    PatternMatcher search(lua, text, pattern);
    if (!search.find(begin, anchored)) return lua_pushnil(lua), 1;
    return search.pushCaptures();
}

// Iterates for string.gmatch. Upvalues: text, pattern, next position, end of the last match (-1 before the first one).
int nextMatch(lua_State* lua) {
    PatternMatcher search(lua, textArgument(lua, lua_upvalueindex(1)), textArgument(lua, lua_upvalueindex(2)));
    const auto from = static_cast<size_t>(lua_tointeger(lua, lua_upvalueindex(3)));
    // The initial -1 becomes `none` as a size_t, so the first search excludes no end.
    const auto lastEnd = static_cast<size_t>(lua_tointeger(lua, lua_upvalueindex(4)));
    if (!search.find(from, false, lastEnd)) return 0;
    // The next search begins at this end but may not end there again. Otherwise an empty match
    // would repeat forever.
    lua_pushinteger(lua, static_cast<lua_Integer>(search.end()));
    lua_copy(lua, -1, lua_upvalueindex(3));
    lua_replace(lua, lua_upvalueindex(4));
    return search.pushCaptures();
}
int makeMatchIterator(lua_State* lua) {
    const size_t size = textArgument(lua, 1).size();
    // Checks the pattern now, so that a wrong argument fails here and not in the first iteration.
    textArgument(lua, 2);
    const size_t begin = startIndexArgument(lua, 3, size);
    lua_settop(lua, 2);
    // A start after the text becomes size + 1, where find() tries no position and the iteration
    // ends at once.
    lua_pushinteger(lua, static_cast<lua_Integer>(std::min(begin, size + 1)));
    lua_pushinteger(lua, -1);
    lua_pushcclosure(lua, nextMatch, 4);
    return 1;
}

// Appends the replacement text, in which %1 stands for the first capture.
void appendFilledTemplate(lua_State* lua, luaL_Buffer& result, PatternMatcher& search, std::string_view replacement) {
    // Counts the whole template in advance, since the loop below doesn't report steps.
    search.countSteps(replacement.size());
    for (size_t i = 0; i < replacement.size(); ++i) {
        if (replacement[i] != '%') {
            luaL_addchar(&result, replacement[i]);
            continue;
        }
        // A '%' at the end of the template yields 0 here and so ends in the error below.
        const unsigned char digit = ++i < replacement.size() ? replacement[i] : 0;
        if (digit == '%') {
            luaL_addchar(&result, '%');
        } else if (digit == '0') {
            search.pushMatch();
            luaL_addvalue(&result);
        } else if (std::isdigit(digit)) {
            search.pushCapture(digit - '1');
            luaL_addvalue(&result);
        } else {
            luaL_error(lua, "invalid use of '%%' in replacement string");
        }
    }
}

void addReplacement(lua_State* lua, luaL_Buffer& result, PatternMatcher& search) {
    const int kind = lua_type(lua, 3);
    if (kind == LUA_TFUNCTION) {
        lua_pushvalue(lua, 3);
        // The captures become the arguments. pushCaptures() pushes them and returns their number.
        lua_call(lua, search.pushCaptures(), 1);
    } else if (kind == LUA_TTABLE) {
        search.pushCapture(0);
        lua_gettable(lua, 3);
    } else {
        return appendFilledTemplate(lua, result, search, textArgument(lua, 3));
    }
    // False or nil keeps the matched text unchanged. Numbers pass the next test, as lua_isstring()
    // accepts them.
    if (!lua_toboolean(lua, -1)) {
        lua_pop(lua, 1);
        search.pushMatch();
    } else if (!lua_isstring(lua, -1)) {
        luaL_error(lua, "invalid replacement value (a %s)", luaL_typename(lua, -1));
    }
    luaL_addvalue(&result);
}

int replaceText(lua_State* lua) {
    const std::string_view text = textArgument(lua, 1);
    std::string_view pattern = textArgument(lua, 2);
    const int kind = lua_type(lua, 3);
    luaL_argexpected(lua, kind == LUA_TNUMBER || kind == LUA_TSTRING || kind == LUA_TTABLE || kind == LUA_TFUNCTION, 3,
                     "string/function/table");
    // By default there is no real limit: a text of 3 characters has at most 4 matches, one empty
    // match at each index and one at the end.
    const lua_Integer maxCount = luaL_optinteger(lua, 4, static_cast<lua_Integer>(text.size()) + 1);
    const bool anchored = removeAnchor(pattern);
    PatternMatcher search(lua, text, pattern);
    luaL_Buffer result;
    // The buffer may keep a value on the stack from here on, so each step must leave the stack as
    // it found it, and the arguments are read by absolute index.
    luaL_buffinit(lua, &result);
    lua_Integer count = 0;
    size_t done = 0;
    // An anchored pattern is tried once. Later searches may not end where the last match ended.
    // Replacing "b*" by "-" in "abc" therefore matches at 0, 1 and 3 and gives "-a-c-".
    while (count < maxCount && (count == 0 || !anchored) && search.find(done, anchored, count == 0 ? none : done)) {
        luaL_addlstring(&result, text.data() + done, search.begin() - done);
        addReplacement(lua, result, search);
        done = search.end();
        ++count;
    }
    luaL_addlstring(&result, text.data() + done, text.size() - done);
    luaL_pushresult(&result);
    lua_pushinteger(lua, count);
    return 2;
}

}  // namespace

// Must run after the string library is open. Calls such as text:find() use these versions too,
// because Lua looks up the methods of strings in this table.
void openPatternFunctions(lua_State* lua) {
    static const luaL_Reg functions[] = {{"find", findText},
                                         {"match", matchText},
                                         {"gmatch", makeMatchIterator},
                                         {"gsub", replaceText},
                                         {nullptr, nullptr}};
    lua_getglobal(lua, "string");
    luaL_setfuncs(lua, functions, 0);
    lua_pop(lua, 1);
}

}  // namespace engine
