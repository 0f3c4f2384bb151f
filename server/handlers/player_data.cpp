/*
 * Sends the current player their own data, both at login and when the client asks for it: the
 * public fields, then amounts, runes and limits, then whatever other features add.
 */
#include "server/handlers/player_data.h"

namespace server {

void sendPlayerData(Context& context) {
    const Player& player = *context.player;
    GC_User_Data_Rspd& reply = context.reply<GC_User_Data_Rspd>();
    copyPublicData(player, reply);
    reply.coin = player.coin;
    reply.gem = player.gem;
    reply.exp = player.exp;
    reply.rankMax = player.rankMax;
    reply.guildCoin = player.guildCoin;
    reply.runeData = player.runes;
    const int limit = runeLimit(context, player);
    reply.runeData.spriteGreenLimit = reply.runeData.spriteRedLimit = limit;
    reply.runeData.spriteBlueLimit = reply.runeData.spriteYellowLimit = limit;
    // Comes last, so that hooks such as fillProfile() get a reply whose common fields are already
    // set.
    PlayerDataPart::fillReply(context, reply);
}

static const AtLogin sendPlayerDataHook{&sendPlayerData, -10};

static void answerPlayerDataRequest(Context& context, const CG_User_Data_Rqst& request) {
    sendPlayerData(context);
}
static const RegisterHandler<&answerPlayerDataRequest> answerPlayerDataRequestHandler;

}  // namespace server
