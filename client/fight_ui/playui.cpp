#include "client/fight_ui/playui.h"

void playui::InitStart() {}
void playui::UpdateInfoUI() {}
void playui::updateBaseHp(bool isSelf, int lastHP, int talentID, int talentNum) {}
void playui::onChangeState(int bouts) {}
void playui::ShowRound(bool selfRound) {}
void playui::RemainUITime(int roundid, bool isShow) {}
void playui::SetRound(int roundid) {}
void playui::ShowPieceTip(int count) {}
void playui::ToGiveUp(int roundid) {}
void playui::SetOvertimeFlag(bool open) {}
void playui::ShowMoveSkillPieces(int skillID) {}
void playui::RemoveItemMoveSkill(int skillID) {}
void playui::RemoveAllItemSkill() {}
void playui::MoveSkillPieces() {}
void playui::HideMoveSkillPieces(piecesprite* hero) {}
void playui::ShowSkillCGPieces(int heroID, bool isDelay) {}
void playui::ShowEmo(bool isSelf, int id) {}
void playui::ShowPhrase(bool isSelf, int id) {}
void playui::ShowDisConnected(bool show) {}
void playui::EnemyGiveUp(bool show) {}
void playui::ShowGameResult(bool isWin) {}
