/*
 * Turns the text of a round event into a typed record and rejects an event whose board cells can't
 * be used. ReadRoundEvent parses the JSON, decodes it into the caller's record, picks the event's
 * entry in cellUses and lets describeWrongCell walk the decoded fields, down through nested
 * records and lists. Field names steer that walk: they decide whether a text is checked as one
 * cell, as a list of cells or not at all. The first fault ends the walk and becomes the reason
 * handed back to the caller.
 */
#include "common/round/round_events.h"

#include <algorithm>
#include <charconv>

#include "common/wire/codec.h"
#include "engine/base/log.h"

using engine::Field;
using engine::RecordType;

// Cuts the 11 characters of "RoundEvent_" off the record's name, so "RoundEvent_MoveList" gives
// "MoveList". The name must be at least that long, because substr throws if it starts past the
// end. The result is a view into the record's own name, not a copy.
std::string_view RoundEventName(ERoundEventType type) {
    if (type == ERoundEventType::Invincible) return "Invincible";
    if (type == ERoundEventType::Event19) return "Event19";
    const int number = static_cast<int>(type);
    const engine::MessageType* record = number < 100 ? engine::MessageType::find(number) : nullptr;
    return record ? std::string_view(record->type().name).substr(sizeof "RoundEvent_" - 1) : std::string_view();
}

std::optional<BoardCell> BoardCell::Parse(std::string_view text) {
    BoardCell cell;
    const char* end = text.data() + text.size();
    const auto [separator, noColumn] = std::from_chars(text.data(), end, cell.x);
    // Tests for the end before reading the separator: in "3" the number uses up the whole text,
    // and there is no character left to look at.
    if (noColumn != std::errc() || separator == end || *separator != '_') return std::nullopt;
    const auto [rest, noRow] = std::from_chars(separator + 1, end, cell.y);
    if (noRow != std::errc() || rest != end) return std::nullopt;
    // from_chars accepts a minus sign, so a text such as "-1_3" gets this far and is refused here.
    if (cell.x < 0 || cell.x >= columns || cell.y < 0 || cell.y >= rows) return std::nullopt;
    return cell;
}

std::optional<std::vector<BoardCell>> BoardCell::ParseList(std::string_view text) {
    std::vector<BoardCell> cells;
    while (!text.empty()) {
        const size_t comma = text.find(',');
        const std::optional<BoardCell> cell = Parse(text.substr(0, comma));
        if (!cell) return std::nullopt;
        cells.push_back(*cell);
        if (comma == std::string_view::npos) break;
        text.remove_prefix(comma + 1);
        // Refuses a trailing comma. Without this, "3_7," would leave an empty rest, end the loop
        // and pass as a list of one cell.
        if (text.empty()) return std::nullopt;
    }
    return cells;
}

// Goes by the ending, so "heroXy" and "fromXY" count as well as a plain "xy". The text of a field
// named otherwise isn't parsed as a single cell.
static bool isCellField(std::string_view field) {
    return field == "xy" || field.ends_with("Xy") || field.ends_with("XY");
}
// These fields hold several cells in one text. A new field of this sort is checked against the
// board only once its name is added here.
static bool isCellListField(std::string_view field) {
    return field == "moveList" || field == "removeList" || field == "heroList" || field == "killList";
}

namespace {

// The cells that an event of this type must have, and those that the client never uses. All others may be empty.
struct CellUse {
    ERoundEventType event;
    // Paths from the event's own record, without list indexes: "changeList.toXY" covers that field
    // in each entry of changeList. Only entries that exist are examined, so an empty list passes
    // even if its cells are needed.
    std::vector<std::string_view> needed, unread;
};
const CellUse cellUses[] = {
    {ERoundEventType::MoveList, {"moveList"}, {}},
    {ERoundEventType::HeroAppear, {"slot.xy"}, {}},
    {ERoundEventType::SkillAppear, {"slot.xy"}, {}},
    {ERoundEventType::NormalAtk, {"heroXy"}, {}},
    {ERoundEventType::AddBuff, {"xy"}, {}},
    {ERoundEventType::DelBuff, {"xy"}, {"heroXy"}},
    {ERoundEventType::ChangeToHero, {"slotList.xy"}, {"heroXy"}},
    {ERoundEventType::ChangePosition, {"changeList.fromXY", "changeList.toXY"}, {}},
    {ERoundEventType::AddHp, {"addHpList.xy"}, {"heroXy"}},
    {ERoundEventType::SecKill, {"heroXy", "atkHeroXy"}, {}},
    {ERoundEventType::Confusion, {"heroXy"}, {}},
    {ERoundEventType::AtkBase, {"heroXy"}, {}},
    {ERoundEventType::AtkAll, {"heroXy"}, {"atkBase.heroXy", "atkHeroList.heroXy"}},
    {ERoundEventType::DestroySkill, {"xy"}, {}},
    {ERoundEventType::AtkRandom, {}, {"heroXy"}},
    {ERoundEventType::SacrificeForBase, {"xy"}, {"heroXy"}},
    {ERoundEventType::SacrificeForAtk, {"xy"}, {}},
    {ERoundEventType::Cleavage, {"atkTarget.heroXy"}, {"heroXy", "cleavageList.heroXy"}},
    {ERoundEventType::AddHeroHp, {"heroXy"}, {}},
    {ERoundEventType::CrossRoad, {"heroXy"}, {}},
    {ERoundEventType::Revive, {"slot.xy"}, {}},
    {ERoundEventType::SkillOffset, {}, {"heroXy"}},
    {ERoundEventType::HeroDisappear, {}, {"heroXy"}},
    {ERoundEventType::GuideChat, {}, {"xy"}},
    {ERoundEventType::AddBuffList, {"addBuffList.xy"}, {}},
    {ERoundEventType::ChangeToCommonSprite, {"slotList.xy"}, {"heroXy"}},
    {ERoundEventType::Snipe, {"heroXy"}, {}},
    {ERoundEventType::Destruction, {"destructionSkillList.skillXy"}, {}},
    {ERoundEventType::DestroySprite, {"xy"}, {}},
};

bool holds(const std::vector<std::string_view>& all, std::string_view one) {
    return std::find(all.begin(), all.end(), one) != all.end();
}

// Returns whether the target of a buff has a cell. Heroes have one and bases don't. Pieces have one, too, except in
// AddBuff events, which the client applies only to heroes and bases.
bool hasBearerCell(ERoundEventType event, Bearer bearer) {
    const bool isPiece = bearer == Bearer::Piece || bearer == Bearer::AnyPiece;
    return bearer == Bearer::Hero || (event != ERoundEventType::AddBuff && isPiece);
}

// Returns what is wrong with the record's cells, or an empty text. `path` is where the record is in the event, such as
// "atkTarget.", or empty for the event's own record.
std::string describeWrongCell(const CellUse& use, const RecordType& type, const void* record, const std::string& path) {
    bool hasCell = true;
    for (const Field* field = type.fields; field->name; ++field) {
        const std::string name = path + field->name;
        std::string wrong;
        switch (field->kind) {
            case Field::Int:
                // Affects only the fields after this one, so addTarget must come before xy in the
                // type's field order. A nested record starts afresh with hasCell true.
                if (std::string_view(field->name) == "addTarget")
                    hasCell = hasBearerCell(use.event, static_cast<Bearer>(field->number(record)));
                break;
            case Field::Text: {
                const auto& text = field->valueIn<std::string>(record);
                // Must precede the checks below, so that an unused cell may be empty or malformed.
                // It also overrules `needed`: an AddBuff event aimed at a base passes without its
                // xy.
                if (holds(use.unread, name) || (!hasCell && std::string_view(field->name) == "xy")) break;
                if (text.empty())
                    wrong = holds(use.needed, name) ? name + " is missing" : "";
                else if ((isCellField(field->name) && !BoardCell::Parse(text)) ||
                         (isCellListField(field->name) && !BoardCell::ParseList(text)))
                    wrong = "there is no cell " + text;
                break;
            }
            case Field::IntList:
            case Field::TextList:
                break;
            case Field::Record:
                wrong = describeWrongCell(use, field->record(), static_cast<const char*>(record) + field->offset,
                                          name + ".");
                break;
            case Field::RecordList: {
                const void* list = static_cast<const char*>(record) + field->offset;
                // Leaves the index out of the name, since the paths in cellUses have none, and
                // stops at the first entry with a fault.
                for (size_t i = 0; wrong.empty() && i < field->list->count(list); ++i)
                    wrong = describeWrongCell(use, field->record(), field->list->at(list, i), name + ".");
                break;
            }
        }
        if (!wrong.empty()) return wrong;
    }
    return {};
}

}  // namespace

void LogSkippedEvent(const RoundEvent& event, const std::string& why) {
    engine::Log::warning("round event " + std::to_string(static_cast<int>(event.eventType)) + " is skipped: " + why);
}

// `type` must describe the memory at `record` and belong to event.eventType, because the one
// drives the decoding and the other selects the cell rules. When a cell is refused, the record has
// already been filled, so callers must go by the return value.
bool ReadRoundEvent(const RoundEvent& event, const RecordType& type, void* record, std::string& why) {
    const auto skip = [&](const std::string& fault) {
        why = fault;
        return false;
    };
    std::string fault;
    const JsonData json = JsonData::parse(event.eventDataStr, fault);
    if (!fault.empty()) return skip(fault);
    if (!Codec::DecodeRecord(json, type, record)) return skip("its data doesn't fit the event's type");
    // The client decides by itself where new pieces fall, so the cells of a refill don't matter.
    if (&type == &RoundEvent_SpriteFill::recordType()) return true;
    static const CellUse usual{};
    // An event without an entry gets the empty rule: none of its cells is needed, but those
    // present must still be on the board.
    const auto use = std::find_if(std::begin(cellUses), std::end(cellUses),
                                  [&](const CellUse& one) { return one.event == event.eventType; });
    const std::string wrong = describeWrongCell(use == std::end(cellUses) ? usual : *use, type, record, {});
    if (!wrong.empty()) return skip(wrong);
    // cellUses can't express this, as a needed path applies to each entry of a list. Comparing
    // addresses relies on recordType() returning the same object every time.
    if (&type == &RoundEvent_AtkRandom::recordType()) {
        // Only the first entry has the attacker's cell.
        const auto& blows = static_cast<const RoundEvent_AtkRandom*>(record)->atkList;
        if (blows.empty() || blows.front().heroXy.empty()) return skip("the attacker's cell is missing");
    }
    return true;
}
