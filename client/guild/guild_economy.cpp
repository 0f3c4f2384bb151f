// Cards given and asked for, the guild's shops and its gold mine.
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"

void GuildProxy::ListenForEconomy() {}
void GuildProxy::ForgetEconomy() {}

void GuildProxy::DonateListRqst() {}
void GuildProxy::DonateRqst(int requestId, const std::string& userId, int itemId, int count,
                            const std::function<void()>& callBack) {}
void GuildProxy::DonateRequestRqst(int itemId, int count) {}
void GuildProxy::GetDonateRewardEvent(int donationId) {}
void GuildProxy::GetGuildShopListRqst() {}
void GuildProxy::GuildShopBuyRqst(E_GuildShopType type, int id) {}
void GuildProxy::BaseEvent() {}
void GuildProxy::GetGoldEvent() {}
void GuildProxy::LevelUpGoldEvent(int useGem) {}

void GuildSys::ListenForEconomy() {}
void GuildSys::RefreshDonateList() {}
void GuildSys::RefreshDonateRqst() {}
void GuildSys::ShowGuildShopView(E_GuildShopType type) {}
void GuildSys::RefreshGuildShopView() {}
