#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "common/round/board_size.h"
#include "common/round/records.h"

// Empty for a number that is no event type.
std::string_view RoundEventName(ERoundEventType type);

// A cell as the mover sees it: his own half is rows 0 to 4.
struct BoardCell {
    static constexpr int columns = board::columns, rows = board::rows;
    int x = 0, y = 0;

    // "3_7"; none for any other text and for cells beside the board.
    static std::optional<BoardCell> Parse(std::string_view text);
    // "3_7,3_8"; an empty text is an empty list.
    static std::optional<std::vector<BoardCell>> ParseList(std::string_view text);
    // The same cell on the other player's board.
    BoardCell mirrored() const { return {columns - 1 - x, rows - 1 - y}; }
    bool operator==(const BoardCell&) const = default;
};

// Reads the record that an event of a round carries:
//
//     RoundEvent_MoveList move;
//     if (!ReadRoundEvent(event, move)) return;
//
// False, with a line in the log, for an event that can't be played: its text is no JSON or no record, a cell lies
// beside the board, or one that its playback needs is missing.
template <class T>
bool ReadRoundEvent(const RoundEvent& event, T& record);

// The same without the line in the log: `why` says what is wrong.
bool ReadRoundEvent(const RoundEvent& event, const engine::RecordType& type, void* record, std::string& why);
void LogSkippedEvent(const RoundEvent& event, const std::string& why);

template <class T>
bool ReadRoundEvent(const RoundEvent& event, T& record) {
    std::string why;
    if (ReadRoundEvent(event, T::recordType(), &record, why)) return true;
    LogSkippedEvent(event, why);
    return false;
}
