#include "server/handlers/player_data.h"

namespace server {

void tellPlayerData(Context& context) {
    const Player& player = *context.player;
    GC_User_Data_Rspd& reply = context.reply<GC_User_Data_Rspd>();
    reply.nickName = player.nickName;
    reply.head = player.head;
    reply.headFrame = player.headFrame;
    reply.coin = player.coin;
    reply.gem = player.gem;
    reply.cup = player.cup;
    reply.exp = player.exp;
    reply.level = player.level;
    reply.rank = player.rank;
    reply.rankMax = player.rankMax;
    reply.guildCoin = player.guildCoin;
    reply.runeData = player.runes;
    const int limit = runeRoom(context, player);
    reply.runeData.spriteGreenLimit = reply.runeData.spriteRedLimit = limit;
    reply.runeData.spriteBlueLimit = reply.runeData.spriteYellowLimit = limit;
    PlayerDataPart::fill(context, reply);
}

static const AtLogin whoHeIs{&tellPlayerData, -10};

static void sendPlayerData(Context& context, const CG_User_Data_Rqst& request) {
    tellPlayerData(context);
}
static const Handles<&sendPlayerData> data;

}  // namespace server
