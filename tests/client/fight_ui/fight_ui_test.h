/*
 * Puts the shared fight data into a known state before a test and turns the proxy's request
 * methods into entries of a text list. The constructor loads the UI packages, empties the data and
 * fills the method slots; a test then works on windows or data and calls takeRequests, which
 * returns the list and leaves it empty. The proxy and the window manager are singletons, so the
 * code under test sees what a test writes through the references here.
 */
#pragma once

#include <string>
#include <vector>

#include "client/config/world_par_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guide/guide_sys.h"
#include "client/player/game_data_porx.h"
#include "client/resources/ui_package_manager.h"
#include "tests/client/client_test.h"

// For tests of the screen and windows of a fight. Each test sets the fight's data itself. Requests to the server are
// recorded instead of being sent.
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
        fight.m_ShowEmo = true;
        fight.m_ExtraTime = false;
        fight.Multiple = 0;
        recordRequest<&PvpDataProxy::MatchResultRqst, "PvpDataProxy::MatchResultRqst">("poll");
        recordRequest<&PvpDataProxy::MatchCancelRqst, "PvpDataProxy::MatchCancelRqst">("cancel");
        recordRequest<&PvpDataProxy::FightDataRqst, "PvpDataProxy::FightDataRqst">("fight data");
        recordRequest<&PvpDataProxy::FightRefreshRqst, "PvpDataProxy::FightRefreshRqst">("refresh");
        recordRequest<&PvpDataProxy::ResulrRqst, "PvpDataProxy::ResulrRqst">("result");
        recordRequest<&PvpDataProxy::EndGameFightRqst, "PvpDataProxy::EndGameFightRqst">("close");
        recordRequest<&PvpDataProxy::GiveUpToFight, "PvpDataProxy::GiveUpToFight">("give up");
        recordRequest<&PvpDataProxy::ChooseHeroToFightData, "PvpDataProxy::ChooseHeroToFightData">("draft");
        recordRequest<&PvpDataProxy::EmoChatToFight, "PvpDataProxy::EmoChatToFight">("chat");
        recordRequest<&PvpDataProxy::CupProtect, "PvpDataProxy::CupProtect">("protect");
        recordRequest<&PvpDataProxy::ChooseHeroToFight, "PvpDataProxy::ChooseHeroToFight">("pick");
    }
    ~FightUi() override {
        // The recorders hold a pointer to this object, so they have to leave the slots before it
        // is destroyed.
        PatchSlotBase::clearClass("PvpDataProxy");
        GuideSys::inst().m_CurGuideIndex = -1;
    }

    // Returns the requests since the last call.
    std::vector<std::string> takeRequests() { return std::exchange(m_requests, {}); }
    // Builds the parameter table as text: a line with columns and types, a line of titles, then a
    // row per pair. {51, 10} becomes "51,10,", where the last comma leaves the description empty.
    static void setWorld(const std::vector<std::pair<int, int>>& values) {
        std::string table = "id(k:u),val(v:u),desc(v:s)\nid,value,what\n";
        for (const auto& [id, value] : values) table += std::to_string(id) + "," + std::to_string(value) + ",\n";
        WorldParconfigManager::Instance().InitConfigByStr(table);
    }

    PvpDataProxy& fight = PvpDataProxy::inst();
    uiWindowManager& windows = uiWindowManager::inst();

    template <auto Method, FixedText Name>
    void recordRequest(const char* request) {
        patchSlot<Method, Name>.fill([this, request](PvpDataProxy&, const auto&... values) {
            std::string line = request;
            ((line += argumentText(values)), ...);
            m_requests.push_back(line);
        });
    }

  private:
    // Zero and empty text add nothing, so a zero between other values disappears without a gap.
    // Other values are cast to int, which also covers enums: under the name "pick", 1 and 20005
    // give "pick 1 20005".
    template <class T>
    static std::string argumentText(const T& value) {
        if constexpr (std::is_same_v<T, std::string>)
            return value.empty() ? "" : " " + value;
        else
            return value == T{} ? "" : " " + std::to_string(static_cast<int>(value));
    }
    std::vector<std::string> m_requests;
};
