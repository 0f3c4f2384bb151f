#pragma once

#include <string>
#include <vector>

namespace engine {

// What the stand-in of the phone maker's store has taken money for. A payment is written down before anybody hears of
// it, and whoever sells looks here whether one is real.
class StoreLedger {
  public:
    struct Payment {
        std::string order, product;
        std::string purchase;  // the store's proof; nobody can guess one
    };
    // That of the store on this device.
    StoreLedger();
    explicit StoreLedger(std::string file) : m_file(std::move(file)) {}

    const std::string& file() const { return m_file; }
    // False: it couldn't be written, and no money was taken.
    bool add(const Payment& payment) const;
    std::vector<Payment> payments() const;

  private:
    std::string m_file;
};

}  // namespace engine
