/*
 * Runs three windows of the guild team battle: a camp, the hero list for choosing a team, and the
 * castle. The list copies each change of selection into the camp's selectedHeroes, but the camp
 * recounts its team only when the player confirms and SetData runs. SetData derives the IDs and
 * total power that ShowPower displays and OnBattleClick checks against the camp. The camp draws
 * from its own copy of the server's data, the castle from the reply stored in GuildProxy. Both
 * start their fights through startTeamFightSearch.
 */
#include "client/guild/guild_team_battle_view.h"

#include <algorithm>

#include "client/config/hero_config.h"
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_window_helpers.h"
#include "client/heroes/hero_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using Guild::UI_Guild_TeamBattleView;
using Guild::UI_Guild_TeamChooseHeroView;
using Guild::UI_Guild_TeamFinalBattleView;
using Guild::UI_HeroCom;
using Guild::UI_teamHeroItem;

REGISTER_WINDOW(GuildTeamBattleView, Layer::Level);
REGISTER_WINDOW(GuildTeamChooseHeroView, Layer::Level);
REGISTER_WINDOW(GuildTeamFinalView, Layer::Level);

static const TextId heroIsOnExpedition = 60033, heroIsTired = 60034, campIsTaken = 60035, oneOfEachColour = 60037,
                    teamIsWeak = 60038, castleAlreadyFought = 60043;
// Camps are sent to the server as spots 1 to 4, so the castle takes the next number.
static constexpr int colours = 4, castleSpot = 5;

// Shared by the camps and the castle. The spot counts from 1, and a camp passes its heroes as IDs
// joined by underscores.
static void startTeamFightSearch(int spot, const std::string& heroes) {
    PvpDataProxy::inst().m_matchType = EMatchType::GuildTeamBattle;
    BattleMainSys::inst().ShowMatchingView(false);
    PvpDataProxy::inst().MatchRegisterRqst(EMatchType::GuildTeamBattle, 0, spot, heroes);
}

// Returns the power of the hero who gets a bonus at a camp: their power with two more levels, or at the highest level.
static int powerWithBonus(int heroId) {
    constexpr int bonusLevels = 2;
    const auto item = ItemProxy::inst().itemDatas.find(heroId);
    // A hero without an item record counts as level 1, so their bonus power is that of level 3.
    const int level = item == ItemProxy::inst().itemDatas.end() ? 1 : item->second.level;
    const HeroconfigManager& heroes = HeroconfigManager::Instance();
    const int power = heroes.GetHeroCombat(heroId, level + bonusLevels);
    // No positive power for the raised level means that it lies past the highest one, so the
    // maximum is used instead.
    return power > 0 ? power : heroes.GetHeroMaxCombat(heroId);
}

// ---- A camp

void GuildTeamBattleView::OnInit() {
    UI_Guild_TeamBattleView& view = *mContentPane();
    CloseBy({view.m_exitBtn, view.m_cover});
    // All four places open the same list, so the handler needn't know which one was clicked.
    for (UI_HeroCom* place : {view.m_hero1, view.m_hero2, view.m_hero3, view.m_hero4})
        place->onClick.set({this, &GuildTeamBattleView::OnHeroClick});
    view.m_battleBtn->onClick.set({this, &GuildTeamBattleView::OnBattleClick});
}

void GuildTeamBattleView::AddListeners() {
    m_listening.to(this, &GuildTeamBattleView::MapRspd);
}

void GuildTeamBattleView::MapRspd(const GC_Guild_TeamBattleData_Rspd& reply) {
    PATCHABLE(GuildTeamBattleView::MapRspd, reply);
    // A failed reply leaves the window as it was.
    if (reply.errorCode != 0) return;
    // The order must follow the values of GuildSpotType, because m_type is the index into this
    // array.
    const GuildTeamBattleLevel* const camps[] = {&reply.level1, &reply.level2, &reply.level3, &reply.level4};
    const GuildTeamBattleLevel& camp = *camps[static_cast<int>(m_type)];
    if (reply.currentState != EGuildTeamBattleState::Fighting) return Hide();
    // Once all four camps are taken, players can fight for them again.
    const bool isTaken = camp.state == EGuildTeamBattleLevelState::Finished &&
                         reply.levelFinal.state == EGuildTeamBattleLevelState::Locked;
    // A camp that is still open is redrawn with the new numbers, and the team chosen so far stays.
    // A finished camp closes the window only while the castle is locked.
    if (!isTaken) return RefreshUI(m_type, camp);
    FloatTipsController::inst().ShowTips(campIsTaken);
    Hide();
}

void GuildTeamBattleView::OnShown() {
    mContentPane()->m_isOpenCon.show(true);
    // Each opening starts without a team, so none is carried over from another camp. The power
    // check made here uses the last known camp data; RefreshUI repeats it, so the two calls can
    // come in either order.
    SetData({});
    // Asks for the fights that each hero has left. The answer redraws the hero list if that is
    // open by then.
    GuildProxy::inst().GetGuild_TeamBattleHeroListRqst();
}

void GuildTeamBattleView::OnHide() {
    // The list edits this camp's team, so it must not stay open without the camp.
    uiWindowManager::inst().HideWindow<GuildTeamChooseHeroView>();
}

void GuildTeamBattleView::RefreshUI(GuildSpotType type, const GuildTeamBattleLevel& data) {
    PATCHABLE(GuildTeamBattleView::RefreshUI, type, data);
    m_type = type;
    // A copy, because the rows, the power check and the battle button read it after the server's
    // reply is gone. It must be set before the list below is shown, since SpotHeroRender takes its
    // heroes from it.
    m_SpotData = data;
    UI_Guild_TeamBattleView& view = *mContentPane();
    view.m_typeCon->setSelectedIndex(static_cast<int>(type));
    view.m_herolist->show(data.heroList.size(), this, &GuildTeamBattleView::SpotHeroRender);
    view.m_combat->setText(Helper::GetMoneyStr(data.combat));
    view.m_barnumber->setVar("number", std::to_string(data.percent) + "%")->applyVars();
    view.m_yazhiBar->setMax(100);
    view.m_yazhiBar->setValue(data.percent);
    view.m_betterHeroIcon->setUrl(UIHepler::GetItemSmallIcon(data.superiorHeroId));
    // The camp's power may have changed with the new data, so the same team can become ready or
    // stop being so.
    ShowPower();
}

void GuildTeamBattleView::SpotHeroRender(int index, Guild::UI_fianlworkHeroItem& row) {
    PATCHABLE(GuildTeamBattleView::SpotHeroRender, index, row);
    const int id = m_SpotData.heroList.at(static_cast<size_t>(index)).heroId;
    row.m_icon->setUrl(UIHepler::GetItemSmallIcon(id));
    // Qualities count from 1 and the controller's pages from 0, so quality 3 selects page 2. A
    // hero missing from the config leaves the page unchanged.
    if (const Heroconfig* hero = HeroconfigManager::Instance().GetConfig(id))
        row.m_heroquality->setSelectedIndex(hero->quality - 1);
}

void GuildTeamBattleView::OnHeroClick() {
    PATCHABLE(GuildTeamBattleView::OnHeroClick);
    GuildSys::inst().OpenTeamChooseHeroView(m_SpotData.superiorHeroId, m_SpotData.combat);
}

// Replaces the whole team and rebuilds what depends on it: the four places, the IDs and the total
// power. An empty map clears them all.
void GuildTeamBattleView::SetData(const LineUp& data) {
    PATCHABLE(GuildTeamBattleView::SetData, data);
    UI_Guild_TeamBattleView& view = *mContentPane();
    // This table sets the order of m_HeroIDs, and so the order in which the IDs are sent.
    // Iterating over the map would order them by the enum's values instead.
    const struct {
        E_HeroColor colour;
        UI_HeroCom* place;
        ui::Switch<> isTaken;
    } places[] = {{E_HeroColor::GREEN, view.m_hero1, view.m_greenCon},
                  {E_HeroColor::RED, view.m_hero2, view.m_redCon},
                  {E_HeroColor::BLUE, view.m_hero3, view.m_blueCon},
                  {E_HeroColor::YELLOW, view.m_hero4, view.m_yellowCon}};
    selectedHeroes = data;
    allcombat = 0;
    m_HeroIDs.clear();
    for (const auto& [colour, place, isTaken] : places) {
        const auto chosen = data.find(colour);
        // A colour without a hero gives null, which puts its place into the empty state and adds
        // neither an ID nor power.
        const HeroRef hero = chosen == data.end() ? nullptr : chosen->second;
        isTaken.show(hero != nullptr);
        SetHeroInfoView(*place, hero);
        if (!hero) continue;
        // The bonus is already included, because SelectHero wrote it into this copy of the hero.
        allcombat += hero->combat;
        m_HeroIDs.push_back(hero->ID);
    }
    // Must follow the loop, as it reads the finished total and the number of IDs.
    ShowPower();
}

void GuildTeamBattleView::SetHeroInfoView(UI_HeroCom& item, const HeroRef& heroData) {
    PATCHABLE(GuildTeamBattleView::SetHeroInfoView, item, heroData);
    item.m_stausCtrl.show(heroData != nullptr);
    // Without a hero only the status changes; the other fields keep their last contents.
    if (!heroData) return;
    item.m_qualityCtrl->setSelectedIndex(heroData->quality - 1);
    item.m_icon->setUrl(UIHepler::GetItemSmallIcon(heroData->ID));
    item.m_name->setText(heroData->name);
    item.m_level->setUrl(UIHepler::GetPowerIcon(heroData->combat));
    item.m_levelText->setText(std::to_string(heroData->combat));
    UIVfxDatas::ShowShine(item.m_rareVfx, heroData->quality);
}

// Compares the team with the camp. Both SetData and RefreshUI call it, because either side of the
// comparison can change.
void GuildTeamBattleView::ShowPower() {
    PATCHABLE(GuildTeamBattleView::ShowPower);
    UI_Guild_TeamBattleView& view = *mContentPane();
    const bool isStrong = allcombat >= m_SpotData.combat;
    // Equal power is enough, but all four colours are needed. Against a camp of 4000, four heroes
    // with 4000 together are ready, while three with 5000 are not.
    const bool isReady = m_HeroIDs.size() == colours && isStrong;
    view.m_canEnoughCon.show(isReady);
    view.m_powerTXt->setText(Helper::GetMoneyStr(allcombat));
    // The team's power is red whenever the team isn't ready, so also when it is strong enough but
    // lacks a colour.
    view.m_targetPowerTxt
        ->setVar("teamPower",
                 engine::format(isReady ? "{0}/{1}" : "[color=#ff8a7a]{0}[/color]/{1}", allcombat, m_SpotData.combat))
        ->applyVars();
    view.m_battleBtn->setGreyed(!isReady);
}

void GuildTeamBattleView::OnBattleClick() {
    PATCHABLE(GuildTeamBattleView::OnBattleClick);
    // The missing colour is reported first, since adding that hero may also solve the lack of
    // power. Both checks repeat the conditions of ShowPower, to tell the player which one failed.
    if (m_HeroIDs.size() < colours) return FloatTipsController::inst().ShowTips(oneOfEachColour);
    if (allcombat < m_SpotData.combat) return FloatTipsController::inst().ShowTips(teamIsWeak);
    std::string heroes;
    // The separator goes before every ID but the first, so 11, 25, 32 and 48 become "11_25_32_48".
    for (const int id : m_HeroIDs) heroes += (heroes.empty() ? "" : "_") + std::to_string(id);
    // GuildSpotType counts from 0 and the server's spots from 1, so the first camp is sent as 1.
    startTeamFightSearch(static_cast<int>(m_type) + 1, heroes);
}

// ---- Choosing the team

void GuildTeamChooseHeroView::OnInit() {
    UI_Guild_TeamChooseHeroView& view = *mContentPane();
    CloseBy({view.m_retipbg, view.m_close});
    view.m_sureBtn->onClick.set({this, &GuildTeamChooseHeroView::SureBattleHeros});
    DefaultStates();
}

// The cells depend on two sources that change separately: the fights left in this battle and the
// player's own heroes. Either one redraws the whole list.
void GuildTeamChooseHeroView::AddListeners() {
    m_listening.to(this, &GuildTeamChooseHeroView::HeroListRspd);
    m_listening.to(heroProxy::inst().changed, this, &GuildTeamChooseHeroView::ShowHeroes);
}

void GuildTeamChooseHeroView::DefaultStates() {
    PATCHABLE(GuildTeamChooseHeroView::DefaultStates);
    const auto* camp = uiWindowManager::inst().Showing<GuildTeamBattleView>();
    // The map is copied, so later changes reach the camp only through SelectHero and
    // SureBattleHeros. Without an open camp the selection starts empty.
    m_SelectHeros = camp ? camp->selectedHeroes : LineUp();
    CurCombat();
}

// Both values must be stored before the redraw: HeroRender marks the bonus hero by the ID, and
// CurCombat shows the target.
void GuildTeamChooseHeroView::SetSuperHero(int heroid, int target) {
    PATCHABLE(GuildTeamChooseHeroView::SetSuperHero, heroid, target);
    m_SuperHeroID = heroid;
    targetCombat = target;
    ShowHeroes();
}

void GuildTeamChooseHeroView::HeroListRspd(const GC_Guild_TeamBattleHeroList_Rspd& reply) {
    PATCHABLE(GuildTeamChooseHeroView::HeroListRspd, reply);
    // The reply itself isn't read here. HeroRender looks up the fights in the list that GuildProxy
    // keeps.
    ShowHeroes();
}

void GuildTeamChooseHeroView::ShowHeroes() {
    PATCHABLE(GuildTeamChooseHeroView::ShowHeroes);
    // The grid needs as many rows as the colour with the most heroes. With 3, 5, 2 and 4 heroes it
    // has 5 rows and 20 cells, 6 of them free.
    int longest = 0;
    for (int colour = 1; colour <= colours; ++colour)
        longest = std::max(longest, heroProxy::inst().GetHeroesCountByColro(static_cast<E_HeroColor>(colour)));
    mContentPane()->m_herolist->show(static_cast<size_t>(colours * longest), this,
                                     &GuildTeamChooseHeroView::HeroRender);
    // The selection may have changed as well, so the total and the colour marks are updated with
    // the cells.
    CurCombat();
}

HeroRef GuildTeamChooseHeroView::GetHeroInfoByListIndex(int index) const {
    PATCHABLE(GuildTeamChooseHeroView::GetHeroInfoByListIndex, index);
    // Cells run row by row across the four colours. Index 9 gives colour 9 % 4 + 1 = 2 and place 9
    // / 4 = 2, the third hero of the second colour.
    const auto queue = heroProxy::inst().GetHeroesListByColor(static_cast<E_HeroColor>(index % colours + 1));
    const auto place = static_cast<size_t>(index / colours);
    return queue && place < queue->size() ? (*queue)[place] : nullptr;
}

// Returns the hero's record with the fights left, or null if the server hasn't sent it yet.
static const GuildTeamBattleHero* findTeamBattleHero(int heroId) {
    const std::vector<GuildTeamBattleHero>& all = GuildProxy::inst().m_GuildTeamHeroList.heroList;
    const auto found = std::ranges::find(all, heroId, &GuildTeamBattleHero::heroId);
    return found == all.end() ? nullptr : &*found;
}

void GuildTeamChooseHeroView::HeroRender(int index, UI_teamHeroItem& cell) {
    PATCHABLE(GuildTeamChooseHeroView::HeroRender, index, cell);
    using Rests = UI_teamHeroItem::Rests;
    const HeroRef hero = GetHeroInfoByListIndex(index);
    cell.setVisible(hero != nullptr);
    // Cells are drawn again with other contents, so the old handler must go before the early
    // return. Otherwise a free cell could still select a hero.
    cell.onClick.clear();
    if (!hero) return;
    const auto chosen = m_SelectHeros.find(hero->colour);
    // Compared by ID, because the selection holds copies and not the objects of the hero list.
    cell.m_isSelected.show(chosen != m_SelectHeros.end() && chosen->second->ID == hero->ID);
    cell.m_tcCon.show(hero->ID == m_SuperHeroID);
    cell.m_heroquality->setSelectedIndex(hero->quality - 1);
    cell.m_heroicon->setUrl(UIHepler::GetItemSmallIcon(hero->ID));
    // Include the hero's bonus at this camp, so that the cards add up to the power of the team.
    const int power = hero->ID == m_SuperHeroID ? powerWithBonus(hero->ID) : hero->combat;
    cell.m_levelicon->setUrl(UIHepler::GetPowerIcon(power));
    cell.m_level->setText(std::to_string(power));
    cell.m_name->setText(hero->name);

    const GuildTeamBattleHero* fights = findTeamBattleHero(hero->ID);
    // Until the server has sent the record, the count stays hidden. The hero can be chosen
    // meanwhile, because only a known count of zero makes them tired.
    cell.m_number1->setVisible(fights != nullptr);
    cell.m_number1->setMax(fights ? fights->fightCountLimit : 1);
    cell.m_number1->setValue(fights ? fights->fightCount : 0);
    const bool isTired = fights && fights->fightCount == 0;
    // The count goes down to zero: two fights left of three read "2 / 3", and none left show a red
    // zero.
    cell.m_usecount->setText(!fights   ? ""
                             : isTired ? engine::format("[color=#FF0000]0[/color] / {0}", fights->fightCountLimit)
                                       : engine::format("{0} / {1}", fights->fightCount, fights->fightCountLimit));
    const bool isAway = hero->state == E_HeroState::ExpeditionDispatch;
    // An expedition takes precedence over tiredness when both apply, here and in the tip below.
    cell.m_rests.show(isAway ? Rests::away : isTired ? Rests::tired : Rests::no);
    if (isAway || isTired)
        cell.onClick.set([isAway] { FloatTipsController::inst().ShowTips(isAway ? heroIsOnExpedition : heroIsTired); });
    else
        cell.onClick.set([this, hero] { SelectHero(hero); });
}

// Adds a hero to the team, in place of the one of the same colour. Removes the hero if they were selected already.
void GuildTeamChooseHeroView::SelectHero(const HeroRef& hero) {
    PATCHABLE(GuildTeamChooseHeroView::SelectHero, hero);
    const auto chosen = m_SelectHeros.find(hero->colour);
    if (chosen != m_SelectHeros.end() && chosen->second->ID == hero->ID) {
        m_SelectHeros.erase(chosen);
    } else if (const HeroRef fighter = HeroInfoData::GetHeroInfoData(hero->ID)) {
        // The bonus overwrites the power, so this must be a copy of the hero. In a shared object
        // it would change their power outside this camp too.
        if (fighter->ID == m_SuperHeroID) fighter->combat = powerWithBonus(fighter->ID);
        // The colour is the key, so this replaces any hero of the same colour and the team can't
        // exceed four. If no copy was found, the selection stays as it was.
        m_SelectHeros[hero->colour] = fighter;
    }
    // Remembers the choice without SetData, so the camp's total and IDs stay as confirmed.
    // DefaultStates reads it back when the list is restored.
    if (auto* camp = uiWindowManager::inst().Showing<GuildTeamBattleView>()) camp->selectedHeroes = m_SelectHeros;
    // Draws all cells again, because the hero who lost their place must lose the mark too.
    ShowHeroes();
}

void GuildTeamChooseHeroView::CurCombat() {
    PATCHABLE(GuildTeamChooseHeroView::CurCombat);
    UI_Guild_TeamChooseHeroView& view = *mContentPane();
    int power = 0;
    // No entry is null, since SelectHero stores a hero only after finding one.
    for (const auto& [colour, hero] : m_SelectHeros) power += hero->combat;
    view.m_powerTXt->setText(Helper::GetMoneyStr(power));
    view.m_targetTeamPowerTxt->setVar("power", Helper::GetMoneyStr(power))
        ->setVar("targetPower", Helper::GetMoneyStr(targetCombat))
        ->applyVars();
    view.m_greenoverCon.show(m_SelectHeros.contains(E_HeroColor::GREEN));
    view.m_redoverCon.show(m_SelectHeros.contains(E_HeroColor::RED));
    view.m_blueoverCon.show(m_SelectHeros.contains(E_HeroColor::BLUE));
    view.m_yellowoverCon.show(m_SelectHeros.contains(E_HeroColor::YELLOW));
}

void GuildTeamChooseHeroView::SureBattleHeros() {
    PATCHABLE(GuildTeamChooseHeroView::SureBattleHeros);
    // An incomplete or weak team is accepted here; the camp's battle button checks it later.
    if (auto* camp = uiWindowManager::inst().Showing<GuildTeamBattleView>()) camp->SetData(m_SelectHeros);
    Hide();
}

// ---- The castle

void GuildTeamFinalView::OnInit() {
    UI_Guild_TeamFinalBattleView& view = *mContentPane();
    CloseBy({view.m_exitBtn, view.m_cover});
    view.m_info_btn->onClick.set({this, &GuildTeamFinalView::ShowTipView});
    view.m_battleBtn->onClick.set({this, &GuildTeamFinalView::OnBattleClick});
}

void GuildTeamFinalView::AddListeners() {
    m_listening.to(this, &GuildTeamFinalView::MapRspd);
}

void GuildTeamFinalView::MapRspd(const GC_Guild_TeamBattleData_Rspd& reply) {
    PATCHABLE(GuildTeamFinalView::MapRspd, reply);
    if (reply.errorCode != 0) return;
    if (reply.currentState != EGuildTeamBattleState::Fighting) return Hide();
    // Only the error and the state are taken from the reply. SetInfo reads its numbers from the
    // battle data in GuildProxy, so those must be up to date by now.
    SetInfo();
}

void GuildTeamFinalView::OnShown() {
    mContentPane()->m_isOpenCon.show(true);
    SetInfo();
}

// Draws the window from the stored battle data alone, so it can be called again at any time while
// the window exists.
void GuildTeamFinalView::SetInfo() {
    PATCHABLE(GuildTeamFinalView::SetInfo);
    UI_Guild_TeamFinalBattleView& view = *mContentPane();
    const GC_Guild_TeamBattleData_Rspd& battle = GuildProxy::inst().m_GuildTeamBattleData;
    const int tickets = battle.finalChallengeTicket;
    view.m_maxDamage->setVar("count", Helper::GetMoneyStr(battle.levelFinal.damage))->applyVars();
    view.m_combat->setVar("count", Helper::GetMoneyStr(battle.levelFinal.combat))->applyVars();
    // One ticket reads "1/1"; with none left, the zero is red and the button below turns grey.
    view.m_used->setVar("count", tickets < 1 ? "[color=#ff0000]0[/color]/1" : std::to_string(tickets) + "/1")
        ->applyVars();
    view.m_herolist->show(battle.levelFinal.heroList.size(), this, &GuildTeamFinalView::HeroRender);
    view.m_battleBtn->setGreyed(tickets < 1);
}

void GuildTeamFinalView::HeroRender(int index, Guild::UI_heroitem& row) {
    PATCHABLE(GuildTeamFinalView::HeroRender, index, row);
    const OneHero& hero = GuildProxy::inst().m_GuildTeamBattleData.levelFinal.heroList.at(static_cast<size_t>(index));
    const Heroconfig* config = HeroconfigManager::Instance().GetConfig(hero.heroId);
    // A hero unknown to the config is hidden, but their row still counts, so the indices keep
    // matching the server's list.
    row.setVisible(config != nullptr);
    if (!config) return;
    GuildWindowHelpers::ShowHero(row, hero, index);
    // Comes after ShowHero, so that nothing done to the row there can bring the number back.
    row.m_number1->setVisible(false);
}

void GuildTeamFinalView::ShowTipView() {
    PATCHABLE(GuildTeamFinalView::ShowTipView);
    GuildSys::inst().OpenTeamTipView();
}

void GuildTeamFinalView::OnBattleClick() {
    PATCHABLE(GuildTeamFinalView::OnBattleClick);
    // The same limit that greys the button. Without a ticket the player gets a tip and no search
    // starts.
    if (GuildProxy::inst().m_GuildTeamBattleData.finalChallengeTicket < 1)
        return FloatTipsController::inst().ShowTips(castleAlreadyFought);
    // The player chooses no team for the castle, so there are no IDs to pass.
    startTeamFightSearch(castleSpot, "");
}
