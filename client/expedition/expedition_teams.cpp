// Chooses teams for expeditions. Prefers the weakest heroes that are strong enough, so that the others stay available.
#include <algorithm>
#include <array>
#include <iterator>
#include <optional>

#include "client/config/task_config.h"
#include "client/expedition/expedition_proxy.h"
#include "client/heroes/hero_proxy.h"

// This order gives the array positions below their meaning. It must match the parameters of
// GetHeroTeamMinPower, or GetTasksHeroTeams would pass heroes as the wrong colour and erase them
// from the wrong list.
static constexpr std::array colours = {E_HeroColor::GREEN, E_HeroColor::RED, E_HeroColor::BLUE, E_HeroColor::YELLOW};

bool ExpeditionProxy::MayGo(const HeroInfoData& hero) {
    return hero.state == E_HeroState::None && !heroProxy::inst().CheckInTeam(hero.ID);
}

// Keeps the order of the hero list, on which GetHeroTeamMinPower relies. If there is no list for
// the colour, the result is empty, and then no team can be formed.
std::vector<HeroRef> ExpeditionProxy::AtHome(E_HeroColor colour) {
    std::vector<HeroRef> free;
    if (const std::vector<HeroRef>* heroes = heroProxy::inst().GetHeroesListByColor(colour))
        std::ranges::copy_if(*heroes, std::back_inserter(free), [](const HeroRef& hero) { return MayGo(*hero); });
    return free;
}

// Each list must be sorted from the strongest hero to the weakest. The walk starts with the last
// hero of each and moves up one hero at a time until the team is strong enough. Suppose that
// powers simply add up, green is {50, 20}, red {40, 30}, the others {10} each, and 100 is needed.
// The team starts at 70, red's 40 raises it to 80, and green's 50 then raises it to 110, which is
// returned.
std::shared_ptr<HeroTeamData> ExpeditionProxy::GetHeroTeamMinPower(int power, const std::vector<HeroRef>& green,
                                                                   const std::vector<HeroRef>& red,
                                                                   const std::vector<HeroRef>& blue,
                                                                   const std::vector<HeroRef>& yellow) {
    const std::array columns = {&green, &red, &blue, &yellow};
    std::array<size_t, colours.size()> chosen{};  // by colour: the chosen hero's position in the list
    for (size_t i = 0; i < columns.size(); ++i) {
        // A team needs a hero of each colour. The test also keeps size() - 1 from wrapping around
        // on an empty list.
        if (columns[i]->empty()) return nullptr;
        chosen[i] = columns[i]->size() - 1;
    }
    // Each pass returns or moves one position towards 0, so the loop ends. Four lists of 5 heroes
    // allow 16 moves, so at most 17 teams are tried.
    for (;;) {
        const auto hero = [&](size_t colour) { return columns[colour]->at(chosen[colour]); };
        const auto team = std::make_shared<HeroTeamData>(hero(0), hero(1), hero(2), hero(3));
        if (team->GetTeamPower() >= power) return team;
        // Replace one hero by the next stronger one of the same colour. Take the weakest of these candidates.
        std::optional<size_t> next;
        const auto candidate = [&](size_t colour) { return columns[colour]->at(chosen[colour] - 1)->combat; };
        for (size_t i = 0; i < columns.size(); ++i)
            if (chosen[i] > 0 && (!next || candidate(i) < candidate(*next))) next = i;
        // Even the strongest hero of each colour isn't enough.
        if (!next) return nullptr;
        --chosen[*next];
    }
}

// Only suggests a team and doesn't store it. The result is null if the index is unknown or the
// free heroes are too weak.
std::shared_ptr<HeroTeamData> ExpeditionProxy::GetHeroTeamDataByExpeditionTask(int index) const {
    PATCHABLE(ExpeditionProxy::GetHeroTeamDataByExpeditionTask, index);
    const ExpeditionRef expedition = GetExpeditionDataByIndex(index);
    if (!expedition) return nullptr;
    return GetHeroTeamMinPower(expedition->power(), AtHome(E_HeroColor::GREEN), AtHome(E_HeroColor::RED),
                               AtHome(E_HeroColor::BLUE), AtHome(E_HeroColor::YELLOW));
}

ExpeditionProxy::Teams ExpeditionProxy::GetTasksHeroTeams() const {
    PATCHABLE(ExpeditionProxy::GetTasksHeroTeams);
    std::vector<ExpeditionRef> waiting;
    std::ranges::copy_if(data.expedtionDatas, std::back_inserter(waiting),
                         [](const ExpeditionRef& one) { return one->state == EExpeditionState::NotFight; });
    // Expeditions with more stars choose their heroes first. Equal ones keep their order: stars of
    // 3, 5, 3 are served as 5, the first 3, the second 3.
    std::ranges::stable_sort(waiting, std::ranges::greater(), [](const ExpeditionRef& one) { return one->cfg->star; });
    std::array<std::vector<HeroRef>, colours.size()> heroes;
    std::ranges::transform(colours, heroes.begin(), &ExpeditionProxy::AtHome);
    Teams teams;
    for (const ExpeditionRef& expedition : waiting) {
        const auto team = GetHeroTeamMinPower(expedition->power(), heroes[0], heroes[1], heroes[2], heroes[3]);
        // An expedition without a team uses up no heroes, so a later one with fewer stars can
        // still get them.
        if (!team) continue;
        // Keeps a hero from being in two teams. Erasing preserves the order of the rest, which the
        // next search needs.
        for (size_t i = 0; i < colours.size(); ++i) std::erase(heroes[i], team->heroes.at(colours[i]));
        teams[expedition->index] = team;
    }
    return teams;
}

// Clears all teams first, because their heroes may be needed in the new ones.
bool ExpeditionProxy::GetQuickDispatchData() {
    PATCHABLE(ExpeditionProxy::GetQuickDispatchData);
    const Teams teams = GetTasksHeroTeams();
    // Returns before anything is cleared, so the teams selected so far survive if no new one can
    // be formed.
    if (teams.empty()) return false;
    ClearAllDispatchTeam();
    for (const auto& [index, team] : teams) SetExpeditionSelectTeam(index, team);
    return true;
}

std::vector<ExpeditionRef> ExpeditionProxy::ReadyToLeave() const {
    PATCHABLE(ExpeditionProxy::ReadyToLeave);
    std::vector<ExpeditionRef> ready;
    for (const ExpeditionRef& expedition : data.expedtionDatas) {
        // Each expedition needs a team object, even an empty one, because it is dereferenced
        // before the state is checked.
        const HeroTeamData& team = *expedition->dispatchHeroTeam;
        if (expedition->state == EExpeditionState::NotFight && team.CheckTeamFull() &&
            team.GetTeamPower() >= expedition->power())
            ready.push_back(expedition);
    }
    return ready;
}

void ExpeditionProxy::QuickDispatchTask() {
    PATCHABLE(ExpeditionProxy::QuickDispatchTask);
    std::vector<ExpeditionDispatch> all;
    for (const ExpeditionRef& expedition : ReadyToLeave()) {
        ExpeditionDispatch& one = all.emplace_back();
        one.taskIndex = expedition->index;
        for (const auto& [colour, hero] : expedition->dispatchHeroTeam->heroes) one.heroList.push_back(hero->ID);
    }
    if (!all.empty()) ExpeditionDispatchRqst(all);
}

// Stores the pointer itself, so clearing the expedition's team later also empties the object that
// the caller passed. The team must not be null, since other methods dereference it unchecked. An
// unknown index is ignored.
void ExpeditionProxy::SetExpeditionSelectTeam(int index, const std::shared_ptr<HeroTeamData>& team) {
    PATCHABLE(ExpeditionProxy::SetExpeditionSelectTeam, index, team);
    if (const ExpeditionRef expedition = GetExpeditionDataByIndex(index)) expedition->dispatchHeroTeam = team;
}

void ExpeditionProxy::ClearDispatchTeamDatas(int index) {
    PATCHABLE(ExpeditionProxy::ClearDispatchTeamDatas, index);
    if (const ExpeditionRef expedition = GetExpeditionDataByIndex(index)) expedition->dispatchHeroTeam->ClearTeam();
}

void ExpeditionProxy::ClearAllDispatchTeam() {
    PATCHABLE(ExpeditionProxy::ClearAllDispatchTeam);
    for (const ExpeditionRef& expedition : data.expedtionDatas)
        if (expedition->state == EExpeditionState::NotFight) expedition->dispatchHeroTeam->ClearTeam();
}
