#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <vector>

#include "tests/play/practice.h"

// Other players' devices at a test's server. Each is a process of its own, and all go through the same time, frame by
// frame.
class Guests {
  public:
    Guests();
    ~Guests();
    Guests(const Guests&) = delete;

    struct Guest {
        std::string folder;                   // of his data
        std::function<bool(Practice&)> play;  // false: it went wrong. Then the game ends as if it was killed
        int after = -1;                       // he starts when this other one has gone
    };
    // Before the test's own game starts. Names him by a number.
    int invite(Guest guest);
    // What the test's own game starts with.
    Practice::Options host(Practice::Options options = {});
    // Once the server is there.
    void open(Practice& game);

    bool hasLeft(int guest) const;
    // Waits for it.
    bool wentWell(int guest);

  private:
    struct Shared;
    void sit(int guest, const Guest& who);
    void hostFrame();
    void guestFrame(int guest);
    Shared* m_shared;
    std::vector<pid_t> m_processes;
    std::vector<int> m_after;
};
