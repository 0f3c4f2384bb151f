#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "common/round/board_size.h"
#include "common/round/records.h"

// Returns the type's name, such as "MoveList", or an empty text for an unknown number.
std::string_view RoundEventName(ERoundEventType type);

// A cell of the board, as the player whose turn it is sees it: their own half is rows 0 to 4.
struct BoardCell {
    static constexpr int columns = board::columns, rows = board::rows;
    int x = 0, y = 0;

    // Reads a text such as "3_7": column 3, row 7. Returns nothing for any other text, or for a cell outside the board.
    static std::optional<BoardCell> Parse(std::string_view text);
    // Reads a list such as "3_7,3_8". An empty text gives an empty list.
    static std::optional<std::vector<BoardCell>> ParseList(std::string_view text);
    // Returns the same cell as the other player sees it.
    BoardCell mirrored() const { return {columns - 1 - x, rows - 1 - y}; }
    bool operator==(const BoardCell&) const = default;
};

// Reads the record of a round event:
//
//     RoundEvent_MoveList move;
//     if (!ReadRoundEvent(event, move)) return;
//
// Returns false and logs a warning if the event can't be played, because its text isn't a valid record, a cell is
// outside the board, or a required cell is missing.
template <class T>
bool ReadRoundEvent(const RoundEvent& event, T& record);

// Like the function above, but returns the reason in `why` instead of logging it.
bool ReadRoundEvent(const RoundEvent& event, const engine::RecordType& type, void* record, std::string& why);
void LogSkippedEvent(const RoundEvent& event, const std::string& why);

template <class T>
bool ReadRoundEvent(const RoundEvent& event, T& record) {
    std::string why;
    if (ReadRoundEvent(event, T::recordType(), &record, why)) return true;
    LogSkippedEvent(event, why);
    return false;
}
