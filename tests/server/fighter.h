/*
 * Plays one player's fights through request messages and remembers what the replies say. A search
 * yields matchKey, fetchRival turns that into a room, and loadBoard then fills round and slots.
 * Each poll sends the remembered round and chat position and replaces it with the reply's, so
 * loadBoard has to come before the first poll of a fight. Replies to polls and moves pass through
 * processEvents, which counts the batches and stores the end of the game; the playing loops stop
 * as soon as that is set.
 */
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "common/messages/fight.h"
#include "common/round/round_events.h"
#include "tests/server/test_client.h"

// A client that fights. It keeps the state of the fight and processes all events, as the real client does.
class Fighter : public TestClient {
  public:
    Fighter(TestServer& server, const std::string& login) : TestClient(server, login), m_server(&server) {}
    // For a server that is killed and restarted during the test. Its time is that of the machine.
    Fighter(const std::atomic<int>& port, const std::string& login) : TestClient(port) { logIn(login); }

    std::string startSearch(EMatchType type = EMatchType::Fight, int heroId = 0) {
        if (type != EMatchType::Fight) runDebugCommand("enter " + std::to_string(static_cast<int>(type)));
        CG_Match_Register_Rqst request;
        request.matchType = type;
        request.heroId = heroId;
        return matchKey = ask<GC_Match_Register_Rspd>(request).matchKey;
    }
    // A result of 1 says only that the search is over. With an empty matchUserId it ended without
    // a rival: this returns false, though room has already been replaced.
    bool fetchRival() {
        CG_Match_Result_Rqst request;
        request.matchKey = matchKey;
        searchResult = ask<GC_Match_Result_Rspd>(request);
        if (searchResult.matchResult == 1) {
            room = searchResult.roomKey;
            // The end of an earlier fight would stop the loops of the new one before their first
            // step.
            end.reset();
        }
        return searchResult.matchResult == 1 && !searchResult.matchUserId.empty();
    }
    // Searches for up to 20 seconds, until a bot comes. Returns false if the server refuses the search.
    bool findRival(EMatchType type, int heroId = 0) {
        const CG_Match_Register_Rqst search{.matchType = type, .heroId = heroId};
        matchKey = ask<GC_Match_Register_Rspd>(search).matchKey;
        // Unlike startFightWithBot, this runs no debug command first, so the server may refuse,
        // which it shows by an empty key.
        if (matchKey.empty()) return false;
        // Asking comes before waiting, so a rival who is already there costs no time.
        for (int second = 0; second < 20 && !fetchRival(); ++second) m_server->advanceTime(1);
        return true;
    }
    // Begins a fight with a bot, even if the player doesn't meet its conditions.
    void startFightWithBot(EMatchType type = EMatchType::Fight, int heroId = 0) {
        startSearch(type, heroId);
        for (int i = 0; i < 20 && !fetchRival(); ++i) m_server->advanceTime(1);
        loadBoard();
        pollEvents();
    }
    GC_Fight_Data_Rspd loadBoard() {
        const GC_Fight_Data_Rspd data = ask<GC_Fight_Data_Rspd>(roomRequest<CG_Fight_Data_Rqst>());
        // After an error the last known round and slots stay in place.
        if (data.errorCode == 0) round = data.roundData, slots = data.slotList;
        return data;
    }
    // Joins the encoded slots into one string, so that two states of the board can be compared
    // with ==. It loads the board anew and so updates round too.
    std::string boardText() {
        std::string all;
        for (const FightSlot& slot : loadBoard().slotList) all += Codec::Encode(slot);
        return all;
    }
    GC_Fight_Refresh_Rspd pollEvents() {
        CG_Fight_Refresh_Rqst request = roomRequest<CG_Fight_Refresh_Rqst>();
        request.roundId = round.roundId;
        request.roundState = round.roundState;
        request.roundEventId = round.roundEventId;
        request.chatId = chatId;
        const GC_Fight_Refresh_Rspd news = ask<GC_Fight_Refresh_Rspd>(request);
        chatId = news.chatId;
        round = news.roundData;
        processEvents(news.roundEventList);
        return news;
    }
    GC_Fight_RoundMove_Rspd playLine(const std::string& line) {
        CG_Fight_RoundMove_Rqst request = roomRequest<CG_Fight_RoundMove_Rqst>();
        request.moveList = line;
        request.roundId = round.roundId;
        const GC_Fight_RoundMove_Rspd reply = ask<GC_Fight_RoundMove_Rspd>(request);
        // A refused move leaves round as it was, so the next request still names the current
        // round.
        if (reply.errorCode == 0) round = reply.roundData;
        processEvents(reply.roundEventList);
        return reply;
    }
    void confirmPlayback() { ask<GC_Fight_RoundEnd_Rspd>(roomRequest<CG_Fight_RoundEnd_Rqst>()); }
    // Plays a fight from its first turn to its end. With `playsLines` false, the player misses all turns.
    void playToEnd(bool playsLines = true) {
        loadBoard();
        pollEvents();
        // One step is one second of server time, so a fight that doesn't end is dropped after an
        // hour.
        for (int second = 0; !end && second < 3600; ++second) {
            m_server->advanceTime(1);
            // Only a batch counted by processEvents has to be confirmed; a poll without events
            // leaves the count unchanged.
            const int before = batchCount;
            if (playsLines && canDraw())
                playLine(findLine());
            else
                pollEvents();
            if (batchCount > before) confirmPlayback();
        }
    }
    // Ends the fight with a debug command, which works only during a turn. `outcome` is "win" or "lose".
    void forceOutcome(const std::string& outcome) {
        CG_Fight_GmCmd_Rqst command;
        command.cmd = outcome;
        post(command.GetCMD(), Codec::EncodeRequest(command));
    }
    // Wins a new fight against a bot, and returns the result.
    GC_Fight_Result_Rspd winAgainstBot() {
        startFightWithBot();
        // The command has no effect outside a turn, so it is repeated every second until a poll
        // brings the end.
        for (int second = 0; !end && second < 100; ++second) {
            m_server->advanceTime(1);
            forceOutcome("win");
            pollEvents();
        }
        return result();
    }
    GC_Fight_Result_Rspd result() { return ask<GC_Fight_Result_Rspd>(roomRequest<CG_Fight_Result_Rqst>()); }
    template <class Request>
    Request roomRequest() const {
        Request request;
        request.roomKey = room;
        return request;
    }

    bool isMover() const { return round.roundUserId == id; }
    bool canDraw() const { return isMover() && round.roundState == ERoundState::Rounding; }
    // Returns a valid line of three pieces.
    std::string findLine() {
        const GC_Fight_Data_Rspd seen = loadBoard();
        // 0 marks a cell that fits every colour: a common piece, or a cell for which no slot was
        // sent.
        int colours[5][5] = {};
        for (const FightSlot& slot : seen.slotList)
            if (const auto cell = BoardCell::Parse(slot.xy); cell && cell->y < 5)
                colours[cell->x][cell->y] = slot.spriteType == ESpriteType::CommonPiece ? 0 : slot.colour;
        std::string line;
        // Tries each colour from each cell and keeps the first line found. Start 7 is the cell x =
        // 2, y = 1. The result is empty if there is no line at all.
        for (int colour = 1; colour <= 4 && line.empty(); ++colour)
            for (int start = 0; start < 25 && line.empty(); ++start)
                line = extendToLine(colours, colour, {{start % 5, start / 5}});
        return line;
    }

    std::string matchKey, room;
    GC_Match_Result_Rspd searchResult;
    RoundData round;
    std::vector<FightSlot> slots;
    int chatId = 0, batchCount = 0;
    bool isRivalDisconnected = false;
    std::optional<RoundEvent_GameOver> end;

  private:
    // Searches depth first for a line of three neighbouring cells. Only the last cell is checked,
    // because the earlier ones passed this check in the calls before. On an empty board, the start
    // 0_0 gives "0_0,0_1,0_2".
    static std::string extendToLine(const int (&colours)[5][5], int colour, std::vector<BoardCell> line) {
        const BoardCell last = line.back();
        if (const int own = colours[last.x][last.y]; own != 0 && own != colour) return "";
        if (line.size() == 3) {
            std::string text;
            for (const BoardCell& cell : line)
                text += (text.empty() ? "" : ",") + std::to_string(cell.x) + "_" + std::to_string(cell.y);
            return text;
        }
        // The limits keep the neighbours, diagonal ones included, on the board: from x = 0 only 0
        // and 1 are tried.
        for (int x = std::max(last.x - 1, 0); x <= std::min(last.x + 1, 4); ++x)
            for (int y = std::max(last.y - 1, 0); y <= std::min(last.y + 1, 4); ++y) {
                if (std::ranges::count(line, BoardCell{x, y})) continue;
                std::vector<BoardCell> next = line;
                next.push_back({x, y});
                if (const std::string text = extendToLine(colours, colour, next); !text.empty()) return text;
            }
        return "";
    }
    void processEvents(const std::vector<RoundEvent>& events) {
        if (events.empty()) return;
        const ERoundEventType last = events.back().eventType;
        // These events return before the count, so playToEnd doesn't confirm them as a playback.
        if (last == ERoundEventType::Disconnect || last == ERoundEventType::GiveUp) {
            isRivalDisconnected = last == ERoundEventType::Disconnect;
            return;
        }
        ++batchCount;
        EXPECT_TRUE(last == ERoundEventType::RoundChange || last == ERoundEventType::GameOver)
            << "a batch ends with " << RoundEventName(last);
        RoundEvent_GameOver over;
        if (last == ERoundEventType::GameOver && ReadRoundEvent(events.back(), over)) end = over;
    }
    // Stays null for a Fighter made from a port, which therefore mustn't call the methods that
    // advance the time.
    TestServer* m_server = nullptr;
};
