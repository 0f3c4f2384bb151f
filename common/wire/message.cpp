#include "common/wire/message.h"

#include <atomic>
#include <random>
#include <stdexcept>

using engine::Announcement;

// Requests and replies share one numbering; a reply class stands at the id of what the server sends.
static bool isRequest(const Announcement& entry) {
    return std::string_view(entry.type().name).starts_with("CG_");
}
static bool isReply(const Announcement& entry) {
    return std::string_view(entry.type().name).starts_with("GC_");
}

// The local server makes requests too, on threads of its own. Each start begins elsewhere: only what is sent again may
// look like a repetition.
static std::atomic<uint32_t> lastSequence = std::random_device()() >> 2;  // others read it as an int

HttpMsgRqstBase::HttpMsgRqstBase(int command) : msgSeq(++lastSequence), m_command(command) {}

bool MsgObjectFactory::ContainsCMD(int command) {
    const Announcement* entry = Announcement::find(command);
    return entry && isReply(*entry);
}

template <class Test>
static std::vector<int> commandsWhere(Test test) {
    std::vector<int> commands;
    for (const int command : Announcement::commands())
        if (test(*Announcement::find(command))) commands.push_back(command);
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
    return std::unique_ptr<HttpMsgRspdBase>(static_cast<HttpMsgRspdBase*>(Announcement::find(command)->make()));
}

std::shared_ptr<HttpMsgRqstBase> MsgObjectFactory::createRqstMsgObjectByCommand(int command) {
    const Announcement* entry = Announcement::find(command);
    if (!entry || !isRequest(*entry))
        throw std::invalid_argument("count not find msg object for " + std::to_string(command));
    const std::shared_ptr<void> request(entry->make(), entry->free);
    return {request, static_cast<HttpMsgRqstBase*>(request.get())};
}
