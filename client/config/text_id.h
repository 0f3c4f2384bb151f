#pragma once

#include <set>
#include <string>
#include <string_view>

#include "engine/base/format.h"

// A display text by its number in the text table. Name it where it is used; a test finds each in all languages.
//
//     static const TextId coolDown = 95002;
//
//     box.content = coolDown(seconds);    // fills in its {0}
//     view.m_title->setText(adsTitle);
class TextId {
  public:
    TextId(int id);
    // In the player's language. A view holds until the next one of the same text.
    operator std::string() const;
    operator std::string_view() const { return m_text = operator std::string(); }
    template <class... Args>
    std::string operator()(const Args&... args) const {
        return engine::format(operator std::string(), args...);
    }
    // The numbers of all that the program names.
    static const std::set<int>& all();

  private:
    int m_id;
    mutable std::string m_text;
};
