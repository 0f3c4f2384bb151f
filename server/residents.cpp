#include "server/residents.h"

#include <algorithm>
#include <cstdlib>

#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/job.h"
#include "server/match/room.h"

namespace server {

static constexpr Parameter residentsWin{50001}, residentsLoss{50002};

namespace {
// The town as a whole.
struct TownBook {
    int seed = 0;
    int residents = 0;  // who have moved in
    FIELDS(TownBook, seed, residents)
};
struct ResidentBook {
    int skill = 0;     // the cups that he is worth: he comes back to them, whatever happens
    int lastHour = 0;  // that he has lived through, since 1970
    FIELDS(ResidentBook, skill, lastHour)
};
// Of a person.
struct RivalsBook {
    std::vector<std::string> residents;  // whom he met last
    int form = 0;                        // up with each win for cups, down with each defeat
    FIELDS(RivalsBook, residents, form)
};
}  // namespace

static constexpr const char* residents = "residents";  // by cups

fight::Dice residentDice(std::string_view owner, std::string_view what, int hour) {
    uint64_t seed = static_cast<uint64_t>(hour);
    for (const std::string_view part : {owner, what})
        for (const char letter : part) seed = (seed ^ static_cast<unsigned char>(letter)) * 0x100000001b3;
    return fight::Dice(seed);
}

// ---- Moving in

// As many to each rank, and above the last the fewer the higher. They come in this order, for whoever is new needs the
// lowest first.
static int skillOf(const std::vector<Rankconfig>& ranks, int number, int all) {
    constexpr double ranksAbove = 2;
    const double place = number * (static_cast<double>(ranks.size()) + ranksAbove) / all;
    const size_t rank = std::min(static_cast<size_t>(place), ranks.size() - 1);
    const double above = place - static_cast<double>(rank);
    const int cups = ranks[rank].cup;
    if (rank + 1 < ranks.size()) return cups + static_cast<int>(above * (ranks[rank + 1].cup - cups));
    return cups + static_cast<int>(above * 300 + above * above * 150);
}

static std::string freeId(Context& context, fight::Dice& dice) {
    std::string id;
    do id = "3" + std::to_string(100'000'000 + dice.roll(900'000'000));
    while (!context.readBook<Player>(id).id.empty());
    return id;
}

// Each takes the next name of a list that the seed shuffles: "Mia", or "Mia2" where a person is called so.
static std::string takeName(Context& context, const std::string& id, int seed, int number) {
    std::vector<std::string> names;
    if (const Tables::Table* table = context.tables.find("resident_names"))
        for (const auto& [row, cells] : table->rows) names.push_back(cells[1]);
    if (names.empty()) return "";
    fight::Dice dice = residentDice(std::to_string(seed), "names", 0);
    for (size_t i = names.size(); i > 1; --i) std::swap(names[i - 1], names[dice.roll(static_cast<int>(i))]);
    const size_t place = static_cast<size_t>(number);
    const std::string& name = names[place % names.size()];
    std::string wanted = name;
    for (size_t next = 2 + place / names.size(); !context.lists.take("cups", wanted, id); ++next)
        wanted = name + std::to_string(next);
    return wanted;
}

static void moveIn(Context& context, int seed, int number) {
    const std::shared_ptr<const fight::Rulebook> rules = rulebook(context);
    if (rules->ranks.empty()) return;
    fight::Dice dice = residentDice(std::to_string(seed), "resident", number);
    const int skill = skillOf(rules->ranks, number, context.options.residents);
    const auto isReached = [&](const Rankconfig& rank) { return rank.cup <= skill; };
    const int rank = static_cast<int>(std::ranges::count_if(rules->ranks, isReached));
    const fight::BotPlayer bot = fight::botPlayer(*rules, rank, static_cast<uint64_t>(dice.roll(INT32_MAX)), skill);

    const std::string id = freeId(context, dice);
    Player& player = context.book<Player>(id);
    player.id = id;
    player.head = bot.head;
    player.headFrame = bot.headFrame;
    player.cup = skill;
    player.level = bot.fighter.level;
    player.rank = player.rankMax = rank;
    player.seenAt = context.seconds();
    player.nickName = takeName(context, id, seed, number);
    context.lists.set("cups", id, skill);
    context.lists.set(residents, id, skill);

    std::vector<OneItem>& items = context.book<ItemBook>(id).items;
    items = {{bot.head, 1}, {bot.headFrame, 1}};
    std::vector<int>& team = context.book<HeroBook>(id).team;
    team.clear();
    for (const OneHero& hero : bot.fighter.heroes) {
        team.push_back(hero.heroId);
        items.push_back({hero.heroId, 0, hero.level});
    }
    context.book<ResidentBook>(id) = {skill, context.seconds() / hour - 1};
    context.schedule("resident", context.seconds(), id);
}

// A few at a time, while people play already.
static void fillTown(Context& context) {
    constexpr int together = 5;
    TownBook& town = context.book<TownBook>("town");
    if (town.residents == 0) town.seed = static_cast<int>(context.world.chance() >> 1);
    for (int i = 0; i < together && town.residents < context.options.residents; ++i)
        moveIn(context, town.seed, town.residents++);
    if (town.residents < context.options.residents)
        context.schedule("fill town", context.seconds());
    else
        AtTownFull::run(context);
}
static const Job<&fillTown> filling{"fill town"};

static void foundTown(Context& context) {
    if (context.options.residents > 0) context.schedule("fill town", context.seconds());
}
static const AtStart founding{&foundTown};

// ---- Living

static void changeCups(Context& context, Player& resident, int by) {
    context.change(resident, Amount::Cup, std::max(by, -resident.cup));
    context.lists.set(residents, resident.id, resident.cup);
}

// He plays about four times a day. The farther he is from what he is worth, the surer he comes back.
static int cupsAfter(Context& context, Player& player, int skill, int cups, int hourOfLife) {
    fight::Dice dice = residentDice(player.id, "fights", hourOfLife);
    if (dice.roll(6) != 0) return cups;
    const int fights = 1 + dice.roll(4), reach = std::clamp(skill, 100, 400);
    for (int i = 0; i < fights; ++i) {
        const int chance = std::clamp(50 + 100 * (skill - cups) / reach, 5, 95);
        const bool wins = dice.roll(100) < chance;
        cups = std::max(
            cups + (wins ? context.tables.parameter(residentsWin) : -context.tables.parameter(residentsLoss)), 0);
    }
    // He is there until the last of them is over.
    constexpr int minutesEach = 5;
    player.seenAt = std::max(player.seenAt, hourOfLife * hour + context.seconds() % hour + fights * minutesEach * 60);
    return cups;
}

static void live(Context& context, const std::string& id) {
    constexpr int longest = 24;
    Player* player = context.find(id);
    if (!player) return;
    ResidentBook& book = context.book<ResidentBook>(id);
    const int now = context.seconds() / hour;
    const int hours = std::clamp(now - std::exchange(book.lastHour, now), 0, longest);
    context.schedule("resident", (now + 1) * hour + residentDice(id, "time", 0).roll(hour), id);
    int cups = player->cup;
    for (int each = now - hours + 1; each <= now; ++each) cups = cupsAfter(context, *player, book.skill, cups, each);
    changeCups(context, *player, cups - player->cup);
    AsResidentsLive::run(context, *player, hours);
}
static const Job<&live> lives{"resident"};

// A fight against a person counts for both.
static void countFight(Context& context, const FightEnd& end) {
    constexpr int lowest = -5, highest = 12, forADefeat = 3;  // so he wins about three of four
    const FightOutcome& fight = end.fight;
    if (fight.type != EMatchType::Fight || fight.result.friendFight) return;
    int& form = context.book<RivalsBook>(end.player.id).form;
    form = std::clamp(form + (fight.result.isWin ? 1 : -forADefeat), lowest, highest);
    if (!isResident(fight.rival.userId)) return;
    if (Player* resident = context.find(fight.rival.userId))
        changeCups(context, *resident, cupsFor(context, *resident, !fight.result.isWin, -fight.cupsAhead));
}
static const AtFightEnd counting{&countFight};

// ---- Being found

static std::vector<std::string> idsOf(const std::vector<Listed>& list) {
    std::vector<std::string> ids;
    for (const Listed& one : list) ids.push_back(one.id);
    return ids;
}

std::vector<std::string> residentsNear(Context& context, int cups, int most) {
    return idsOf(context.lists.near(residents, cups, most));
}

std::string anyResident(Context& context, fight::Dice& dice) {
    const int count = context.lists.count(residents);
    return count == 0 ? "" : context.lists.best(residents, 1, dice.roll(count)).at(0).id;
}

// Gifts lift a newcomer's heroes sooner than wins lift his cups. So his rivals are ahead of him, more so while he wins
// and less after a defeat. Their strength never follows his heroes: whoever lets them rise wins more.
static int cupsOfRivals(Context& context, const Player& player) {
    constexpr int firstFairRank = 8, cupsForForm = 50, atMostBeyond = 150;
    const int fairFrom = context.tables.number("rank_mobile", firstFairRank, "cup");
    if (player.cup >= fairFrom) return player.cup;
    const int ahead = std::min(player.cup * 2, (fairFrom - player.cup) / 3);
    const int form = std::min(context.readBook<RivalsBook>(player.id).form * cupsForForm, player.cup);
    return std::clamp(player.cup + ahead + form, 0, fairFrom + atMostBeyond);
}

std::string residentToFight(Context& context, const Player& player) {
    constexpr int near = 16;
    constexpr size_t remembered = 8;
    const int cups = cupsOfRivals(context, player);
    // Beyond the best of them he needs somebody stronger.
    const int farthest = 100 + cups / 10;
    std::vector<std::string>& met = context.book<RivalsBook>(player.id).residents;
    std::vector<std::string> rivals;
    for (const Listed& one : context.lists.near(residents, cups, near))
        if (std::abs(one.value - cups) <= farthest && std::ranges::count(met, one.id) == 0 && !isBusy(context, one.id))
            rivals.push_back(one.id);
    if (rivals.empty()) return "";
    const std::string rival = rivals[context.world.chance() % rivals.size()];
    met.push_back(rival);
    if (met.size() > remembered) met.erase(met.begin());
    return rival;
}

}  // namespace server
