#pragma once

#include <functional>
#include <string>

#include "client/ui/ui_window_base.h"
#include "ui_packages/pvpplay/UI_gameoverUI.h"

enum class EAdType;
enum class ECupRankProtectType;
struct GC_Fight_ChestKey_Rspd;

// What the fight brought: won or lost, the cups, runes, gold and a chest, and at most one offer to get more out of it.
// The lobby stands below it already.
class GameOverView : public UIWindowBase<pvpplay::UI_gameoverUI> {
  public:
    GameOverView() { CloseOnEscape(); }
    // The outcome, when the window opens; RefreshUI() follows with all the rest.
    void SetInfo(bool isWin);
    void RefreshUI();
    // The offer that saves cups or rank took effect.
    void CupProtect();
    void SetAdReward();
    // For scripts: there is no offer any more.
    void ChestOver();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;
    bool MayCloseOnEscape() const override;

  private:
    using Offer = pvpplay::UI_gameoverUI::ExtraState;
    using Tips = pvpplay::UI_ProtectTips::TipsTxtCtrl;

    void TellFavour();
    void SetResult();
    void TellForfeit(bool isWin);
    void TellWhatHelps();
    void ShowCoins();
    void ShowChest();
    void ShowOffer();
    void OfferProtection(ECupRankProtectType type);
    void ShowPrice();
    void OfferAd(Offer offer, Tips tip, EAdType type, int fight);
    void ShowExtra(Offer offer, Tips tip, const engine::Action<>& take);
    void ScoreChange();
    // Counts while the cups' animation plays.
    void CountCups(int from, int to, std::function<void(int)> show);
    void ShowNewRank();
    void PredictRank();
    void RuneCountChage();
    void CountRunes(ui::RichTextField* field, int count, int most, const std::string& detail);
    void CheckBattleCount();
    void OnOkBtnClick();
    void GotoHeroView();
    void GoToBaseView();
    void FightChestKeyOpenRspd(const GC_Fight_ChestKey_Rspd& reply);
};
