// Compares decoding a reply ("decode") with only parsing its JSON ("parse"). Decoding should take little longer.
#include <benchmark/benchmark.h>

#include "common/messages/fight.h"
#include "common/messages/player.h"
#include "common/wire/codec.h"

namespace {

// Returns the data of an advanced player.
std::string encodeUserData() {
    GC_User_Data_Rspd reply;
    reply.timestamp = 1700000000;
    reply.nickName = "Player of the board";
    reply.head = 12, reply.coin = 1234567, reply.gem = 4321, reply.cup = 2750, reply.exp = 88210, reply.level = 17;
    reply.rank = 9, reply.rankMax = 11, reply.guildId = "100234", reply.guideId = 4090, reply.canFreeName = 1;
    reply.adFreeChestCount = 3, reply.adGoldCarCount = 5, reply.adFightRewardCount = 2, reply.fightRewardCount = 4;
    reply.fightRewardCountLimit = 12, reply.headFrame = 2, reply.monthlyPayCount = 1;
    reply.adLotteryRefreshCommonCount = 3, reply.adLotteryRefreshHighCount = 1, reply.adTaskRefreshCount = 2;
    reply.adExpeditionRefreshCount = 3, reply.adShopCardRefreshCount = 1, reply.guildCoin = 930;
    reply.runeData = {1200, 3000, 800, 3000, 2950, 3000, 15, 3000};
    // Adds 30 pairs, from {1, 107} to {30, 3007}, so that decoding also has to fill a list of
    // objects.
    for (int i = 1; i <= 30; ++i) reply.guideList.push_back({i, i * 100 + 7});
    return Codec::EncodeReply(reply);
}

// Returns the start of a fight: 50 cells and both players' heroes.
std::string encodeFightStart() {
    GC_Fight_Data_Rspd reply;
    reply.timestamp = 1700000000;
    reply.roundData = {12, ERoundState::Rounding, 345, "user-1002", 1700000000, 25, 30};
    for (int i = 0; i < 2; ++i) {
        FightUser& user = reply.userList.emplace_back();
        user.userId = "user-100" + std::to_string(i), user.nickName = "Fighter";
        user.head = 100001, user.hp = 512, user.maxHp = 600;
        // Creates the four heroes with default values; the loop then fills in the same two fields
        // for each.
        user.heroList.resize(4);
        for (OneHero& hero : user.heroList) hero.heroId = 20013, hero.level = 7;
    }
    for (int i = 0; i < 50; ++i) {
        FightSlot& slot = reply.slotList.emplace_back();
        // Numbers the cells row by row in 5 columns and 10 rows. Cell 13 becomes "3_2", with the
        // colour 13 % 4 + 1 = 2.
        slot.xy = std::to_string(i % 5) + "_" + std::to_string(i / 5), slot.colour = i % 4 + 1;
        // Only the first column has heroes, 10 of the 50 cells, with hp from 130 to 175. The other
        // cells keep the defaults of these fields.
        if (i % 5 == 0)
            slot.spriteType = ESpriteType::Hero, slot.hp = 130 + i, slot.heroId = 20013, slot.hpSource = "100,20,10";
    }
    return Codec::EncodeReply(reply);
}

// The baseline for decode: the same payload and the same loop, but without filling a message.
// DoNotOptimize keeps the compiler from dropping the unused result.
void parse(benchmark::State& state, const std::string& payload) {
    std::string fault;
    for (auto _ : state) benchmark::DoNotOptimize(JsonData::parse(payload, fault));
    // Reports the throughput in bytes, which makes replies of different lengths comparable.
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(payload.size()));
}
void decode(benchmark::State& state, int command, const std::string& payload) {
    for (auto _ : state) benchmark::DoNotOptimize(MsgHelper::DecodeMsg(command, payload));
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(payload.size()));
}

// The payload is encoded before the body of parse begins, so that work isn't measured. The same
// holds for the captures below.
BENCHMARK_CAPTURE(parse, userData, encodeUserData());
// The command number has to belong to the type of the encoded reply, because DecodeMsg receives
// nothing else that tells it what to decode.
BENCHMARK_CAPTURE(decode, userData, 10103, encodeUserData());
BENCHMARK_CAPTURE(parse, fightData, encodeFightStart());
BENCHMARK_CAPTURE(decode, fightData, 10301, encodeFightStart());

}  // namespace
