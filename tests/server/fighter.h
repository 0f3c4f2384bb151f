#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "common/messages/fight.h"
#include "common/messages/player.h"
#include "common/round/round_events.h"
#include "tests/server/caller.h"

// A client in a fight: it keeps the board's numbers as the real one does, and plays all that it is told.
class Fighter : public Caller {
  public:
    Fighter(TestServer& server, const std::string& login) : Caller(server, login), m_server(&server) {}
    // On a server that is killed from time to time, whose clock is the machine's.
    Fighter(const std::atomic<int>& port, const std::string& login) : Caller(port) { logIn(login); }

    std::string match(EMatchType type = EMatchType::Fight, int heroId = 0) {
        if (type != EMatchType::Fight) debug("enter " + std::to_string(static_cast<int>(type)));
        CG_Match_Register_Rqst request;
        request.matchType = type;
        request.heroId = heroId;
        return matchKey = ask<GC_Match_Register_Rspd>(request).matchKey;
    }
    bool findsRival() {
        CG_Match_Result_Rqst request;
        request.matchKey = matchKey;
        found = ask<GC_Match_Result_Rspd>(request);
        if (found.matchResult == 1) room = found.roomKey;
        return found.matchResult == 1 && !found.matchUserId.empty();
    }
    // Waits alone until a bot comes.
    void meetBot(EMatchType type = EMatchType::Fight, int heroId = 0) {
        match(type, heroId);
        for (int i = 0; i < 20 && !findsRival(); ++i) m_server->pass(1);
        load();
        poll();
    }
    GC_Fight_Data_Rspd load() {
        const GC_Fight_Data_Rspd data = ask<GC_Fight_Data_Rspd>(about<CG_Fight_Data_Rqst>());
        if (data.errorCode == 0) round = data.roundData, slots = data.slotList;
        return data;
    }
    std::string board() {
        std::string all;
        for (const FightSlot& slot : load().slotList) all += Codec::Encode(slot);
        return all;
    }
    GC_Fight_Refresh_Rspd poll() {
        CG_Fight_Refresh_Rqst request = about<CG_Fight_Refresh_Rqst>();
        request.roundId = round.roundId;
        request.roundState = round.roundState;
        request.roundEventId = round.roundEventId;
        request.chatId = chatId;
        const GC_Fight_Refresh_Rspd news = ask<GC_Fight_Refresh_Rspd>(request);
        chatId = news.chatId;
        round = news.roundData;
        take(news.roundEventList);
        return news;
    }
    GC_Fight_RoundMove_Rspd draw(const std::string& line) {
        CG_Fight_RoundMove_Rqst request = about<CG_Fight_RoundMove_Rqst>();
        request.moveList = line;
        request.roundId = round.roundId;
        const GC_Fight_RoundMove_Rspd reply = ask<GC_Fight_RoundMove_Rspd>(request);
        if (reply.errorCode == 0) round = reply.roundData;
        take(reply.roundEventList);
        return reply;
    }
    void played() { ask<GC_Fight_RoundEnd_Rspd>(about<CG_Fight_RoundEnd_Rqst>()); }
    // From the board to the end, second by second. Whoever doesn't draw looks on.
    void playToEnd(bool draws = true) {
        load();
        poll();
        for (int second = 0; !end && second < 3600; ++second) {
            m_server->pass(1);
            const int before = batches;
            if (draws && mayDraw())
                draw(anyLine());
            else
                poll();
            if (batches > before) played();
        }
    }
    GC_Fight_Result_Rspd result() { return ask<GC_Fight_Result_Rspd>(about<CG_Fight_Result_Rqst>()); }
    GC_User_Data_Rspd data() { return ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    template <class Request>
    Request about() const {
        Request request;
        request.roomKey = room;
        return request;
    }

    bool isMover() const { return round.roundUserId == id; }
    bool mayDraw() const { return isMover() && round.roundState == ERoundState::Rounding; }
    // Three pieces that fit, as he sees the board now.
    std::string anyLine() {
        const GC_Fight_Data_Rspd seen = load();
        int colours[5][5] = {};
        for (const FightSlot& slot : seen.slotList)
            if (const auto cell = BoardCell::Parse(slot.xy); cell && cell->y < 5)
                colours[cell->x][cell->y] = slot.spriteType == ESpriteType::CommonPiece ? 0 : slot.colour;
        std::string line;
        for (int colour = 1; colour <= 4 && line.empty(); ++colour)
            for (int start = 0; start < 25 && line.empty(); ++start)
                line = longer(colours, colour, {{start % 5, start / 5}});
        return line;
    }

    std::string matchKey, room;
    GC_Match_Result_Rspd found;
    RoundData round;
    std::vector<FightSlot> slots;
    int chatId = 0, batches = 0;
    bool missesRival = false;
    std::optional<RoundEvent_GameOver> end;

  private:
    static std::string longer(const int (&colours)[5][5], int colour, std::vector<BoardCell> line) {
        const BoardCell last = line.back();
        if (const int own = colours[last.x][last.y]; own != 0 && own != colour) return "";
        if (line.size() == 3) {
            std::string text;
            for (const BoardCell& cell : line)
                text += (text.empty() ? "" : ",") + std::to_string(cell.x) + "_" + std::to_string(cell.y);
            return text;
        }
        for (int x = std::max(last.x - 1, 0); x <= std::min(last.x + 1, 4); ++x)
            for (int y = std::max(last.y - 1, 0); y <= std::min(last.y + 1, 4); ++y) {
                if (std::ranges::count(line, BoardCell{x, y})) continue;
                std::vector<BoardCell> next = line;
                next.push_back({x, y});
                if (const std::string text = longer(colours, colour, next); !text.empty()) return text;
            }
        return "";
    }
    void take(const std::vector<RoundEvent>& events) {
        if (events.empty()) return;
        const ERoundEventType last = events.back().eventType;
        if (last == ERoundEventType::Disconnect || last == ERoundEventType::GiveUp) {
            missesRival = last == ERoundEventType::Disconnect;
            return;
        }
        ++batches;
        EXPECT_TRUE(last == ERoundEventType::RoundChange || last == ERoundEventType::GameOver)
            << "a batch ends with " << RoundEventName(last);
        RoundEvent_GameOver over;
        if (last == ERoundEventType::GameOver && ReadRoundEvent(events.back(), over)) end = over;
    }
    TestServer* m_server = nullptr;
};
