#pragma once

#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"
#include "client/core/system_registry.h"

namespace engine {
class Sprite;
}
class LineRibbon;
class playui;

// Controls a battle: takes the line that the player draws, polls the server, plays the events of each round and updates
// the battle's screen.
class GamePlayController : public SingletonMono<GamePlayController>, public IGameSystem {
  public:
    static inline bool isInBattle = false;  // whether a fight is on the board

    bool canInput = false;       // the player may draw a line
    bool firstcanInput = false;  // input was already opened once in this round
    engine::Ref<playui> ui;      // the battle's screen, or null
    engine::Ref<engine::Sprite> BoardMid, BoardTop, BoardBtm, offPressSpr;
    engine::Ref<engine::Node> m_Bloom, m_Outline, m_OutlineCamrea;
    int m_GuideLineIndex = 0;     // number of tutorial lines shown so far
    bool m_25GuideIndex = false;  // the tutorial has explained the first line with a skill piece
    bool isPressInGuide = false;  // the tutorial shows a line, and only that line is accepted

    void OnEnter() override;
    void OnExit() override;
    void OnUpdate() override;
    // Stops the event that is being played, and discards those that wait.
    void StopAllEvent();
    void SetBattleBg();
    void changeCamp(CampType camp, int currBouts);
    void SetDelayTime(int roundid, bool isShow);
    void SetRoundID(int roundid);
    void SetGiveUpUI(int roundid);
    void ShowEmo(bool isSelf, int emoID);
    void onAttackRspd(std::vector<AttackRspd> list);
    void OperatingRspd(const ::OperatingRspd& rspd);

    // Costly effects: the outline around heroes (called shadow here) and the bloom. AlignCamera::CheckFPS() switches
    // them off if they make the game slow.
    void OpenBattleShadow();
    void CloseBattleShadow();
    void OpenBattleBloom();
    void CloseBattleBloom();

    void onPieceMouseDown(piecesprite* view);
    void onPieceMouseEnter(piecesprite* view);
    void onPieceResetSize();
    // Shows the path of a line that either player draws. An empty line hides it.
    void ShowWay(const std::vector<engine::Ref<piecesprite>>& line);
    // Lets the player draw again in the same turn, because their line didn't count.
    void ReopenInput();
    // Ends the input when the turn's time is up. A line that the player is still drawing is sent if it is long enough.
    void TimeIsUp();
    // Returns whether the line that the player is drawing contains this piece.
    bool IsOnLine(const piecesprite* view) const;

    // Lines that the tutorial shows and the player has to repeat.
    void SetGuidePieceLight();
    void CheckSelfGuide(const std::string& text);
    void HideSelfGuide();
    void RestGuidePieces();

  private:
    void initGameBoard();
    void StartBattleEvent();
    engine::Routine RefreshRoundEvent();
    void OpenResult(bool isWin);
    void PollServer(float seconds);
    void ShowHintIfIdle(float seconds);
    void onPieceMouseUp();
    // Returns whether the player may draw a line. They can start when the screen announces their turn, even if the
    // server hasn't opened it yet.
    bool canDraw() const;
    void ExtendLine(piecesprite* view);
    void ShortenLineTo(piecesprite* view);
    void CancelDrawing();
    bool IsRefusedByGuide();
    void SendLine();
    bool checkBorder(piecesprite* view);
    void CheckPieceGrey(piecesprite* view);
    void onFirstPiece();
    void CheckPiecesPower(piecesprite* view);
    void SetShowOffPress(bool isShow, engine::Node* at);
    bool GuideMoveTrue(piecesprite* view);
    bool GuideMoveFirstTrue(piecesprite* first, piecesprite* last);
    void ShowGuidedLine(const std::vector<engine::Vec3>& line);
    void ShowFollowHandTip();

    float m_RefreshCD = 0, m_MoveTipTime = 0;
    double m_UpdatedAt = 0;
    bool m_IsShowTipMove = false;
    bool startLine = false;
    bool m_isTurnShown = false;  // the screen has announced the player's turn
    bool m_isLineReady = false;  // a finished line waits until the server opens the turn
    PieceType currSelectPieceType = PieceType::pieceEmpty;
    std::vector<engine::Ref<piecesprite>> OperatingpiecesLine, tempList;
    engine::Ref<piecesprite> m_tapped;  // the piece on which the finger went down
    engine::Ref<LineRibbon> m_ribbon;
};
