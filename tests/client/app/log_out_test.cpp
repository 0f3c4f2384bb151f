// After a log-out, no model keeps any data of the player, whatever the server has sent.
#include <cstdlib>
#include <cstring>
#include <map>

#include "client/app/features.h"
#include "client/app/game_manager.h"
#include "common/wire/codec.h"
#include "tests/client/app/allocation_recorder.h"
#include "tests/client/client_test.h"
#include "tests/common/fill.h"

namespace {

// Marks are the values that fill() writes: numbers that nothing else in the game uses, and texts that begin with a
// quotation mark and "text".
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

    // Returns the number of marks in a copy of the model, or -1 if it can't be copied.
    template <class Model>
    static int marksIn(const Model& model) {
        if constexpr (!std::is_copy_constructible_v<Model>) {
            return -1;
        } else {
            AllocationRecorder::count = 0;
            AllocationRecorder::isRecording = true;
            const auto* copy = new Model(model);
            AllocationRecorder::isRecording = false;
            int marks = 0;
            for (size_t i = 0; i < AllocationRecorder::count; ++i) {
                const auto* bytes = static_cast<const char*>(AllocationRecorder::blocks[i].begin);
                for (size_t at = 0; at + sizeof(int) <= AllocationRecorder::blocks[i].size; at += sizeof(int))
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
    // Receives every reply that the game knows, filled with marks. Two are left out, as they describe the server and
    // not the player.
    static void receiveAllReplies() {
        int next = firstMark;
        for (const int command : MsgObjectFactory::ReplyCommands()) {
            if (command == GC_Gate_Rspd::wCmd || command == GC_Ping_Rspd::wCmd) continue;
            const auto reply = MsgObjectFactory::createRspdMsgObjectByCommand(command);
            fill(engine::MessageType::find(command)->type(), reply.get(), next);
            engine::tryOrLog("reply", [&] { EventCtrl::inst().ServerRspd(*reply); });
        }
    }
};

TEST_F(LogOut, EveryModelForgetsThePlayer) {
    for (IModleProx* model : SystemRegistry::inst().models()) model->OnEnter();
    receiveAllReplies();
    int filled = 0;
    for (const auto& [name, count] : marks(AllModels())) filled += count > 0 ? 1 : 0;
    EXPECT_GT(filled, 2) << "too few models have stored anything from the replies";

    for (IModleProx* model : SystemRegistry::inst().models()) model->Forget();
    for (const auto& [name, count] : marks(AllModels())) EXPECT_LE(count, 0) << name << " keeps data of the player";
}

}  // namespace
