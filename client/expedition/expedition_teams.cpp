// Who goes on an errand: the weakest heroes that are strong enough, so that the others stay for harder ones.
#include <algorithm>
#include <array>
#include <iterator>
#include <optional>

#include "client/config/task_config.h"
#include "client/expedition/expedition_proxy.h"
#include "client/heroes/hero_proxy.h"

static constexpr std::array colours = {E_HeroColor::GREEN, E_HeroColor::RED, E_HeroColor::BLUE, E_HeroColor::YELLOW};

bool ExpeditionProxy::MayGo(const HeroInfoData& hero) {
    return hero.state == E_HeroState::None && !heroProxy::inst().CheckInTeam(hero.ID);
}

std::vector<HeroRef> ExpeditionProxy::AtHome(E_HeroColor colour) {
    std::vector<HeroRef> free;
    if (const std::vector<HeroRef>* heroes = heroProxy::inst().GetHeroesListByColor(colour))
        std::ranges::copy_if(*heroes, std::back_inserter(free), [](const HeroRef& hero) { return MayGo(*hero); });
    return free;
}

std::shared_ptr<HeroTeamData> ExpeditionProxy::GetHeroTeamMinPower(int power, const std::vector<HeroRef>& green,
                                                                   const std::vector<HeroRef>& red,
                                                                   const std::vector<HeroRef>& blue,
                                                                   const std::vector<HeroRef>& yellow) {
    const std::array columns = {&green, &red, &blue, &yellow};
    std::array<size_t, colours.size()> stronger{};  // heroes of the colour than the one who goes
    for (size_t i = 0; i < columns.size(); ++i) {
        if (columns[i]->empty()) return nullptr;
        stronger[i] = columns[i]->size() - 1;
    }
    for (;;) {
        const auto hero = [&](size_t colour) { return columns[colour]->at(stronger[colour]); };
        const auto team = std::make_shared<HeroTeamData>(hero(0), hero(1), hero(2), hero(3));
        if (team->GetTeamPower() >= power) return team;
        // The weakest of those who could take a place does.
        std::optional<size_t> next;
        const auto candidate = [&](size_t colour) { return columns[colour]->at(stronger[colour] - 1)->combat; };
        for (size_t i = 0; i < columns.size(); ++i)
            if (stronger[i] > 0 && (!next || candidate(i) < candidate(*next))) next = i;
        if (!next) return nullptr;
        --stronger[*next];
    }
}

std::shared_ptr<HeroTeamData> ExpeditionProxy::GetHeroTeamDataByExpeditionTask(int index) const {
    PATCHABLE(ExpeditionProxy::GetHeroTeamDataByExpeditionTask, index);
    const ExpeditionRef errand = GetExpeditionDataByIndex(index);
    if (!errand) return nullptr;
    return GetHeroTeamMinPower(errand->power(), AtHome(E_HeroColor::GREEN), AtHome(E_HeroColor::RED),
                               AtHome(E_HeroColor::BLUE), AtHome(E_HeroColor::YELLOW));
}

ExpeditionProxy::Teams ExpeditionProxy::GetTasksHeroTeams() const {
    PATCHABLE(ExpeditionProxy::GetTasksHeroTeams);
    std::vector<ExpeditionRef> waiting;
    std::ranges::copy_if(data.expedtionDatas, std::back_inserter(waiting),
                         [](const ExpeditionRef& one) { return one->state == EExpeditionState::NotFight; });
    std::ranges::stable_sort(waiting, std::ranges::greater(), [](const ExpeditionRef& one) { return one->cfg->star; });
    std::array<std::vector<HeroRef>, colours.size()> heroes;
    std::ranges::transform(colours, heroes.begin(), &ExpeditionProxy::AtHome);
    Teams teams;
    for (const ExpeditionRef& errand : waiting) {
        const auto team = GetHeroTeamMinPower(errand->power(), heroes[0], heroes[1], heroes[2], heroes[3]);
        if (!team) continue;
        for (size_t i = 0; i < colours.size(); ++i) std::erase(heroes[i], team->heroes.at(colours[i]));
        teams[errand->index] = team;
    }
    return teams;
}

// Whoever was chosen before and stayed may be in one of the new teams.
bool ExpeditionProxy::GetQuickDispatchData() {
    PATCHABLE(ExpeditionProxy::GetQuickDispatchData);
    const Teams teams = GetTasksHeroTeams();
    if (teams.empty()) return false;
    ClearAllDispatchTeam();
    for (const auto& [index, team] : teams) SetExpeditionSelectTeam(index, team);
    return true;
}

std::vector<ExpeditionRef> ExpeditionProxy::ReadyToLeave() const {
    PATCHABLE(ExpeditionProxy::ReadyToLeave);
    std::vector<ExpeditionRef> ready;
    for (const ExpeditionRef& errand : data.expedtionDatas) {
        const HeroTeamData& team = *errand->dispatchHeroTeam;
        if (errand->state == EExpeditionState::NotFight && team.CheckTeamFull() &&
            team.GetTeamPower() >= errand->power())
            ready.push_back(errand);
    }
    return ready;
}

void ExpeditionProxy::QuickDispatchTask() {
    PATCHABLE(ExpeditionProxy::QuickDispatchTask);
    std::vector<ExpeditionDispatch> all;
    for (const ExpeditionRef& errand : ReadyToLeave()) {
        ExpeditionDispatch& one = all.emplace_back();
        one.taskIndex = errand->index;
        for (const auto& [colour, hero] : errand->dispatchHeroTeam->heroes) one.heroList.push_back(hero->ID);
    }
    if (!all.empty()) ExpeditionDispatchRqst(all);
}

void ExpeditionProxy::SetExpeditionSelectTeam(int index, const std::shared_ptr<HeroTeamData>& team) {
    PATCHABLE(ExpeditionProxy::SetExpeditionSelectTeam, index, team);
    if (const ExpeditionRef errand = GetExpeditionDataByIndex(index)) errand->dispatchHeroTeam = team;
}

void ExpeditionProxy::ClearDispatchTeamDatas(int index) {
    PATCHABLE(ExpeditionProxy::ClearDispatchTeamDatas, index);
    if (const ExpeditionRef errand = GetExpeditionDataByIndex(index)) errand->dispatchHeroTeam->ClearTeam();
}

void ExpeditionProxy::ClearAllDispatchTeam() {
    PATCHABLE(ExpeditionProxy::ClearAllDispatchTeam);
    for (const ExpeditionRef& errand : data.expedtionDatas)
        if (errand->state == EExpeditionState::NotFight) errand->dispatchHeroTeam->ClearTeam();
}
