#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/own_port.h"
#include "common/round/records.h"

namespace server {

// What a server can do wrong on purpose, to see what the client makes of it. Shares are 0 to 1 and drawn for each
// request.
struct Misbehaviour {
    double delayShare = 0, delaySeconds = 0;
    double dropShare = 0;       // the request is carried out, and the connection closes without an answer
    double httpErrorShare = 0;  // status 500
    double emptyShare = 0;      // status 200 without a body
    double repeatShare = 0;     // the answer comes twice in one reply
    double cutShare = 0;        // the body ends in the middle
    double garbleShare = 0;     // some letters of the body are others
    double unknownShare = 0;    // a message with an unknown command comes first
    double strayPushShare = 0;  // a push that nobody waits for comes first
    double refuseShare = 0;     // an error code in the place of the answer
    int command = 0;            // only answers to this request; 0: all
    std::string file;           // only files of the resource server with this in their address, and no answers
    int times = -1;             // so often; -1: until told otherwise
    unsigned seed = 1;
};

struct Options {
    int port = ownPort();              // 0: any free one
    std::string database;              // file of all players; empty: in memory
    std::string content = "content";   // folder of the design tables and texts
    std::string data = "server/data";  // gift codes, notices, pages
    std::string ledger;                // of the store that takes the players' money; empty: nothing counts as paid
    std::string resources;             // what `publish` made for players to update from, or its address
    bool debug = false;                // takes debug commands
    bool testLogins = false;           // a bare user id logs in
    bool quiet = false;                // no log
    int guideStep = 0;                 // where new players begin: 0 with the opening fight, 34 behind the whole guide
    int residents = 0;                 // players who live here, so that nobody is alone: see residents.h
    unsigned seed = 0;                 // of everything that chance decides; 0: another one each time
    Misbehaviour misbehaviour;
};

// The game server for one machine: gate, game and table updates on one port of the loopback address. It decides all
// that the client only asks for. Each request type has a handler in handlers/.
class Server {
  public:
    explicit Server(Options options);
    ~Server();

    // False, with a line in the log, when the port or the database can't be had.
    bool start();
    // The first step of the start; whoever would rather wait for the port repeats it before.
    bool takePort();
    void stop();

    int port() const;
    std::string gateUrl() const;
    // Requests that have come in, and how often one command has.
    int requestCount() const;
    int requestCount(int command) const;
    // Files that the resource server was asked for, with this in their address.
    int fileCount(std::string_view part = {}) const;
    // From the next request on.
    void misbehave(const Misbehaviour& misbehaviour);
    // From now on the server's clock shows this (Unix milliseconds) until it is set again; 0 follows the machine's.
    void setTime(int64_t milliseconds);
    // Off: nobody listens at the port, as when a server is down.
    void setReachable(bool reachable);

    // The fight in which a player is, as he sees it, to hold his client's board against it. No cells without a fight.
    struct Board {
        std::vector<FightSlot> slots;
        int ownHp = 0, rivalHp = 0;
        int batch = 0;  // the newest one
    };
    Board boardOf(const std::string& playerId);

  private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

}  // namespace server
