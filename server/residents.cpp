#include "server/residents.h"

#include <algorithm>
#include <cstdlib>

#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/job.h"
#include "server/match/room.h"

namespace server {

static constexpr Parameter cupsForWin{50001}, cupsForLoss{50002};

namespace {
// The number of residents, and the seed for their names and teams. There is one such book, of "town".
struct TownBook {
    int seed = 0;
    int residents = 0;  // created so far
    FIELDS(TownBook, seed, residents)
};
struct ResidentBook {
    int skill = 0;     // the cups that the resident's results tend to
    int lastHour = 0;  // the last hour that was simulated, counted from 1970
    FIELDS(ResidentBook, skill, lastHour)
};
// The latest fights of a real player, from which residents are chosen as opponents.
struct RivalsBook {
    std::vector<std::string> residents;  // opponents in the player's last fights against residents
    int form = 0;                        // rises with each win in a ranked fight, falls with each defeat
    FIELDS(RivalsBook, residents, form)
};
}  // namespace

static constexpr const char* residentList = "residents";  // name of the list of residents, sorted by cups

fight::Dice residentDice(std::string_view owner, std::string_view what, int hour) {
    uint64_t seed = static_cast<uint64_t>(hour);
    for (const std::string_view part : {owner, what})
        for (const char letter : part) seed = (seed ^ static_cast<unsigned char>(letter)) * 0x100000001b3;
    return fight::Dice(seed);
}

// ---- Creating residents

// Returns how many cups a resident has at first. Residents are spread evenly over the ranks, and some have more cups
// than the last rank needs. The first residents get the fewest, because new players need opponents first.
static int initialCups(const std::vector<Rankconfig>& ranks, int number, int all) {
    constexpr double extraRanks = 2;
    const double position = number * (static_cast<double>(ranks.size()) + extraRanks) / all;
    const size_t rank = std::min(static_cast<size_t>(position), ranks.size() - 1);
    const double above = position - static_cast<double>(rank);
    const int cups = ranks[rank].cup;
    if (rank + 1 < ranks.size()) return cups + static_cast<int>(above * (ranks[rank + 1].cup - cups));
    return cups + static_cast<int>(above * 300 + above * above * 150);
}

static std::string newResidentId(Context& context, fight::Dice& dice) {
    std::string id;
    do id = "3" + std::to_string(100'000'000 + dice.roll(900'000'000));
    while (!context.readBook<Player>(id).id.empty());
    return id;
}

// Names come from a table, in an order that depends on `seed`. If "Mia" is taken, the resident is called "Mia2".
static std::string claimResidentName(Context& context, const std::string& id, int seed, int number) {
    std::vector<std::string> names;
    for (const auto& [row, cells] : context.tables.rows("resident_names")) names.push_back(cells[1]);
    if (names.empty()) return "";
    fight::Dice dice = residentDice(std::to_string(seed), "names", 0);
    for (size_t i = names.size(); i > 1; --i) std::swap(names[i - 1], names[dice.roll(static_cast<int>(i))]);
    const size_t position = static_cast<size_t>(number);
    const std::string& name = names[position % names.size()];
    std::string wanted = name;
    for (size_t next = 2 + position / names.size(); !context.lists.claimName("cups", wanted, id); ++next)
        wanted = name + std::to_string(next);
    return wanted;
}

static void createResident(Context& context, int seed, int number) {
    const std::shared_ptr<const fight::Rulebook> rules = currentRulebook(context);
    if (rules->ranks.empty()) return;
    fight::Dice dice = residentDice(std::to_string(seed), "resident", number);
    const int skill = initialCups(rules->ranks, number, context.options.residents);
    const auto isReached = [&](const Rankconfig& rank) { return rank.cup <= skill; };
    const int rank = static_cast<int>(std::ranges::count_if(rules->ranks, isReached));
    const fight::BotPlayer bot =
        fight::createBotPlayer(*rules, rank, static_cast<uint64_t>(dice.roll(INT32_MAX)), skill);

    const std::string id = newResidentId(context, dice);
    Player& player = context.editBook<Player>(id);
    player.id = id;
    player.head = bot.head;
    player.headFrame = bot.headFrame;
    player.cup = skill;
    player.level = bot.participant.level;
    player.rank = player.rankMax = rank;
    player.seenAt = context.seconds();
    player.nickName = claimResidentName(context, id, seed, number);
    context.lists.set("cups", id, skill);
    context.lists.set(residentList, id, skill);

    std::vector<OneItem>& items = context.editBook<ItemBook>(id).items;
    items = {{bot.head, 1}, {bot.headFrame, 1}};
    std::vector<int>& team = context.editBook<HeroBook>(id).team;
    team.clear();
    for (const OneHero& hero : bot.participant.heroes) {
        team.push_back(hero.heroId);
        items.push_back({hero.heroId, 0, hero.level});
    }
    context.editBook<ResidentBook>(id) = {skill, context.seconds() / hour - 1};
    context.schedule("resident", context.seconds(), id);
}

// Creates only a few residents per run, so that the server can answer requests in between.
static void createNextResidents(Context& context) {
    constexpr int batchSize = 5;
    TownBook& town = context.editBook<TownBook>("town");
    if (town.residents == 0) town.seed = static_cast<int>(context.serverState.random() >> 1);
    for (int i = 0; i < batchSize && town.residents < context.options.residents; ++i)
        createResident(context, town.seed, town.residents++);
    if (town.residents < context.options.residents)
        context.schedule("fill town", context.seconds());
    else
        AtResidentsReady::run(context);
}
static const Job<&createNextResidents> createNextResidentsJob{"fill town"};

static void scheduleResidentCreation(Context& context) {
    if (context.options.residents > 0) context.schedule("fill town", context.seconds());
}
static const AtServerStart scheduleResidentCreationHook{&scheduleResidentCreation};

// ---- Simulating residents

static void changeResidentCups(Context& context, Player& resident, int by) {
    context.change(resident, Amount::Cup, std::max(by, -resident.cup));
    context.lists.set(residentList, resident.id, resident.cup);
}

// Returns the resident's number of cups after an hour. A resident fights about four times a day, up to four fights in a
// row. If the number of cups is far from `skill`, results that bring it back are more likely.
static int simulateFightsOfHour(Context& context, Player& player, int skill, int cups, int hourOfLife) {
    fight::Dice dice = residentDice(player.id, "fights", hourOfLife);
    if (dice.roll(6) != 0) return cups;
    const int fights = 1 + dice.roll(4), reach = std::clamp(skill, 100, 400);
    for (int i = 0; i < fights; ++i) {
        const int chance = std::clamp(50 + 100 * (skill - cups) / reach, 5, 95);
        const bool wins = dice.roll(100) < chance;
        cups =
            std::max(cups + (wins ? context.tables.parameter(cupsForWin) : -context.tables.parameter(cupsForLoss)), 0);
    }
    // The resident counts as online until the last of these fights is over.
    constexpr int minutesPerFight = 5;
    player.seenAt =
        std::max(player.seenAt, hourOfLife * hour + context.seconds() % hour + fights * minutesPerFight * 60);
    return cups;
}

static void simulateResidentHour(Context& context, const std::string& id) {
    constexpr int maxHours = 24;
    Player* player = context.findPlayer(id);
    if (!player) return;
    ResidentBook& book = context.editBook<ResidentBook>(id);
    const int now = context.seconds() / hour;
    const int hours = std::clamp(now - std::exchange(book.lastHour, now), 0, maxHours);
    context.schedule("resident", (now + 1) * hour + residentDice(id, "time", 0).roll(hour), id);
    int cups = player->cup;
    for (int each = now - hours + 1; each <= now; ++each)
        cups = simulateFightsOfHour(context, *player, book.skill, cups, each);
    changeResidentCups(context, *player, cups - player->cup);
    AtResidentHour::run(context, *player, hours);
}
static const Job<&simulateResidentHour> simulateResidentHourJob{"resident"};

// Updates the player's form after a ranked fight. If the opponent was a resident, the resident's cups change, too.
static void applyRankedFightResult(Context& context, const RewardedFight& end) {
    constexpr int minForm = -5, maxForm = 12, formLostPerDefeat = 3;  // keeps players at about three wins to one defeat
    const FightOutcome& fight = end.fight;
    if (fight.type != EMatchType::Fight || fight.result.friendFight) return;
    int& form = context.editBook<RivalsBook>(end.player.id).form;
    form = std::clamp(form + (fight.result.isWin ? 1 : -formLostPerDefeat), minForm, maxForm);
    if (!isResident(fight.rival.userId)) return;
    if (Player* resident = context.findPlayer(fight.rival.userId))
        changeResidentCups(context, *resident, cupChange(context, *resident, !fight.result.isWin, -fight.cupsAhead));
}
static const AtFightRewarded applyRankedFightResultHook{&applyRankedFightResult};

// ---- Finding residents

static std::vector<std::string> entryIds(const std::vector<ListEntry>& list) {
    std::vector<std::string> ids;
    for (const ListEntry& one : list) ids.push_back(one.id);
    return ids;
}

std::vector<std::string> residentsNearCups(Context& context, int cups, int maxCount) {
    return entryIds(context.lists.nearestEntries(residentList, cups, maxCount));
}

std::string randomResident(Context& context, fight::Dice& dice) {
    const int count = context.lists.count(residentList);
    return count == 0 ? "" : context.lists.bestEntries(residentList, 1, dice.roll(count)).at(0).id;
}

// Returns how many cups a fair opponent has. In the low ranks these are more than the player's, because gifts make a
// new player's heroes strong before the player has many cups. Wins raise the number, defeats lower it. The levels of
// the player's heroes don't count, so levelling them up always helps.
static int fairRivalCups(Context& context, const Player& player) {
    constexpr int firstFairRank = 8, cupsForForm = 50, maxCupsBeyond = 150;
    const int fairFrom = context.tables.number("rank_mobile", firstFairRank, "cup");
    if (player.cup >= fairFrom) return player.cup;
    const int ahead = std::min(player.cup * 2, (fairFrom - player.cup) / 3);
    const int form = std::min(context.readBook<RivalsBook>(player.id).form * cupsForForm, player.cup);
    return std::clamp(player.cup + ahead + form, 0, fairFrom + maxCupsBeyond);
}

std::string chooseResidentRival(Context& context, const Player& player) {
    constexpr int candidates = 16;
    constexpr size_t maxRemembered = 8;
    const int cups = fairRivalCups(context, player);
    // If no resident has nearly as many cups, the player gets a stronger bot instead.
    const int farthest = 100 + cups / 10;
    std::vector<std::string>& fought = context.editBook<RivalsBook>(player.id).residents;
    std::vector<std::string> rivals;
    for (const ListEntry& one : context.lists.nearestEntries(residentList, cups, candidates))
        if (std::abs(one.value - cups) <= farthest && std::ranges::count(fought, one.id) == 0 &&
            !isFightingOrSearching(context, one.id))
            rivals.push_back(one.id);
    if (rivals.empty()) return "";
    const std::string rival = rivals[context.serverState.random() % rivals.size()];
    fought.push_back(rival);
    if (fought.size() > maxRemembered) fought.erase(fought.begin());
    return rival;
}

}  // namespace server
