/*
 * Implements what the guild windows share: badges, word filters, the power of a team, and the
 * arrow buttons for the entry rules.
 */
#include "client/guild/guild_window_helpers.h"

#include <algorithm>

#include "client/config/text_config.h"
#include "engine/base/format.h"

void GuildWindowHelpers::ShowBadge(ui::Loader* sign, const std::string& badge) {
    const std::string path = UIHepler::GetGuildBadgePath(badge);
    sign->setUrl(path.empty() ? "ui://common/no_guild" : path);
}

void GuildWindowHelpers::MaskWords(ui::InputField* field) {
    constexpr int maxWords = 20;
    std::string text = field->text();
    // Each pass masks the result of the one before, until an empty result says that nothing is
    // left. The limit ends the loop if that never happens.
    for (int words = 0; words < maxWords; ++words) {
        const std::string masked = ForbiddenConfigManager::Instance().GetGuildSensitiveContent(text);
        if (masked.empty()) break;
        text = masked;
    }
    if (text != field->text()) field->setText(text);
}

bool GuildWindowHelpers::isFriendly(const std::string& text) {
    return text.find('*') == std::string::npos && !ForbiddenConfigManager::Instance().GetSensitiveContent(text);
}

int GuildWindowHelpers::CombatOf(const std::vector<OneHero>& heroes) {
    int combat = 0;
    for (const OneHero& hero : heroes) combat += HeroconfigManager::Instance().GetHeroCombat(hero.heroId, hero.level);
    return combat;
}

void GuildRules::SetType(int type) {
    constexpr int last = static_cast<int>(EGuildEnter::Closed);
    m_type->setSelectedIndex(std::clamp(type, 0, last));
    // Type 0 greys the left arrow, and Closed the right one.
    m_last->setGreyed(type <= 0);
    m_next->setGreyed(type >= last);
}

void GuildRules::SetCups(int cups) {
    // From 9850, a step up gives 9950, which becomes 9900; from 50, a step down gives 0.
    m_cups = std::clamp(cups, 0, most);
    m_cupsText->setText(engine::format("{0:N0}", m_cups));
}
