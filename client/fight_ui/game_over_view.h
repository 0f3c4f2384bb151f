#pragma once

#include <functional>
#include <string>

#include "client/ui/ui_window_base.h"
#include "ui_packages/pvpplay/UI_gameoverUI.h"

enum class EAdType;
enum class ECupRankProtectType;
struct GC_Fight_ChestKey_Rspd;

// Shows the result of a fight: victory or defeat, the cups, runes, gold and chest, and at most one offer. The lobby is
// already open below this window.
class GameOverView : public UIWindowBase<pvpplay::UI_gameoverUI> {
  public:
    // Shows victory or defeat. RefreshUI() shows everything else.
    void SetInfo(bool isWin);
    void RefreshUI();
    // Runs when the player has saved their cups or their rank.
    void CupProtect();
    void SetAdReward();
    // Removes the offer. Only scripts call it.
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
