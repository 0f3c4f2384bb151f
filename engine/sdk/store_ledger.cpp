/*
 * Keeps the charged payments in a text file with one JSON object per line. add() appends a record
 * and payments() reads the whole file anew, so the file is the only state that the two share.
 */
#include "engine/sdk/store_ledger.h"

#include <fcntl.h>
#include <unistd.h>

#include <sstream>

#include "engine/base/json.h"
#include "engine/files/files.h"

namespace engine {

StoreLedger::StoreLedger() : m_file(Files::persistentFolder() + "/store_ledger") {}

// Writes an empty line first, because a power cut may have left the last line incomplete.
bool StoreLedger::add(const Payment& payment) const {
    Json line = Json::object();
    line.set("order", payment.order);
    line.set("product", payment.product);
    line.set("purchase", payment.purchase);
    const std::string text = "\n" + line.dump() + "\n";
    const int file = ::open(m_file.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
    if (file < 0) return false;
    // A short write counts as a failure. fsync() runs only after a full write, so true means that
    // the record has left the system's buffers.
    const bool isWritten =
        ::write(file, text.data(), text.size()) == static_cast<ssize_t>(text.size()) && ::fsync(file) == 0;
    ::close(file);
    return isWritten;
}

std::vector<StoreLedger::Payment> StoreLedger::payments() const {
    std::vector<Payment> all;
    std::istringstream lines(Files::read(m_file).value_or(""));
    for (std::string line; std::getline(lines, line);) {
        std::string fault;
        const Json one = Json::parse(line, fault);
        const Json *order = one.find("order"), *product = one.find("product"), *purchase = one.find("purchase");
        // Skips empty lines and incomplete records, so one damaged line doesn't hide the payments
        // after it.
        if (fault.empty() && order && product && purchase)
            all.push_back({order->text(), product->text(), purchase->text()});
    }
    return all;
}

}  // namespace engine
