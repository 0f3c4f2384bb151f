// Operations of features that only scripts call, never the game's own code.
#include <algorithm>
#include <cstdlib>

#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/account/game_ad_manager.h"
#include "client/account/setting_view.h"
#include "client/battle/align_camera.h"
#include "client/battle/board/battle_assets.h"
#include "client/battle/board/hero_base.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/config/text_id.h"
#include "client/core/for_scripts.h"
#include "client/core/logger.h"
#include "client/expedition/expedition_sys.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guild/guild_gold_view.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/main_view.h"
#include "client/lobby/rune_box_views.h"
#include "client/player/game_data_porx.h"
#include "client/resources/hot_update_proxy.h"
#include "client/shop/daily_fortune_info_view.h"
#include "client/shop/shop_sys.h"
#include "client/social/friend_sys.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/tasks/achieve_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"

// ---- The lobby

OFFER_METHOD("BattleMainSys::ShowTaskView", [](BattleMainSys&) { MainView::Open(E_MainViewRelevanceView::TASK); });

// Leads to the same place as BattleMainSys::ShowTaskView, so a change to one belongs in the other
// too.
OFFER_METHOD("BattleMainView::ShowTaskView", [](BattleMainView&) { MainView::Open(E_MainViewRelevanceView::TASK); });
OFFER_METHOD("BattleMainView::ShowExpeditionView", [](BattleMainView&) { ExpeditionSys::inst().ShowExpeditionView(); });
OFFER_METHOD("BattleMainView::ShowFriendView", [](BattleMainView&) { FriendSys::inst().ShowFriendView(); });

// Counts exact matches of one state, so an achievement is counted under Achieved or under
// Rewarded, not under both.
static int countAchievements(EAchievementState state) {
    return static_cast<int>(
        std::ranges::count(AchieveDataPorx::inst().GetAchieveData(), state, &AchievementItem::state));
}
// Leaves out entries in state Achieved. Those are what AchieveView::CheckRedPoint looks for.
OFFER_METHOD("BattleMainSys::AchieveSucCount",
             [](BattleMainSys&) { return countAchievements(EAchievementState::Rewarded); });
OFFER_METHOD("AchieveView::CheckRedPoint",
             [](AchieveView&) { return countAchievements(EAchievementState::Achieved) > 0; });

// Shared by the three views below, so that they show the same tip. The view that a script calls it
// on plays no part.
static void showMissingRunes() {
    static const TextId notEnoughRunes = 100501;
    FloatTipsController::inst().ShowTips(notEnoughRunes);
}
OFFER_METHOD("RuneBoxTipsView::RuneNotEnoughTips", [](RuneBoxTipsView&) { showMissingRunes(); });
OFFER_METHOD("GuildGoldView::RuneNotEnoughTips", [](GuildGoldView&) { showMissingRunes(); });
OFFER_METHOD("GuildGoldLevelUpView::RuneNotEnoughTips", [](GuildGoldLevelUpView&) { showMissingRunes(); });

OFFER_METHOD("ShopSys::HideDailyFortuneInfoView",
             [](ShopSys&) { uiWindowManager::inst().HideWindow<DailyFortuneInfoView>(); });

// Logs in with the id that the proxy already holds, while AccountSys::loginServer below takes the
// id from the script.
OFFER_METHOD("AccountProx::LoginServer", [](AccountProx& player) { player.loginServerRqst(player.getUId()); });
OFFER_METHOD("AccountSys::loginServer",
             [](AccountSys&, const std::string& userId) { AccountProx::inst().loginServerRqst(userId); });
OFFER(GameAdManager::StopCoolTime);
OFFER_METHOD("SettingView::LoadVfx",
             [](SettingView& view) { UIVfxDatas::PlaceOnce(view.mContentPane()->m_vfx, "ui_flash_gold"); });

// Adds up the sizes of all files listed in the update data. Without such data the result is 0, the
// same as for an empty list.
OFFER_METHOD("HotUpdateProxy::GetDownLoadABsSize", [](HotUpdateProxy& update) {
    int size = 0;
    if (update.updateData)
        for (const ABFileData& file : update.updateData->ABFileDatas) size += file.Size;
    return size;
});

// ---- The board

OFFER_METHOD("gameDataPorx::getHeroInfoByType", [](gameDataPorx&, GameHeroType type) {
    // Ignores the player data it is called on and searches HerosInfo, which returns the first
    // listed hero of that colour, or null if there is none.
    return HerosInfo::inst().getHeroInfoByColorType(static_cast<int>(type));
});

// Returns the colour's name with a comma after it, so that names can be strung together. Type 1
// uses names[0] and type 4 uses names[3]; type 5 gives place 4, which is outside the table, and so
// an empty text. A type of 0 would wrap round to a huge place, so the one comparison covers both
// ends.
static std::string colourName(PieceType type) {
    static const TextId names[] = {60027, 60028, 60029, 60030};
    if (type == PieceType::pieceCommon) return "通用，";
    const auto place = static_cast<size_t>(type) - 1;
    return place < std::size(names) ? names[place]() + "，" : "";
}
OFFER_METHOD("NetPlayLogic::ChangeTypeToStr", [](NetPlayLogic&, PieceType type) { return colourName(type); });
// Appends the board to the script's own text and logs the result. The outer index of the board is
// the column, so the loops go through the rows from the highest y down and cross all columns in
// each. The board needs at least one column, because board[0] supplies the height. An empty cell
// adds nothing to its row.
OFFER_METHOD("NetPlayLogic::PrintCurBoard", [](NetPlayLogic&, std::string text) {
    const Board& board = PvpDataProxy::inst().currPvpData.board;
    for (size_t y = board[0].size(); y-- > 0; text += '\n')
        for (const auto& column : board)
            if (column[y]) text += colourName(column[y]->colorType);
    Logger::info(text);
});

// Tests whether two pieces touch, diagonals included, by the larger of the two distances. (2,3)
// and (3,4) give 1 and are adjacent; (2,3) and (4,3) give 2 and are not. A piece isn't adjacent to
// itself, since the distance is 0.
OFFER_METHOD("LocalplayLogic::checkPiecesAdj", [](LocalplayLogic&, const pieceData& a, const pieceData& b) {
    return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) == 1;
});

// Stores the new camp even in a cell without a hero. If there is a hero, it is also turned to the
// forward angles for the player's own camp, or to the back angles for the other.
OFFER_METHOD("piecesprite::CampChanged", [](piecesprite& cell, CampType camp) {
    cell.currCamp = camp;
    const bool own = camp == PvpDataProxy::inst().currPvpData.inCamp;
    if (cell.HeroObj) cell.HeroObj->node()->setLocalEuler(own ? cell.forwardEulerAngles : cell.backEulerAngles);
});

// Flies the cell's hero to a base and then hides the piece. It holds a Ref instead of a plain
// reference because the cell may be gone after the wait, which is why it is tested again. With a
// hero the waits add up to 0.7 seconds, without one to 0.2.
static engine::Routine moveToBase(engine::Ref<piecesprite> cell) {
    if (cell->HeroObj) {
        const piecesSpawn& scene = piecesSpawn::inst();
        // The base depends on what PvpDataProxy says about the camp, not on the cell's currCamp.
        const auto& base = PvpDataProxy::inst().isSelfCamp() ? scene.m_TargetPos : scene.m_SelfPos;
        engine::Node* hero = cell->HeroObj->node();
        AlignCamera::AddToBezier(hero, hero->position(), base->position(), 0.5f, BezierMoveType::moveStright);
        // Covers the whole flight: AlignCamera::Fly() completes one of 0.5 seconds in about 0.45.
        co_await engine::Seconds(0.5);
        if (cell) cell->pieceHide(0.2f, true);
    }
    co_await engine::Seconds(0.2);
}
OFFER_METHOD("piecesprite::HeroMoveToBase", [](piecesprite& cell) { return moveToBase(&cell); });

OFFER_METHOD("HeroBase::DOSkillAnimator", [](HeroBase& hero) { hero.PlayHeroAnima("IsRun"); });
// Clears only the animator's flag. The hero's other state stays as it is.
OFFER_METHOD("HeroBase::onRebirth", [](HeroBase& hero) {
    if (hero.mAnimator) hero.mAnimator->setBool("Death", false);
});
// Without an animator the length is 0, so a script that waits for the clip goes on at once.
OFFER_METHOD("HeroBase::GetLengthByName", [](HeroBase& hero, const std::string& clip) {
    return hero.mAnimator ? hero.mAnimator->length(clip) : 0.0;
});
OFFER_METHOD("HeroBase::GetCurClipByName",
             [](HeroBase& hero, const std::string& clip) { return hero.mAnimator && hero.mAnimator->isPlaying(clip); });
