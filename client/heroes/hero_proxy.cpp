/*
 * Keeps the player's hero records in step with the server's replies. Item replies fill the
 * collection and hero replies fill the team, while level-up replies update both the inventory
 * entry and the hero record. The reply handlers change the records first, then rebuild the lists
 * by colour, and raise any events last, so that listeners see finished data. The request methods
 * only send a message; the result arrives later in one of the handlers. After a level-up, the hero
 * data is requested again.
 */
#include "client/heroes/hero_proxy.h"

#include <algorithm>

#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/net/net_manager.h"
#include "client/rewards/item_proxy.h"
#include "common/messages/fight.h"
#include "common/messages/heroes.h"

static bool isHero(int itemId) {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId);
    return row && row->type == E_ItemType::HERO;
}

void heroProxy::OnEnter() {
    PATCHABLE(heroProxy::OnEnter);
    m_listening.to(this, &heroProxy::heroDataRspd);
    m_listening.to(this, &heroProxy::HeroLevelUpRspd);
    m_listening.to(this, &heroProxy::ItemDataRspd);
    m_listening.to(this, &heroProxy::ItemChangeRspd);
    m_listening.to(this, &heroProxy::LevelUPHerosRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &heroProxy::UpdateRemainTime);
    // Creates the four colour entries even without heroes, so that GetHeroesListByColor() gives an
    // empty list rather than null before the first reply.
    UpdateAllColorHeroes();
}

void heroProxy::Forget() {
    PATCHABLE(heroProxy::Forget);
    *this = heroProxy();
    UpdateAllColorHeroes();
}

HeroRef heroProxy::GetHeroById(int heroId) const {
    PATCHABLE(heroProxy::GetHeroById, heroId);
    const auto hero = HeroData.heroes.find(heroId);
    return hero == HeroData.heroes.end() ? nullptr : hero->second;
}

int heroProxy::GetHeroesCountByColro(E_HeroColor color) const {
    PATCHABLE(heroProxy::GetHeroesCountByColro, color);
    // Counts the cached list, not the collection, so the number is right only after
    // UpdateAllColorHeroes() has run. An unknown colour counts as 0.
    const std::vector<HeroRef>* list = GetHeroesListByColor(color);
    return list ? static_cast<int>(list->size()) : 0;
}

std::vector<HeroRef> heroProxy::GetHeroesByColor(E_HeroColor color) const {
    PATCHABLE(heroProxy::GetHeroesByColor, color);
    std::vector<HeroRef> list;
    for (const auto& [id, hero] : HeroData.heroes)
        if (hero->colour == color) list.push_back(hero);
    // Sorts by combat from high to low. The sort is stable, so equal heroes keep the collection's
    // order: combats 300, 500, 300 become 500, the first 300, the second 300.
    std::ranges::stable_sort(list, std::ranges::greater(), &HeroInfoData::combat);
    return list;
}

bool heroProxy::CheckInTeam(int heroid) const {
    PATCHABLE(heroProxy::CheckInTeam, heroid);
    return std::ranges::any_of(HeroData.battleTeam.heroes,
                               [heroid](const auto& place) { return place.second && place.second->ID == heroid; });
}

bool heroProxy::CheckBattleHeroUpgrade() const {
    PATCHABLE(heroProxy::CheckBattleHeroUpgrade);
    return std::ranges::any_of(HeroData.battleTeam.heroes,
                               [](const auto& place) { return place.second && place.second->CheckLevelUp(); });
}

HeroRef heroProxy::OneHero2HeroInfoData(const OneHero& data) {
    HeroRef hero = HeroInfoData::GetHeroInfoData(data.heroId);
    if (!hero) return nullptr;
    // Level and power are taken from the message, and the record isn't added to the player's
    // collection.
    hero->rank = data.level;
    hero->combat = data.combat;
    return hero;
}

void heroProxy::SetHeroTrialLevel(int heroId, int trialLv) {
    PATCHABLE(heroProxy::SetHeroTrialLevel, heroId, trialLv);
    if (const HeroRef hero = GetHeroById(heroId)) hero->heroTrialLevel = trialLv;
}

void heroProxy::HeroListEvent() {
    PATCHABLE(heroProxy::HeroListEvent);
    CG_Hero_Data_Rqst().Send(0);
}

// If level-ups may soon cost more than the player sees, asks them to wait, and returns true. Prices rise when talents
// are reset, and with each level. `otherLevelUp`: the command of the other request that levels up heroes.
static bool mustWaitForPrices(int otherLevelUp) {
    NetManager& net = NetManager::inst();
    return net.MustWaitFor(CG_Talent_Reset_Rqst::wCmd) || net.MustWaitFor(otherLevelUp);
}

void heroProxy::LevelUPEvent(int heroId, int type) {
    PATCHABLE(heroProxy::LevelUPEvent, heroId, type);
    if (mustWaitForPrices(CG_Hero_LevelUpList_Rqst::wCmd)) return;
    CG_Hero_LevelUp_Rqst{.heroId = heroId, .useGem = type}.Send(0);
}

void heroProxy::LevelUpHeroListEvent(const std::vector<int>& heroLists, int usegem) {
    PATCHABLE(heroProxy::LevelUpHeroListEvent, heroLists, usegem);
    if (mustWaitForPrices(CG_Hero_LevelUp_Rqst::wCmd)) return;
    CG_Hero_LevelUpList_Rqst{.heroIdList = heroLists, .useGem = usegem}.Send(0);
}

void heroProxy::AddTeamEvent(int heroId) {
    PATCHABLE(heroProxy::AddTeamEvent, heroId);
    CG_Hero_AddTeam_Rqst{.heroId = heroId}.Send(0);
}

void heroProxy::TraingEvent() {
    PATCHABLE(heroProxy::TraingEvent);
}

// Returns the hero's record, and adds it to the collection if it is new. Returns null if there is no such hero.
HeroRef heroProxy::Known(int heroId) {
    PATCHABLE(heroProxy::Known, heroId);
    if (HeroRef hero = GetHeroById(heroId)) return hero;
    const HeroRef hero = HeroInfoData::GetHeroInfoData(heroId);
    if (!hero) return nullptr;
    return HeroData.heroes[heroId] = hero;
}

// Ignores items that aren't heroes, and ids without hero data. The colour lists aren't rebuilt
// here: the caller does that once after its last item, since a rebuild goes through the whole
// collection for each colour.
void heroProxy::TakeItem(const OneItem& item) {
    PATCHABLE(heroProxy::TakeItem, item);
    const HeroRef hero = isHero(item.itemId) ? Known(item.itemId) : nullptr;
    if (!hero) return;
    hero->UpdateHeroInfoData();
    hero->state = item.expeditionState != 0 ? E_HeroState::ExpeditionDispatch : E_HeroState::None;
    hero->expeditionRemainTime = item.expeditionRemainTime;
}

// Replaces the collection. The team keeps its old records until the server sends the team, which it does next.
void heroProxy::ItemDataRspd(const GC_Item_Data_Rspd& reply) {
    PATCHABLE(heroProxy::ItemDataRspd, reply);
    if (reply.errorCode != 0) return;
    // Clearing first drops heroes that the reply no longer lists. TakeItem() adds the others again
    // through Known().
    HeroData.heroes.clear();
    for (const OneItem& item : reply.itemList) TakeItem(item);
    UpdateAllColorHeroes();
}

void heroProxy::ItemChangeRspd(const GC_Item_Change_Rspd& reply) {
    PATCHABLE(heroProxy::ItemChangeRspd, reply);
    if (reply.errorCode != 0 || !isHero(reply.item.itemId)) return;
    TakeItem(reply.item);
    UpdateAllColorHeroes();
    changed.raise();
}

void heroProxy::heroDataRspd(const GC_Hero_Data_Rspd& reply) {
    PATCHABLE(heroProxy::heroDataRspd, reply);
    if (reply.errorCode != 0) return;
    std::vector<int> newcomers;
    for (const int heroId : reply.teamList) {
        const HeroRef hero = Known(heroId);
        if (!hero) continue;
        // Puts the hero in the place of its colour and takes out the previous one. Ids are
        // compared, not records, because a reload of the inventory replaces the records. If red
        // held hero 7 and now gets 9, then 9 is a newcomer; a place that was empty gives no
        // newcomer.
        const HeroRef before = std::exchange(HeroData.battleTeam.heroes[hero->colour], hero);
        if (before && before->ID != heroId) newcomers.push_back(heroId);
    }
    // Known() may have added heroes above, so the lists are rebuilt before listeners read them.
    UpdateAllColorHeroes();
    for (const HeroTrial& trial : reply.trialList) SetHeroTrialLevel(trial.heroId, trial.trialLevel);
    changed.raise();
    for (const int heroId : newcomers) joined.raise(heroId);
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_CHECKHEROLEVELUP);
}

void heroProxy::Levelled(const OneItem& item) {
    PATCHABLE(heroProxy::Levelled, item);
    std::map<int, OneItem>& inventory = ItemProxy::inst().itemDatas;
    // UpdateHeroInfoData() gets no item, so the new one goes into the inventory before that call.
    // An item that the inventory lacks isn't added to it.
    if (const auto owned = inventory.find(item.itemId); owned != inventory.end()) owned->second = item;
    if (const HeroRef hero = Known(item.itemId)) hero->UpdateHeroInfoData();
}

void heroProxy::HeroLevelUpRspd(const GC_Hero_LevelUp_Rspd& reply) {
    PATCHABLE(heroProxy::HeroLevelUpRspd, reply);
    if (reply.errorCode != 0) return;
    Levelled(reply.item);
    UpdateAllColorHeroes();
    // HeroLevelUpView shows this hero, so it is stored before the window opens. The reply to a
    // list request leaves it alone.
    LvUpData = reply.item;
    changed.raise();
    levelled.raise(reply.item.itemId);
    HeroListEvent();
}

void heroProxy::LevelUPHerosRspd(const GC_Hero_LevelUpList_Rspd& reply) {
    PATCHABLE(heroProxy::LevelUPHerosRspd, reply);
    if (reply.errorCode != 0) return;
    // All records are updated before the first event. With heroes 3 and 5, a listener told about 3
    // already finds 5 at its new level, and `changed` is raised once, not twice.
    for (const OneItem& item : reply.itemList) Levelled(item);
    UpdateAllColorHeroes();
    changed.raise();
    for (const OneItem& item : reply.itemList) levelled.raise(item.itemId);
    HeroListEvent();
}

// Only counts down what windows show. When an expedition ends, the server sends the hero's item.
void heroProxy::UpdateRemainTime() {
    PATCHABLE(heroProxy::UpdateRemainTime);
    // The count stops at 0, but the state stays ExpeditionDispatch until TakeItem() sets it from
    // the server's item.
    for (const auto& [id, hero] : HeroData.heroes)
        if (hero->state == E_HeroState::ExpeditionDispatch && hero->expeditionRemainTime > 0)
            --hero->expeditionRemainTime;
}

void heroProxy::UpdateAllColorHeroes() {
    PATCHABLE(heroProxy::UpdateAllColorHeroes);
    // Only these four colours get a list. This must run after heroes are added or their combat
    // changes, or the lists miss heroes or keep an old order.
    for (const E_HeroColor colour : {E_HeroColor::RED, E_HeroColor::BLUE, E_HeroColor::GREEN, E_HeroColor::YELLOW})
        allColorHeroes[colour] = GetHeroesByColor(colour);
}

OFFER(heroProxy::GetHeroesListByColor);
