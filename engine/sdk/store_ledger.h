#pragma once

#include <string>
#include <vector>

namespace engine {

// The payments that the simulated store has charged. A payment is written here before it is reported to the game. The
// server checks here whether a purchase is real.
class StoreLedger {
  public:
    struct Payment {
        std::string order, product;
        std::string purchase;  // random id that proves the purchase
    };
    // Opens the ledger of the store on this device.
    StoreLedger();
    explicit StoreLedger(std::string file) : m_file(std::move(file)) {}

    const std::string& file() const { return m_file; }
    // Returns false if the payment couldn't be written. The player is then not charged.
    bool add(const Payment& payment) const;
    std::vector<Payment> payments() const;

  private:
    std::string m_file;
};

}  // namespace engine
