#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "common/round/records.h"

enum class ERoundState { RoundPrepare = 0, Rounding = 1, RoundEnd = 2 };

enum class ESpriteType { ColourPiece = 0, CommonPiece = 1, Hero = 2, Skill = 3 };

// Scripts find their routine for an event under these names.
enum class ERoundEventType {
    MoveList = 1,
    SpriteFill = 2,
    HeroAppear = 3,
    SkillAppear = 4,
    ReleaseSkill = 5,
    SkillAtk = 6,
    NormalAtk = 7,
    Disconnect = 8,
    GiveUp = 9,
    AddBuff = 10,
    DelBuff = 11,
    ChangeToHero = 12,
    ChangePosition = 13,
    AddHp = 14,
    SecKill = 15,
    Confusion = 16,
    Invincible = 17,  // without a record
    AtkBase = 18,
    AddBaseHp = 19,
    AtkAll = 20,
    DestroySkill = 21,
    Event19 = 22,  // without a record
    AtkRandom = 23,
    SacrificeForBase = 24,
    SacrificeForAtk = 25,
    ShockWave = 26,
    Cleavage = 27,
    AddHeroHp = 28,
    DelHp = 29,
    CrossRoad = 30,
    Revive = 31,
    SkillOffset = 32,
    HeroDisappear = 33,
    GuideChat = 34,
    AddBuffList = 35,
    ChangeToCommonSprite = 36,
    Snipe = 37,
    Destruction = 38,
    Chat = 39,
    ExtraTime = 40,
    DestroySprite = 41,
    ReleaseTalent = 50,
    RoundChange = 98,
    GameOver = 99,
};
// Empty for a number that is no event type.
std::string_view RoundEventName(int eventType);

// A cell as the mover sees it: his own half is rows 0 to 4.
struct BoardCell {
    static constexpr int columns = 5, rows = 10;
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
