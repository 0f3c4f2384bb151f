#pragma once

#include <set>
#include <string>
#include <string_view>

#include "engine/base/format.h"

// The id of a display text. Declare it in the file that uses it. A test checks that each text exists in all languages.
//
//     static const TextId coolDown = 95002;
//
//     box.content = coolDown(seconds);    // fills in its {0}
//     view.m_title->setText(adsTitle);
class TextId {
  public:
    TextId(int id);
    // Returns the text in the player's language. A string_view stays valid until the next conversion of the same
    // TextId.
    operator std::string() const;
    operator std::string_view() const { return m_text = operator std::string(); }
    template <class... Args>
    std::string operator()(const Args&... args) const {
        return engine::format(operator std::string(), args...);
    }
    // Returns the ids of all TextIds in the program.
    static const std::set<int>& all();

  private:
    int m_id;
    mutable std::string m_text;
};
