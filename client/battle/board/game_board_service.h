#pragma once

#include <array>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"

// The views of all cells. Its node is the root of the board.
class GameBoardService : public SingletonMono<GameBoardService> {
  public:
    static constexpr int horizontal_count = board::columns, vertical_count = board::rows;
    static constexpr float horizontalPieceInterval = 2.6f, verticalPieceInterval = 2.3f;

    std::array<std::array<engine::Ref<piecesprite>, vertical_count>, horizontal_count> slots;  // by column and row

    // Returns a cell's position relative to the board's root, for x up to 5 and y up to 10.
    static void getPosintor(int x, int y, float& px, float& py);
    // Convert a single coordinate, or the distance between two cells.
    static float getPosintorX(int x);
    static float getPosintorY(int y);

    // Creates a view for each piece of the model. After a reload, the heroes follow later.
    void initBoard();
    CampType checkpieceCamp(const piecesprite* view) const;
    // Returns the view of a cell by its index x + 5y, or null outside the board.
    piecesprite* GetPiecesprite(int index) const;
    piecesprite* GetPiecespriteByPos(int x, int y) const;
    // Takes a view from the pool and puts it into the slot.
    piecesprite* CreatePiece(int x, int y, PieceType type, PieceSkill color);
    piecesprite* setChangeNewPiece(int x, int y);  // replaces the cell's view by one that shows the model's piece
    // Lets the next piece fall into the slot if it is empty. Returns 1 in that case, and 0 if the slot is occupied.
    int checkMove(int x, int y);
    void Removepiece(int x, int y);

  protected:
    void start() override;

  private:
    piecesprite* setNetMovePiece(int x, int y);
};
