/*
 * Subscribes to network replies and to the window event, and requests pictures one step before
 * they are needed. A fight is prepared in two stages: the accepted search brings the board and the
 * map of the player's rank, and the found rival brings the heroes of both sides. Nothing is
 * requested until Start() has made the subscriptions.
 */
#include "client/app/picture_preloader.h"

#include "client/battle/board/battle_assets.h"
#include "client/config/rank_config.h"
#include "client/core/game_event_type.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/fight.h"
#include "engine/render/picture.h"

using engine::Pictures;

void PicturePreloader::Start() {
    m_listening.to(this, &PicturePreloader::SearchBegins);
    m_listening.to(this, &PicturePreloader::RivalIsFound);
    m_listening.to(this, &PicturePreloader::FightIsOver);
    m_listening.to(GameEventType::EVENT_SHOWWINDOW, this, &PicturePreloader::WindowShows);
}

void PicturePreloader::SearchBegins(const GC_Match_Register_Rspd& reply) {
    if (reply.errorCode != 0) return;
    for (const char* package : {"board", "pvpplay", "SkillPieces"}) Pictures::preload(package);
    // The rank names the map. If either lookup finds nothing, only the general packages above are
    // preloaded.
    const Rankconfig* rank = RankconfigManager::Instance().GetConfig(gameDataPorx::inst()._data.rank);
    const BattleMap* map = rank ? BattleMapsInfo::inst().getHeroInfoByName(rank->battlemap) : nullptr;
    if (!map) return;
    for (const PictureRef& part : {map->mid, map->top, map->bottom})
        if (part) part->texture->preload();
}

void PicturePreloader::RivalIsFound(const GC_Match_Result_Rspd& reply) {
    // The underscore closes the number: "2000" would also be the beginning of "20001_", but
    // "2000_" is not.
    for (const auto* heroes : {&reply.selfHeroList, &reply.matchUserHeroList})
        for (const OneHero& hero : *heroes) Pictures::preload("heroes", std::to_string(hero.heroId) + "_");
}

void PicturePreloader::FightIsOver(const GC_Fight_Result_Rspd&) {
    for (const char* package : {"common", "MainUI", "BattleMainUI", "headicon"}) Pictures::preload(package);
}

// The handler isn't told which window was shown, so it asks about both at each event.
void PicturePreloader::WindowShows() {
    if (uiWindowManager::inst().IsAlreadyShowed("OpenBoxView")) Pictures::preload("HeroCard");
    if (uiWindowManager::inst().IsAlreadyShowed("ShopView"))
        for (const char* package : {"ShopUI", "Shop", "Chest", "headicon"}) Pictures::preload(package);
}
