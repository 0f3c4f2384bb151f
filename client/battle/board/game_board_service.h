#pragma once

#include <array>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"

// The grid of cell views. Its node is the root of the board.
class GameBoardService : public SingletonMono<GameBoardService> {
  public:
    static constexpr int horizontal_count = board::columns, vertical_count = board::rows;
    static constexpr float horizontalPieceInterval = 2.6f, verticalPieceInterval = 2.3f;

    std::array<std::array<engine::Ref<piecesprite>, vertical_count>, horizontal_count> slots;  // by column and row

    // Where a cell stands below the board's root; beyond the board the last cell's place.
    static void getPosintor(int x, int y, float& px, float& py);
    // One coordinate, also of differences.
    static float getPosintorX(int x);
    static float getPosintorY(int y);

    // Views for all records of the model; heroes come after them.
    void initBoard();
    CampType checkpieceCamp(const piecesprite* view) const;
    // By flat index, x + 5y. None outside the board.
    piecesprite* GetPiecesprite(int index) const;
    piecesprite* GetPiecespriteByPos(int x, int y) const;
    // A new view from the pool into the slot.
    piecesprite* CreatePiece(int x, int y, PieceType type, PieceSkill color);
    piecesprite* setChangeNewPiece(int x, int y);  // as the model has it
    // 1 when the slot was empty and is being filled, 0 when it is occupied.
    int checkMove(int x, int y);
    // Takes the view from the slot back to the pool.
    void Removepiece(int x, int y);

  protected:
    void start() override;

  private:
    piecesprite* setNetMovePiece(int x, int y);
};
