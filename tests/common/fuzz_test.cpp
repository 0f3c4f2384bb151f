// Decodes reply bodies with random damage. HALFBOARD_FUZZ_SECONDS=600 makes the search longer, and HALFBOARD_FUZZ_SEED
// repeats one.
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <random>

#include "common/round/round_events.h"
#include "common/wire/codec.h"
#include "tests/common/fill.h"

namespace {

// Encodes one valid text for each reply and round event at the start. Each run then joins a few of
// them into a body, damages it at random and decodes it. The random numbers come from one
// generator, so a seed repeats the whole series of runs.
class Fuzzer {
  public:
    explicit Fuzzer(unsigned seed) : m_random(seed) {
        int next = 1;
        for (const int command : MsgObjectFactory::ReplyCommands()) {
            const auto reply = MsgObjectFactory::createRspdMsgObjectByCommand(command);
            fill(engine::MessageType::find(command)->type(), reply.get(), next);
            m_payloads.push_back({command, Codec::EncodeReply(*reply)});
        }
        // Round events go into the same list as replies. run() tells them apart by their number,
        // which is below 100.
        for (int type = 1; type < 100; ++type) {
            const engine::MessageType* entry = engine::MessageType::find(type);
            if (!entry) continue;
            void* record = entry->make();
            fill(entry->type(), record, next);
            std::string text;
            Codec::EncodeRecord(entry->type(), record, text);
            entry->free(record);
            m_payloads.push_back({type, text});
        }
    }

    // Makes a damaged reply body, and decodes it as the client does.
    void run() {
        std::string body = "[";
        for (size_t i = 0, count = 1 + randomBelow(3); i < count; ++i) {
            // This is a copy, so the damage does not reach the stored text, and later runs start
            // from valid ones again.
            auto [command, payload] = m_payloads[randomBelow(m_payloads.size())];
            // Damage can strike at three levels: the payload here, the joined body, and the
            // scrambled text. Each level is also left whole in some runs, so that the damage gets
            // past the outer checks and reaches the inner ones.
            if (randomBelow(3) > 0) damage(payload);
            if (command < 100) readEvent(command, payload);
            if (i > 0) body += ',';
            body += MsgHelper::EncodeMsg(command, payload);
        }
        body += "]";
        if (randomBelow(3) == 0) damage(body);
        body = MsgHelper::EncodeBase64String(body);
        if (randomBelow(3) == 0) damage(body);

        std::string fault;
        const JsonData messages = JsonData::parse(MsgHelper::DecodeBase64String(body), fault);
        // Most damage to the outer levels ends here or gives an empty text. That is a correct
        // result, not a failure.
        if (!fault.empty()) return;
        // What the parser accepts must come out the same after it is written and read once more.
        ASSERT_EQ(JsonData::parse(messages.dump(), fault).dump(), messages.dump());
        for (const JsonData& message : messages.items()) {
            int command = 0;
            std::string content;
            if (!MsgHelper::PeekMsg(message, command, content)) return;
            const auto reply = MsgHelper::DecodeMsg(command, content);
            // Round events end up here, too, since their numbers are no reply commands. They were
            // already read by readEvent().
            if (!reply) continue;
            // A decoded reply can be encoded and decoded again, even if parts of it were lost.
            const std::string text = Codec::EncodeReply(*reply);
            const auto again = MsgHelper::DecodeMsg(command, text);
            ASSERT_TRUE(again) << text;
            ASSERT_EQ(Codec::EncodeReply(*again), text);
            ++replies;
        }
    }
    // Counts the replies that passed the whole check, which shows that the runs did not all end
    // early.
    int replies = 0;

  private:
    // `end` must be above zero, because end - 1 would wrap around to the largest size_t.
    size_t randomBelow(size_t end) { return std::uniform_int_distribution<size_t>(0, end - 1)(m_random); }

    void damage(std::string& text) {
        // Pieces that break nesting, escapes, number ranges and UTF-8, which single random bytes
        // would rarely do.
        static const char* const pieces[] = {"null",   "[",    "]",    "{", "}",      "\"",   "\\",
                                             "\\u",    "-",    ",",    ":", "0",      "1e99", "[[[[[[[",
                                             "\\ud83", "\xff", "\xe5", "b", "\"c\":", "_"};
        // Stops once the text is empty, since there is no position left to choose.
        for (size_t i = 0, count = 1 + randomBelow(4); i < count && !text.empty(); ++i) {
            const size_t at = randomBelow(text.size());
            switch (randomBelow(5)) {
                case 0:
                    text[at] = static_cast<char>(randomBelow(256));
                    break;
                case 1:
                    text.erase(at, 1 + randomBelow(8));
                    break;
                case 2:
                    text.insert(at, pieces[randomBelow(std::size(pieces))]);
                    break;
                case 3:
                    text.resize(at);
                    break;
                case 4:
                    // Repeats up to 199 bytes of the text itself, which can double keys or nest
                    // lists more deeply.
                    text.insert(at, text.substr(randomBelow(text.size()), randomBelow(200)));
                    break;
            }
        }
    }

    void readEvent(int type, const std::string& text) {
        const engine::MessageType* entry = engine::MessageType::find(type);
        // Never null here, because the constructor stores only types that have an entry.
        void* record = entry->make();
        std::string why;
        // The result does not matter, since damaged text may be refused. Reading just has to end
        // without a crash.
        ReadRoundEvent({ERoundEventType{type}, text}, entry->type(), record, why);
        entry->free(record);
    }

    std::mt19937 m_random;
    std::vector<std::pair<int, std::string>> m_payloads;
};

unsigned environmentNumber(const char* name, unsigned fallback) {
    const char* value = std::getenv(name);
    // A value that is not a number counts as 0.
    return value ? static_cast<unsigned>(std::atoi(value)) : fallback;
}

}  // namespace

TEST(Fuzz, DamagedReplyBodiesAreDecodedSafely) {
    const unsigned seed = environmentNumber("HALFBOARD_FUZZ_SEED", std::random_device()());
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(environmentNumber("HALFBOARD_FUZZ_SECONDS", 3));
    // Adds the seed to each failure message, so that the run can be repeated.
    SCOPED_TRACE("HALFBOARD_FUZZ_SEED=" + std::to_string(seed));
    RecordProperty("seed", static_cast<int>(seed));
    Fuzzer fuzzer(seed);
    // A failed ASSERT only leaves run(), so both loops have to ask for it. The clock is read once
    // per 100 runs.
    while (std::chrono::steady_clock::now() < end && !HasFatalFailure())
        for (int i = 0; i < 100 && !HasFatalFailure(); ++i) fuzzer.run();
    // Fails if hardly any reply survives the damage, as the test would then prove little.
    EXPECT_GT(fuzzer.replies, 100);
}
