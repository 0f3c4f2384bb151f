#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "common/own_port.h"
#include "common/round/records.h"

namespace server {

// Faults that the server causes to test the client. Each "share" is a request's probability of this fault, from 0 to 1.
struct InjectedFaults {
    double delayShare = 0, delaySeconds = 0;  // on the server's clock, so setTime() can end a delay
    double dropShare = 0;       // the server carries out the request, but closes the connection without a reply
    double httpErrorShare = 0;  // status 500
    double emptyShare = 0;      // status 200 without a body
    double repeatShare = 0;     // the reply comes twice in one response
    double cutShare = 0;        // only the first half of the body is sent
    double garbleShare = 0;     // some characters of the body are replaced
    double unknownShare = 0;    // adds a message with an unknown command before the reply
    double strayPushShare = 0;  // adds an unexpected push before the reply
    double refuseShare = 0;     // sends an error reply instead of the reply
    int command = 0;            // affects only this request; 0: all
    std::string file;           // affects only downloads whose path contains this text, and no requests
    int times = -1;             // how many requests are affected; -1: no limit
    unsigned seed = 1;
};

struct Options {
    int port = ownPort();              // 0: any free port
    std::string database;              // file with all players; empty: in memory
    std::string content = "content";   // folder with the design tables and texts
    std::string data = "server/data";  // folder with gift codes, notices and web pages
    std::string ledger;                // file in which the store records payments; empty: nothing counts as paid
    std::string resources;             // folder or URL of the updates that the tool `publish` made
    bool debug = false;                // accepts debug commands
    bool testLogins = false;           // players can log in with just a user id
    bool quiet = false;                // no log
    int guideStep = 0;                 // tutorial step of new players; 0: the tutorial's first fight, 34: no tutorial
    int residents = 0;                 // number of simulated players, see residents.h
    unsigned seed = 0;                 // seed of all random numbers; 0: a different one at each start
    InjectedFaults injectedFaults;
};

// The game server, for clients on the same machine. It answers logins, game requests and downloads of updates on one
// local port. Each type of request has a handler in handlers/ or guild/.
class Server {
  public:
    explicit Server(Options options);
    ~Server();

    // Returns false and logs the reason if the port or the database can't be used.
    bool start();
    // Reserves the port, or returns false if it is in use. start() does so, too; call this first to wait for the port.
    bool reservePort();
    void stop();

    int port() const;
    std::string gateUrl() const;
    // Returns how many requests have come in: all of them, or those with this command.
    int requestCount() const;
    int requestCount(int command) const;
    // Returns how many files were requested whose path contains `part`.
    int fileRequestCount(std::string_view part = {}) const;
    // Sets which faults the server causes, from the next request on. Replaces earlier settings.
    void injectFaults(const InjectedFaults& injectedFaults);
    // Stops the server's clock at this time, in Unix milliseconds. With 0 the clock runs again.
    void setTime(int64_t milliseconds);
    // Returns whether a delayed reply to this port of a client waits for a later setTime().
    bool isDelaying(int clientPort) const;
    // `false` closes the port, as if the server were down.
    void setReachable(bool reachable);

    // A running fight as one of its players sees it. Tests compare it with the client's board.
    struct Board {
        std::vector<FightSlot> slots;
        int ownHp = 0, rivalHp = 0;
        int batch = 0;  // number of the newest batch of events
    };
    Board boardSeenBy(const std::string& playerId);

  private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

}  // namespace server
