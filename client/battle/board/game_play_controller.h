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

// Drives a battle: takes the player's line, polls the server, plays the rounds that come, and tells the battle's
// screen.
class GamePlayController : public SingletonMono<GamePlayController>, public IGameSystem {
  public:
    static inline bool isInBattle = false;  // a fight is on the board

    bool canInput = false;       // a line may be started
    bool firstcanInput = false;  // input was opened in this round
    engine::Ref<playui> ui;      // the battle's screen, or none
    engine::Ref<engine::Sprite> BoardMid, BoardTop, BoardBtm, offPressSpr;
    engine::Ref<engine::Node> m_Bloom, m_Outline, m_OutlineCamrea;
    int m_GuideLineIndex = 0;     // guided lines so far
    bool m_25GuideIndex = false;  // the guide has told of the first skill piece on a line
    bool isPressInGuide = false;  // the guide began the line

    void OnEnter() override;
    void OnExit() override;
    void OnUpdate() override;
    // Ends what is being played, with the events that wait.
    void StopAllEvent();
    void SetBattleBg();
    void changeCamp(CampType camp, int currBouts);
    void SetDelayTime(int roundid, bool isShow);
    void SetRoundID(int roundid);
    void SetGiveUpUI(int roundid);
    void ShowEmo(bool isSelf, int emoID);
    void onAttackRspd(std::vector<AttackRspd> list);
    void OperatingRspd(const ::OperatingRspd& rspd);

    // Costly effects; the camera switches them off where they make the game slow.
    void OpenBattleShadow();
    void CloseBattleShadow();
    void OpenBattleBloom();
    void CloseBattleBloom();

    void onPieceMouseDown(piecesprite* view);
    void onPieceMouseEnter(piecesprite* view);
    void onPieceResetSize();
    // The way of a line through these pieces, whoever draws it. None: nothing.
    void ShowWay(const std::vector<engine::Ref<piecesprite>>& line);
    // The player's turn has run out, whatever his finger still draws.
    void TimeIsUp();
    // The player has drawn over it.
    bool IsOnLine(const piecesprite* view) const;

    // The guided lines of the tutorial.
    void SetGuidePieceLight();
    void CheckSelfGuide(const std::string& text);
    void HideSelfGuide();
    void RestGuidePieces();

  private:
    void initGameBoard();
    void StartBattleEvent();
    engine::Routine RefreshRoundEvent();
    void OpenResult(bool isWin);
    void Poll(float seconds);
    void OfferHint(float seconds);
    void onPieceMouseUp();
    // Now, or as soon as the server has opened the turn that the screen shows already.
    bool mayDraw() const;
    void Extend(piecesprite* view);
    void CutBack(piecesprite* view);
    void LetGo();
    bool RefusedByGuide();
    void SendLine();
    bool checkBorder(piecesprite* view);
    void CheckPieceGrey(piecesprite* view);
    void onFirstPiece();
    void CheckPiecesPower(piecesprite* view);
    void SetShowOffPress(bool isShow, engine::Node* at);
    bool GuideMoveTrue(piecesprite* view);
    bool GuideMoveFirstTrue(piecesprite* first, piecesprite* last);
    void ShowGuidedLine(const std::vector<engine::Vec3>& line);
    void TellToFollowTheHand();

    float m_RefreshCD = 0, m_MoveTipTime = 0;
    double m_UpdatedAt = 0;
    bool m_IsShowTipMove = false;
    bool startLine = false;
    bool m_isTurnShown = false;  // the player's turn has been announced on this board
    bool m_isLineReady = false;  // a line that was drawn before the server took any
    PieceType currSelectPieceType = PieceType::pieceEmpty;
    std::vector<engine::Ref<piecesprite>> OperatingpiecesLine, tempList;
    engine::Ref<piecesprite> m_tapped;  // where the finger came down
    engine::Ref<LineRibbon> m_way;
};
