#include "common/round/round_events.h"

#include <charconv>

#include "common/wire/codec.h"
#include "engine/base/log.h"

using engine::Field;
using engine::RecordType;

std::string_view RoundEventName(int eventType) {
    if (eventType == static_cast<int>(ERoundEventType::Invincible)) return "Invincible";
    if (eventType == static_cast<int>(ERoundEventType::Event19)) return "Event19";
    const engine::Announcement* record = eventType < 100 ? engine::Announcement::find(eventType) : nullptr;
    return record ? std::string_view(record->type().name).substr(sizeof "RoundEvent_" - 1) : std::string_view();
}

std::optional<BoardCell> BoardCell::Parse(std::string_view text) {
    BoardCell cell;
    const char* end = text.data() + text.size();
    const auto [separator, noColumn] = std::from_chars(text.data(), end, cell.x);
    if (noColumn != std::errc() || separator == end || *separator != '_') return std::nullopt;
    const auto [rest, noRow] = std::from_chars(separator + 1, end, cell.y);
    if (noRow != std::errc() || rest != end) return std::nullopt;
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
        if (text.empty()) return std::nullopt;
    }
    return cells;
}

static bool namesCell(std::string_view field) {
    return field == "xy" || field.ends_with("Xy") || field.ends_with("XY");
}
static bool namesCells(std::string_view field) {
    return field == "moveList" || field == "removeList" || field == "heroList" || field == "killList";
}

// The first text that should name cells of the board and doesn't; null when all do.
static const std::string* strayCell(const RecordType& type, const void* record) {
    bool isOnBase = false;  // a buff on a base has no cell
    for (const Field* field = type.fields; field->name; ++field) {
        const std::string_view name = field->name;
        switch (field->kind) {
            case Field::Int:
                if (name == "addTarget") isOnBase = field->in<int>(record) == 1 || field->in<int>(record) == 2;
                break;
            case Field::Text: {
                const auto& text = field->in<std::string>(record);
                if (text.empty() || (isOnBase && name == "xy")) break;
                if (namesCell(name) && !BoardCell::Parse(text)) return &text;
                if (namesCells(name) && !BoardCell::ParseList(text)) return &text;
                break;
            }
            case Field::IntList:
                break;
            case Field::Record:
                if (const auto* stray = strayCell(field->record(), static_cast<const char*>(record) + field->offset))
                    return stray;
                break;
            case Field::RecordList: {
                const void* list = static_cast<const char*>(record) + field->offset;
                for (size_t i = 0; i < field->list->count(list); ++i)
                    if (const auto* stray = strayCell(field->record(), field->list->at(list, i))) return stray;
                break;
            }
        }
    }
    return nullptr;
}

void LogSkippedEvent(const RoundEvent& event, const std::string& why) {
    engine::Log::warning("round event " + std::to_string(event.eventType) + " is skipped: " + why);
}

bool ReadRoundEvent(const RoundEvent& event, const RecordType& type, void* record, std::string& why) {
    const auto skip = [&](const std::string& fault) {
        why = fault;
        return false;
    };
    std::string fault;
    const JsonData json = JsonData::parse(event.eventDataStr, fault);
    if (!fault.empty()) return skip(fault);
    if (!Codec::DecodeRecord(json, type, record)) return skip("its record can't be read");
    // Refills fall where the client's own rule lets them; their cells say nothing.
    if (&type == &RoundEvent_SpriteFill::recordType()) return true;
    if (const std::string* stray = strayCell(type, record)) return skip("there is no cell " + *stray);
    if (&type == &RoundEvent_AtkRandom::recordType()) {
        // The first blow names the attacker of all.
        const auto& blows = static_cast<const RoundEvent_AtkRandom*>(record)->atkList;
        if (blows.empty() || blows.front().heroXy.empty()) return skip("nobody attacks");
    }
    return true;
}
