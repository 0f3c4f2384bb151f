#pragma once

#include <map>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/heroes.h"
#include "common/messages/player.h"
#include "common/tables/skill_rows.h"
#include "engine/base/action.h"

struct TalentData {
    int Id = 0;
    int Level = 0;
};

struct TalentModel {
    int TalentPoint = 0;                                         // points that the player can still spend
    bool FreeReset = false;                                      // the next reset costs nothing
    int ResetPrice = 0;                                          // gems
    std::map<E_TalentType, std::vector<TalentData>> TalentDict;  // learnt talents, by tree
};

// Model of the talents that the player has learnt. The server decides what can be learnt, and sends the result.
class TalentProxy : public Singleton<TalentProxy>, public IModleProx {
  public:
    TalentModel data;
    E_TalentType currTalentType = E_TalentType::Asset;  // the tree that the window shows
    engine::Event<> changed;

    void OnEnter() override;
    void Forget() override;

    int LevelOf(int talentId) const;
    // Returns the sum of what all learnt talents add to an effect. Effects are numbers of the talent table.
    int ValueOf(int effect) const;
    // Returns by how much this effect raises a gain, or lowers a price. The effect must be in percent.
    int BonusOf(int effect, int amount) const;

    void GetTalentData();
    void TalentLevelUp(int id);
    void TalentReset();

  private:
    void CatchUp();
    void TalentDataRspd(const GC_Talent_Data_Rspd& reply);
    void TalentRestRspd(const GC_Talent_Reset_Rspd& reply);
    void TalentLevelUpRspd(const GC_Talent_LevelUp_Rspd& reply);
    void UserDataChangeRspd(const GC_User_DataChange_Rspd& reply);
    void SetTalentDataDict(const std::vector<OneTalent>& talents);
    void Learn(const OneTalent& talent);
};
