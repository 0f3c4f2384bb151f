// Searches in the design tables by other columns than the key.

#include <algorithm>

#include "client/config/event_config.h"
#include "client/config/guide_config.h"
#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/config/skill_config.h"
#include "client/config/string_config.h"
#include "client/config/text_config.h"
#include "client/config/text_id.h"
#include "client/core/logger.h"

void ShopConfigManager::Loaded() {
    constexpr int notSoldByStore = 12;
    for (const ShopConfig* row : GetAllConfig()) {
        if (row->shop_type == notSoldByStore || row->google_id.empty()) continue;
        // The search also covers ids from earlier loads, so a reload adds only new ones. An id
        // that several rows share is listed once.
        if (std::find(skuIdList.begin(), skuIdList.end(), row->google_id) == skuIdList.end())
            skuIdList.push_back(row->google_id);
    }
}

// Entry 0 of power_add belongs to level 1: with {10, 12, 15}, level 3 gives 15, and level 4 is
// logged and gives -1. A level below 1 gives 0 without a message.
int HeroconfigManager::GetHeroCombat(int key, int curlevel) const {
    const Heroconfig* row = GetConfig(key);
    if (!row || curlevel < 1) return 0;
    if (static_cast<size_t>(curlevel) <= row->power_add.size())
        return row->power_add[static_cast<size_t>(curlevel) - 1];
    Logger::LogFormat("配置表不存在该等级战斗力增量 key = {0}  level = {1}", key, curlevel);
    return -1;
}

// Takes the last entry, not the largest one, so the table has to list the levels in ascending
// order. Returns 0 for an unknown hero or an empty list.
int HeroconfigManager::GetHeroMaxCombat(int key) const {
    const Heroconfig* row = GetConfig(key);
    return row && !row->power_add.empty() ? row->power_add.back() : 0;
}

// The reference heroes are fixed by their keys, so these rows have to stay in the table. General
// and values without a case of their own share hero 20002. Levels out of range give the same
// results as in GetHeroCombat().
int HeroconfigManager::GetHeroCombatByQulity(E_HeroQulity qulity, int level) const {
    switch (qulity) {
        case E_HeroQulity::Legend:
            return GetHeroCombat(20001, level);
        case E_HeroQulity::Rare:
            return GetHeroCombat(20009, level);
        case E_HeroQulity::General:
            break;
    }
    return GetHeroCombat(20002, level);
}

std::vector<int> LevelUpconfigManager::GetLevelUpCast(int key, int level) const {
    const LevelUpConfig* row = GetConfig(key);
    if (!row) return {};
    // Level 1 reads level[0] and level 21 reads level[20]. A level outside this range gives the
    // single 0, also one below 1.
    return level >= 1 && level <= 21 ? row->level[level - 1] : std::vector<int>{0};
}

HeroLevelCost LevelUpconfigManager::GetCost(int key, int level) const {
    const std::vector<int> cost = GetLevelUpCast(key, level);
    // Both the empty list of an unknown hero and the single 0 have fewer than three entries, so
    // both become a cost of zeros. Callers that must tell them apart need GetLevelUpCast().
    return cost.size() < 3 ? HeroLevelCost{} : HeroLevelCost{cost[0], cost[1], cost[2]};
}

int LevelUpconfigManager::GetLevelUpExp(int key, int level) const {
    const LevelUpConfig* row = GetConfig(key);
    // The range is one level shorter than that of the costs: level 20 reads exp[19], and level 21
    // gives 0.
    return row && level >= 1 && level <= 20 ? row->exp[level - 1] : 0;
}

std::vector<const TrialConfig*> TrialConfigManager::GetHeroTrialList(int heroId) const {
    std::vector<const TrialConfig*> list;
    for (const TrialConfig* row : GetAllConfig())
        if (row->hero == heroId) list.push_back(row);
    return list;
}

const TrialConfig* TrialConfigManager::GetHeroTrialConfig(int heroId, int level) const {
    const std::vector<const TrialConfig*> list = GetHeroTrialList(heroId);
    // A stage is found only if its number isn't above the hero's count of rows. With the stages 1,
    // 2 and 4, level 4 returns null, so the stages have to be numbered without gaps.
    if (static_cast<int>(list.size()) < level) return nullptr;
    for (const TrialConfig* row : list)
        if (row->stage == level) return row;
    return nullptr;
}

int TalentConfigManager::GetTalentEffectValue(int talentId, int level) const {
    const TalentConfig* row = GetConfig(talentId);
    // The test for level < 1 has to come before the cast, which would turn a negative level into a
    // huge number.
    if (!row || level < 1 || static_cast<size_t>(level) > row->effect_value.size()) return 0;
    return row->effect_value[static_cast<size_t>(level) - 1];
}

std::vector<const TalentConfig*> TalentConfigManager::GetConfigListByType(E_TalentType type) const {
    std::vector<const TalentConfig*> list;
    for (const TalentConfig* row : GetAllConfig())
        if (row->type == type) list.push_back(row);
    return list;
}

void RankconfigManager::Loaded() {
    // This destroys the groups that GetGroupConfig() has returned, so callers must not keep those
    // pointers across a reload.
    groupCfgList.clear();
    for (const Rankconfig* row : GetAllConfig()) {
        // The rows of a group needn't be adjacent. If ranks 1, 2 and 3 have the groups 1, 2 and 1,
        // group 1 gets the ranks {1, 3} and group 2 gets {2}.
        auto group = std::find_if(groupCfgList.begin(), groupCfgList.end(),
                                  [&](const GroupConfig& one) { return one.id == row->group; });
        if (group == groupCfgList.end())
            groupCfgList.push_back({row->group, row->group_name, row->group_resource, {row->rank}});
        else
            group->rankList.push_back(row->rank);
    }
}

const GroupConfig* RankconfigManager::GetGroupConfig(int groupId) const {
    for (const GroupConfig& group : groupCfgList)
        if (group.id == groupId) return &group;
    return nullptr;
}

// Searches the column `level`, which need not equal the key that GetConfig() takes. Returns null
// for an unknown level.
const Baseconfig* BaseconfigManager::GetLevelConfig(int level) const {
    for (const Baseconfig* row : GetAllConfig())
        if (row->level == level) return row;
    return nullptr;
}

const GoldCarconfig* GoldCarconfigManager::GetLevelConfig(int level) const {
    for (const GoldCarconfig* row : GetAllConfig())
        if (row->level == level) return row;
    return nullptr;
}

void GuideconfigManager::Loaded() {
    // Without this, groups that a new table no longer has would stay in the list.
    groupList.clear();
    for (const GuideConfig* row : GetAllConfig())
        if (std::find(groupList.begin(), groupList.end(), row->group) == groupList.end())
            groupList.push_back(row->group);
}

// Returns the first row with this group and step, or null, which also tells that a group has no
// further step.
const GuideConfig* GuideconfigManager::GetConfigByGroup(int group, int step) const {
    for (const GuideConfig* row : GetAllConfig())
        if (row->group == group && row->step == step) return row;
    return nullptr;
}

// Match types 3 to 5 are timed modes. The tables of events number these modes from 1 to 3.
static bool isTimedMode(int matchType) {
    return matchType >= 3 && matchType <= 5;
}

std::vector<const Eventsconfig*> EventsConfigManger::GetConfigByType(int matchType) const {
    std::vector<const Eventsconfig*> list;
    for (const Eventsconfig* row : GetAllConfig())
        if (row->type == (isTimedMode(matchType) ? matchType - 2 : matchType)) list.push_back(row);
    return list;
}

// Shifts the type of the row instead of the match type: a row of type 1 with 5 victories is found
// by match type 3 and 5 wins. Returns null if no row fits.
const Eventsconfig* EventsConfigManger::GetConfigByWin(int matchType, int winCount) const {
    for (const Eventsconfig* row : GetAllConfig())
        if (row->victory == winCount && row->type + 2 == matchType) return row;
    return nullptr;
}

// The key of this table is the number of the mode, so match type 5 reads the row with key 3.
const EventsBannerConfig* EventsBannerConfigManager::GetConfigByType(int matchType) const {
    return isTimedMode(matchType) ? GetConfig(matchType - 2) : nullptr;
}

static const TextId classicMode = 16001;

std::string EventsBannerConfigManager::GetModeNameByType(int matchType) const {
    // This has to come first, because GetConfigByType() returns null for type 0 and the name would
    // be empty.
    if (matchType == 0) return classicMode;
    const EventsBannerConfig* row = GetConfigByType(matchType);
    return row ? StrConfigManager::Translate(row->name) : "";
}

// Removes blanks, "&" and wide blanks, so that a word can't be hidden by spreading its letters: "a
// b&c" becomes "abc".
static std::string removeGaps(std::string_view text) {
    constexpr std::string_view wideBlank = "\u3000";
    std::string clean;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == ' ' || text[i] == '&') continue;
        if (text.substr(i).starts_with(wideBlank))
            i += wideBlank.size() - 1;
        else
            clean += text[i];
    }
    return clean;
}

// In UTF-8, the bytes after the first one of a character have the form 10xxxxxx. Leaving them out
// counts characters: one of three bytes counts as 1.
static size_t countCharacters(std::string_view text) {
    return static_cast<size_t>(std::count_if(text.begin(), text.end(), [](char c) { return (c & 0xC0) != 0x80; }));
}

bool ForbiddenConfigManager::GetSensitiveContent(std::string_view text) const {
    return !GetGuildSensitiveContent(text).empty();
}

// Returns an empty text if no forbidden word occurs, which GetSensitiveContent() relies on.
// Otherwise the first row whose word occurs decides the result, and the text comes back masked and
// without its gaps.
std::string ForbiddenConfigManager::GetGuildSensitiveContent(std::string_view text) const {
    std::string clean = removeGaps(text);
    for (const Forbiddenconfig* row : GetAllConfig()) {
        const std::string& word = row->ForbidenWords;
        if (word.empty() || clean.find(word) == std::string::npos) continue;
        const std::string mask(countCharacters(word), '*');
        // The mask has one star for each character, so a word of two characters with three bytes
        // each shrinks from 6 bytes to 2. The search goes on behind the mask; otherwise the word
        // "*" would be found in its own mask forever.
        for (size_t at = 0; (at = clean.find(word, at)) != std::string::npos; at += mask.size())
            clean.replace(at, word.size(), mask);
        return clean;
    }
    return {};
}

// Counts from 0 in the order of GetAllConfig(), independent of the keys. An index out of range
// gives null.
const PhraseConfig* PhraseConfigManager::GetConfigByIndex(int index) const {
    const auto& all = GetAllConfig();
    return index >= 0 && static_cast<size_t>(index) < all.size() ? all[static_cast<size_t>(index)] : nullptr;
}

// Scripts that replace methods of windows need the same searches.
OFFER(HeroconfigManager::GetHeroCombat);
OFFER(HeroconfigManager::GetHeroMaxCombat);
OFFER(HeroconfigManager::GetHeroCombatByQulity);
OFFER(LevelUpconfigManager::GetLevelUpCast);
OFFER(LevelUpconfigManager::GetLevelUpExp);
OFFER(TrialConfigManager::GetHeroTrialList);
OFFER(TrialConfigManager::GetHeroTrialConfig);
OFFER(TalentConfigManager::GetTalentEffectValue);
OFFER(TalentConfigManager::GetConfigListByType);
OFFER(BaseconfigManager::GetLevelConfig);
OFFER(GoldCarconfigManager::GetLevelConfig);
OFFER(GuideconfigManager::GetConfigByGroup);
OFFER(EventsConfigManger::GetConfigByType);
OFFER(EventsConfigManger::GetConfigByWin);
OFFER(EventsBannerConfigManager::GetConfigByType);
OFFER(EventsBannerConfigManager::GetModeNameByType);
OFFER(ForbiddenConfigManager::GetSensitiveContent);
OFFER(ForbiddenConfigManager::GetGuildSensitiveContent);
OFFER(PhraseConfigManager::GetConfigByIndex);
