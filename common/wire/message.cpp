#include "common/wire/message.h"

#include <atomic>
#include <random>
#include <stdexcept>

using engine::MessageType;

// Requests and replies share one range of command ids, so their names tell them apart.
static bool isRequest(const MessageType& entry) {
    return std::string_view(entry.type().name).starts_with("CG_");
}
static bool isReply(const MessageType& entry) {
    return std::string_view(entry.type().name).starts_with("GC_");
}

// Atomic, because the local server creates requests in several threads. The first number is random, so that the server
// doesn't take the first requests after a restart for repetitions of earlier ones.
static std::atomic<uint32_t> lastSequence = std::random_device()() >> 2;  // shifted, so that it fits into an int

HttpMsgRqstBase::HttpMsgRqstBase(int command, Repeated repeated)
    : msgSeq(++lastSequence), m_command(command), m_repeated(repeated) {}

bool MsgObjectFactory::ContainsCMD(int command) {
    const MessageType* entry = MessageType::find(command);
    return entry && isReply(*entry);
}

template <class Test>
static std::vector<int> commandsWhere(Test test) {
    std::vector<int> commands;
    for (const int command : MessageType::commands())
        if (test(*MessageType::find(command))) commands.push_back(command);
    return commands;
}
std::vector<int> MsgObjectFactory::RequestCommands() {
    return commandsWhere(isRequest);
}
std::vector<int> MsgObjectFactory::ReplyCommands() {
    return commandsWhere(isReply);
}

std::unique_ptr<HttpMsgRspdBase> MsgObjectFactory::createRspdMsgObjectByCommand(int command) {
    if (!ContainsCMD(command)) throw std::invalid_argument("count not find msg object for " + std::to_string(command));
    return std::unique_ptr<HttpMsgRspdBase>(static_cast<HttpMsgRspdBase*>(MessageType::find(command)->make()));
}

std::shared_ptr<HttpMsgRqstBase> MsgObjectFactory::createRqstMsgObjectByCommand(int command) {
    const MessageType* entry = MessageType::find(command);
    if (!entry || !isRequest(*entry))
        throw std::invalid_argument("count not find msg object for " + std::to_string(command));
    const std::shared_ptr<void> request(entry->make(), entry->free);
    return {request, static_cast<HttpMsgRqstBase*>(request.get())};
}
