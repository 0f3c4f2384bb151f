// A log-out leaves nothing of the player behind, whatever the server had told about him.
#include <cstdlib>
#include <cstring>
#include <map>

#include "client/app/features.h"
#include "client/app/game_manager.h"
#include "common/wire/codec.h"
#include "tests/client/app/memory.h"
#include "tests/client/client_test.h"
#include "tests/common/fill.h"

namespace {

// Numbers that nothing else in the game has, and how all filled texts begin.
constexpr int firstMark = 0x5EED0000, lastMark = firstMark + 0xFFFF;
bool isMark(const char* bytes) {
    int number;
    std::memcpy(&number, bytes, sizeof number);
    const long size = std::abs(static_cast<long>(number));
    return (size >= firstMark && size <= lastMark) || std::memcmp(bytes, "\"tex", 4) == 0;
}

class LogOut : public ClientTest {
  protected:
    LogOut() {
        GameManager::inst();  // makes all features
        stopAll();
    }
    ~LogOut() override { stopAll(); }
    static void stopAll() {
        for (IModleProx* model : SystemRegistry::inst().models()) model->OnExit();
        for (IGameSystem* controller : SystemRegistry::inst().controllers()) controller->OnExit();
    }

    // How many marks a copy of the model holds; -1 for one that can't be copied.
    template <class Model>
    static int marksIn(const Model& model) {
        if constexpr (!std::is_copy_constructible_v<Model>) {
            return -1;
        } else {
            Memory::count = 0;
            Memory::records = true;
            const auto* copy = new Model(model);
            Memory::records = false;
            int marks = 0;
            for (size_t i = 0; i < Memory::count; ++i) {
                const auto* bytes = static_cast<const char*>(Memory::blocks[i].begin);
                for (size_t at = 0; at + sizeof(int) <= Memory::blocks[i].size; at += sizeof(int))
                    marks += isMark(bytes + at) ? 1 : 0;
            }
            delete copy;
            return marks;
        }
    }
    template <class... Model>
    static std::map<std::string, int> marks(Features<Model...>) {
        return {{className(typeid(Model)), marksIn(Model::inst())}...};
    }
    // Every reply that the game knows, but what the gate and the ping tell of the server.
    static void hearAll() {
        int next = firstMark;
        for (const int command : MsgObjectFactory::ReplyCommands()) {
            if (command == GC_Gate_Rspd::wCmd || command == GC_Ping_Rspd::wCmd) continue;
            const auto reply = MsgObjectFactory::createRspdMsgObjectByCommand(command);
            fill(engine::Announcement::find(command)->type(), reply.get(), next);
            engine::guarded("reply", [&] { EventCtrl::inst().ServerRspd(*reply); });
        }
    }
};

TEST_F(LogOut, EveryModelForgetsThePlayer) {
    for (IModleProx* model : SystemRegistry::inst().models()) model->OnEnter();
    hearAll();
    int filled = 0;
    for (const auto& [name, count] : marks(AllModels())) filled += count > 0 ? 1 : 0;
    EXPECT_GT(filled, 2) << "the replies reach the models";

    for (IModleProx* model : SystemRegistry::inst().models()) model->Forget();
    for (const auto& [name, count] : marks(AllModels())) EXPECT_LE(count, 0) << name << " keeps what was the player's";
}

}  // namespace
