#pragma once

#include <string>
#include <vector>

#include "client/config/world_par_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guide/guide_sys.h"
#include "client/player/game_data_porx.h"
#include "client/resources/ui_package_manager.h"
#include "tests/client/client_test.h"

// The screen and the windows of a fight, with a fight made up by the test. What they ask of the server is written down
// instead.
class FightUi : public ClientTest {
  protected:
    FightUi() {
        for (const char* package : {"common", "MsgBoxUI", "BattleMainUI", "pvpplay"})
            UIPackageManager::inst().AddPackages(package);
        GuideSys::inst().m_CurGuideIndex = 30;
        gameDataPorx::inst()._data = {};
        fight.currPvpData = {};
        fight.MatchResultData = {};
        fight.RefreshData = {};
        fight.GameOverResult = {};
        fight.m_matchType = EMatchType::Fight;
        fight.m_ReceivedMatchResult = true;
        fight.m_ShowEmo = true;
        fight.m_ExtraTime = false;
        fight.Multiple = 0;
        record<&PvpDataProxy::MatchResultRqst, "PvpDataProxy::MatchResultRqst">("poll");
        record<&PvpDataProxy::MatchCancelRqst, "PvpDataProxy::MatchCancelRqst">("cancel");
        record<&PvpDataProxy::FightDataRqst, "PvpDataProxy::FightDataRqst">("fight data");
        record<&PvpDataProxy::FightRefreshRqst, "PvpDataProxy::FightRefreshRqst">("refresh");
        record<&PvpDataProxy::ResulrRqst, "PvpDataProxy::ResulrRqst">("result");
        record<&PvpDataProxy::EndGameFightRqst, "PvpDataProxy::EndGameFightRqst">("close");
        record<&PvpDataProxy::GiveUpToFight, "PvpDataProxy::GiveUpToFight">("give up");
        record<&PvpDataProxy::ChooseHeroToFightData, "PvpDataProxy::ChooseHeroToFightData">("draft");
        record<&PvpDataProxy::EmoChatToFight, "PvpDataProxy::EmoChatToFight">("chat");
        record<&PvpDataProxy::CupProtect, "PvpDataProxy::CupProtect">("protect");
        record<&PvpDataProxy::ChooseHeroToFight, "PvpDataProxy::ChooseHeroToFight">("pick");
    }
    ~FightUi() override {
        PatchSlotBase::clearClass("PvpDataProxy");
        GuideSys::inst().m_CurGuideIndex = -1;
    }

    // In steps of a tenth, as frames come.
    static void pass(double seconds) {
        for (int i = 0; i < static_cast<int>(seconds * 10 + 0.5); ++i) frame();
    }
    // What was asked since the last call.
    std::vector<std::string> asked() { return std::exchange(m_asked, {}); }
    static void setWorld(const std::vector<std::pair<int, int>>& values) {
        std::string table = "id(k:u),val(v:u),desc(v:s)\nid,value,what\n";
        for (const auto& [id, value] : values) table += std::to_string(id) + "," + std::to_string(value) + ",\n";
        WorldParconfigManager::Instance().InitConfigByStr(table);
    }

    PvpDataProxy& fight = PvpDataProxy::inst();
    uiWindowManager& windows = uiWindowManager::inst();

    template <auto Method, FixedText Name>
    void record(const char* request) {
        patchSlot<Method, Name>.fill([this, request](PvpDataProxy&, const auto&... values) {
            std::string line = request;
            ((line += said(values)), ...);
            m_asked.push_back(line);
        });
    }

  private:
    template <class T>
    static std::string said(const T& value) {
        if constexpr (std::is_same_v<T, std::string>)
            return value.empty() ? "" : " " + value;
        else
            return value == T{} ? "" : " " + std::to_string(static_cast<int>(value));
    }
    std::vector<std::string> m_asked;
};
