/*
 * Holds the learnt talents as the server last reported them, and computes their effects for the
 * rest of the game. Requests leave the data untouched; a successful reply changes it and then
 * raises `changed`, on which the views redraw. A full list replaces all talents and a level-up
 * touches just one, but both store them through Learn.
 */
#include "client/heroes/talent_proxy.h"

#include <algorithm>

#include "client/config/skill_config.h"
#include "client/net/net_manager.h"
#include "common/enums.h"

void TalentProxy::OnEnter() {
    m_listening.to(this, &TalentProxy::TalentDataRspd);
    m_listening.to(this, &TalentProxy::TalentRestRspd);
    m_listening.to(this, &TalentProxy::TalentLevelUpRspd);
    m_listening.to(this, &TalentProxy::UserDataChangeRspd);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &TalentProxy::CatchUp);
}

// Assigning a fresh object resets the model and the chosen tree together.
void TalentProxy::Forget() {
    *this = TalentProxy();
}

// Searches all trees, since the caller gives only the id. A talent that isn't learnt has level 0.
int TalentProxy::LevelOf(int talentId) const {
    for (const auto& [tree, talents] : data.TalentDict)
        for (const TalentData& talent : talents)
            if (talent.Id == talentId) return talent.Level;
    return 0;
}

int TalentProxy::ValueOf(int effect) const {
    const TalentConfigManager& table = TalentConfigManager::Instance();
    int sum = 0;
    // Talents with the same effect add up: values of 2 and 4 at their present levels give 6.
    for (const auto& [tree, talents] : data.TalentDict)
        for (const TalentData& talent : talents)
            if (const TalentConfig* row = table.GetConfig(talent.Id); row && row->effect == effect)
                sum += table.GetTalentEffectValue(talent.Id, talent.Level);
    return sum;
}

// Rounds up, as the server does.
int TalentProxy::BonusOf(int effect, int amount) const {
    // Adding 99 before the division rounds any remainder up. An amount of 50 at 3 percent gives
    // (150 + 99) / 100 = 2, and 100 at 3 percent gives 399 / 100 = 3. This holds as long as the
    // product isn't negative.
    return (amount * ValueOf(effect) + 99) / 100;
}

void TalentProxy::CatchUp() {
    // An empty model sends no request here; the hero page and the talent window ask for the data
    // themselves when they open.
    if (data.TalentPoint > 0 || !data.TalentDict.empty()) GetTalentData();
}

// The player gets a talent point with each new level.
void TalentProxy::UserDataChangeRspd(const GC_User_DataChange_Rspd& reply) {
    if (reply.errorCode == 0 && reply.dataType == EUserDataChangeType::Level) GetTalentData();
}

void TalentProxy::GetTalentData() {
    CG_Talent_Data_Rqst().Send(0);
}

void TalentProxy::TalentLevelUp(int id) {
    CG_Talent_LevelUp_Rqst{.talentId = id}.Send(0);
}

void TalentProxy::TalentReset() {
    CG_Talent_Reset_Rqst{.useGem = data.FreeReset ? 0 : 1}.Send(0);
}

void TalentProxy::TalentDataRspd(const GC_Talent_Data_Rspd& reply) {
    if (reply.errorCode != 0) return;
    data.TalentPoint = reply.talentPoint;
    data.FreeReset = reply.canFreeReset == 1;
    data.ResetPrice = reply.resetCostGem;
    SetTalentDataDict(reply.talentList);
    changed.raise();
}

void TalentProxy::TalentRestRspd(const GC_Talent_Reset_Rspd& reply) {
    if (reply.errorCode != 0) return;
    data.TalentPoint = reply.talentPoint;
    SetTalentDataDict(reply.talentList);
    changed.raise();
}

void TalentProxy::TalentLevelUpRspd(const GC_Talent_LevelUp_Rspd& reply) {
    if (reply.errorCode != 0) return;
    data.TalentPoint = reply.talentPoint;
    Learn(reply.talent);
    changed.raise();
}

void TalentProxy::SetTalentDataDict(const std::vector<OneTalent>& talents) {
    // Without this, talents missing from the new list, as after a reset, would still count as
    // learnt.
    data.TalentDict.clear();
    for (const OneTalent& talent : talents) Learn(talent);
}

// Adds or updates a learnt talent. Ignores talents that the talent table doesn't have.
void TalentProxy::Learn(const OneTalent& talent) {
    const TalentConfig* row = TalentConfigManager::Instance().GetConfig(talent.talentId);
    if (!row) return;
    // Creates the tree with its first talent. As unknown talents have returned before this,
    // TalentDict stays empty until something is stored, and CatchUp and the window's reset button
    // rely on that.
    std::vector<TalentData>& tree = data.TalentDict[row->type];
    const auto known = std::ranges::find(tree, talent.talentId, &TalentData::Id);
    if (known == tree.end())
        tree.push_back({talent.talentId, talent.level});
    else
        known->Level = talent.level;
}
