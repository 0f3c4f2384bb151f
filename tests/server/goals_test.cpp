// Tasks, achievements, challenges and hero trials count what their texts say, and nothing else.
//
// The table `deeds` lists what players do, with all progress that each deed makes. To test a new kind of goal, add a
// row with a deed that reaches it. If older deeds reach it, too, the test names them: add the sentence to their rows.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <map>
#include <regex>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "common/messages/activities.h"
#include "common/messages/challenges.h"
#include "common/messages/expedition.h"
#include "common/messages/fight.h"
#include "common/messages/guild.h"
#include "common/messages/heroes.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/rewards.h"
#include "common/messages/shop.h"
#include "common/messages/tasks.h"
#include "engine/base/csv.h"
#include "engine/files/files.h"
#include "server/handlers/orders.h"
#include "server/handlers/rewards.h"
#include "server/tables.h"
#include "tests/numbers_in.h"
#include "tests/server/fight/random_line.h"
#include "tests/server/goal_player.h"
#include "tests/server/owned_items.h"
#include "tools/source_dir.h"

namespace {

// Numbers by sentence or by kind of goal, such as "task_mobile 4".
using GoalCounts = std::map<std::string, int>;

// Adds up the counts of a goal that occurs in several parts. A count of 0 stays in the result, as
// "Win # fights" does for fights(0, 1); changesBetween() removes such entries before anything is
// compared.
GoalCounts together(const std::vector<GoalCounts>& parts) {
    GoalCounts all;
    for (const GoalCounts& part : parts)
        for (const auto& [goal, count] : part) all[goal] += count;
    return all;
}

// Returns the counts that differ, and by how much.
GoalCounts changesBetween(const GoalCounts& before, const GoalCounts& after) {
    // Starts from `after`, so a goal that is missing in `before` keeps its full count, and one
    // that is missing in `after` turns negative. For example, {a: 2} and {a: 3, b: 1} give {a: 1,
    // b: 1}, while {a: 2} and {} give {a: -2}.
    GoalCounts changes = after;
    for (const auto& [goal, count] : before) changes[goal] -= count;
    // Without the zeros, an empty result means that both maps agree, even if one of them lists
    // goals that the other omits.
    std::erase_if(changes, [](const auto& one) { return one.second == 0; });
    return changes;
}

// The tables count the timed modes from 1, and EMatchType counts them from 3.
constexpr int typesBeforeTimedModes = 2;
// A key for Tables::parameter(), not the number itself. The test of the prizes compares the value
// with the number of prize rows of each timed mode.
constexpr Parameter winsInTimedModes{50336};

// ---- What players do

struct Deed {
    // The test also uses the name as the player's login, so give each row a name of its own.
    std::string name;  // continues "a player..."
    std::function<void(GoalPlayer&)> act;
    // By sentence. "#" stands for the number that the player needs. The sentences of readRecords() are added.
    GoalCounts progress;
    // Set by a debug command before the first readings, so the cups themselves don't show up as
    // progress of the deed.
    int cups = 1200;  // at the beginning; the default unlocks everything
};
// Green is also the default colour of a FightPlan, which is why greenLines() describes plans that
// name no colour.
constexpr int greenColour = 1, redColour = 2, blueColour = 3, yellowColour = 4;
// The last constant is a task index with which one request claims the rewards of all expeditions.
constexpr int greenHero = 20002, callsAHelper = 30002, sevenLevels = 30006, allExpeditions = -1;

// Returns the progress that these fights make if wins and losses alternate.
GoalCounts fights(int wins, int losses) {
    // The last entry is the streak after the last fight. With alternating results it is 1 if that
    // fight was won, which means more wins than losses: win, loss, win gives 1, but loss, win,
    // loss gives 0.
    return {{"Play # fights", wins + losses},
            {"Win # fights", wins},
            {"Win your first fight", wins},
            {"Win # fights in a row", wins > losses}};
}
// Returns the progress that the default lines of a FightPlan make.
GoalCounts greenLines(int count) {
    // The summoned heroes add up, but the length of a line is a record. Three default lines
    // therefore still give 3, not 9.
    return {{"Summon # green heroes in fights", count}, {"Draw a line of # pieces", 3}};
}
// A free basket counts as a chest, too, so taking one makes progress in two goals.
const GoalCounts openedChest = {{"Open # chests", 1}},
                 openedFreeBasket = {{"Open # chests", 1}, {"Collect # free baskets", 1}};

// The player wins one of three fights in a challenge. `run`: see GoalPlayer::startRun().
Deed challengeDeed(const std::string& challenge, EMatchType type, int run) {
    // These fights also count for the ordinary goals, so the row expects the progress of fights
    // and lines beside the two numbers of the challenge itself.
    return {"fights in this challenge: " + challenge,
            [=](GoalPlayer& one) {
                // Starts the run inside the deed, after the first readings. The test compares wins
                // and losses from before this start with those after the fights.
                one.startRun(run);
                // One win and two losses differ in number, so a mix-up of the two counters would
                // show. The loss at the end also leaves no winning streak.
                for (const bool wins : {false, true, false}) one.fight({.wins = wins, .type = type});
            },
            together({fights(1, 2), greenLines(3), {{challenge + ": # wins", 1}, {challenge + ": # losses", 2}}})};
}

// Every row runs with a new player on a shared server. Its counts must be complete: progress that
// the row doesn't list fails the test just as missing progress does.
const Deed deeds[] = {
    {"wins with a line of six", [](GoalPlayer& one) { one.fight({.wins = true, .length = 6}); },
     together({fights(1, 0),
               {{"Summon # green heroes in fights", 1},
                {"Draw # lines of 6 pieces or more", 1},
                {"Draw a line of # pieces", 6}}})},
    {"loses with a line of five", [](GoalPlayer& one) { one.fight({.colour = redColour, .length = 5}); },
     together({fights(0, 1), {{"Summon # red heroes in fights", 1}, {"Draw a line of # pieces", 5}}})},
    {"casts one of two skills, which brings a second hero",
     [](GoalPlayer& one) { one.fight({.colour = blueColour, .skill = callsAHelper}); },
     together({fights(0, 1),
               {{"Summon # blue heroes in fights", 1}, {"Draw a line of # pieces", 3}, {"Cast # skills", 1}}})},
    {"defeats a hero", [](GoalPlayer& one) { one.fight({.colour = yellowColour, .rivalHeroes = {1}}); },
     together(
         {fights(0, 1),
          {{"Summon # yellow heroes in fights", 1}, {"Draw a line of # pieces", 3}, {"Defeat # rival heroes", 1}}})},
    {"hurts a hero, who protects the base",
     [](GoalPlayer& one) {
         // The rival hero has too many hit points for a line of three to defeat, so neither a
         // defeated hero nor damage to the base may count. With 1 hit point, as in the row above,
         // the hero falls.
         one.fight({.rivalHeroes = {1000}});
         EXPECT_EQ(one.baseDamage, 0);
     },
     together({fights(0, 1), greenLines(1)})},
    {"loses a hero and the base to a rival", [](GoalPlayer& one) { one.fight({.rivalReplies = true}); },
     together({fights(0, 1), greenLines(1)})},
    {"loses between two wins",
     [](GoalPlayer& one) {
         // Two wins with a loss between them leave a streak of 1, not 2, because the loss starts
         // the count again.
         for (const bool wins : {true, false, true}) one.fight({.wins = wins, .type = EMatchType::FreeBattle});
     },
     together({fights(2, 1), greenLines(3)})},
    {"wins in practice",
     [](GoalPlayer& one) {
         // The same win with a line of six makes progress with seven sentences in the first row of
         // the table. Here the expected progress is empty, so any of them would fail the test.
         one.fight({.wins = true, .type = EMatchType::Training, .length = 6});
         // readRecords() takes the expected damage from this field. If it kept the damage of this
         // fight, the test would demand progress that practice doesn't make.
         one.baseDamage = 0;  // doesn't count
     },
     {}},
    {"wins against a friend",
     [](GoalPlayer& one) {
         // Of all that a win with a line of six brings elsewhere, nothing but the goal for
         // friendly fights may move.
         one.fightFriend({.wins = true, .length = 6});
         one.baseDamage = 0;  // doesn't count
     },
     {{"Play a friendly fight", 1}}},
    {"reaches a rank", [](GoalPlayer& one) { one.fight({.wins = true}); },
     together({fights(1, 0), greenLines(1), openedChest}), 0},

    challengeDeed("Challenge", EMatchType::Challenge, 1),
    challengeDeed("Final Challenge", EMatchType::Challenge, 2),
    challengeDeed("Mirror Match", EMatchType::Mirror, 3),
    challengeDeed("Mystery Guests", EMatchType::MysteryHero, 4),
    challengeDeed("Pick and Choose", EMatchType::ChooseHero, 5),
    {"passes a trial",
     [](GoalPlayer& one) {
         one.raiseHero(greenHero, 2);  // the level for the first trial
         one.fight({.wins = true, .type = EMatchType::HeroTrial, .testedHero = greenHero});
     },
     together({fights(1, 0), greenLines(1), {{"Pass # trials", 1}}})},
    {"fails a trial",
     [](GoalPlayer& one) {
         one.raiseHero(greenHero, 2);  // the level for the first trial
         // The plan loses by default. The fight still counts as a fight, but "Pass # trials" must
         // stay as it was.
         one.fight({.type = EMatchType::HeroTrial, .testedHero = greenHero});
     },
     together({fights(0, 1), greenLines(1)})},

    {"levels up a hero",
     [](GoalPlayer& one) { one.levelUp(greenHero); },
     {{"Level up a hero", 1}, {"Level up heroes # times", 1}}},
    {"buys seven levels for a hero",
     [](GoalPlayer& one) {
         // Delivers the product directly on the server, without a payment. The seven levels count
         // one by one in both sentences, and the hero's new level enters the expectation through
         // readRecords().
         one.runOnServer([](server::Context& context) {
             server::ProductEntry::find(E_ShopType::HERO_FLASH_UPGRAD)->deliver(context, *context.player, sevenLevels);
         });
     },
     {{"Level up a hero", 7}, {"Level up heroes # times", 7}}},

    {"unlocks a chest", [](GoalPlayer& one) { one.act<GC_Chest_Unlock_Rspd>(CG_Chest_Unlock_Rqst()); }, {}},
    {"opens a chest", [](GoalPlayer& one) { one.act<GC_Chest_Open_Rspd>(CG_Chest_Open_Rqst{.useGem = 1}); },
     openedChest},
    {"gets three chests at once",
     [](GoalPlayer& one) {
         one.runOnServer([](server::Context& context) {
             // Two chests of one kind and one of another in a single reward must count as three,
             // not as one gift or two kinds.
             server::giveReward(context, *context.player, {{10105, 2}, {10106, 1}});
         });
     },
     {{"Open # chests", 3}}},
    {"buys a chest",
     [](GoalPlayer& one) {
         const CG_Shop_Buy_Rqst request{.shopType = E_ShopBuyType::BOX, .shopId = 10101, .itemId = 10105};
         one.act<GC_Shop_Buy_Rspd>(request);
     },
     openedChest},
    {"takes a free basket",
     [](GoalPlayer& one) { one.actOnce<GC_Shop_FreeChest_Rspd>(CG_Shop_FreeChest_Rqst{.chestId = 1}); },
     openedFreeBasket},
    {"takes a subscriber's free basket",
     [](GoalPlayer& one) {
         one.runDebugCommand("favours 30010");
         one.act<GC_Activity_FreeChest_Rspd>(CG_Activity_FreeChest_Rqst());
     },
     openedFreeBasket},
    {"gets a basket for cups",
     [](GoalPlayer& one) { one.act<GC_Activity_GloryRoadReward_Rspd>(CG_Activity_GloryRoadReward_Rqst{.id = 2}); },
     openedChest},
    {"opens the rune box",
     [](GoalPlayer& one) {
         // The order matters: the box gets its runes, is activated, then levelled up, and can be
         // opened at the end. act() fails the test if the server refuses any of these requests.
         one.runDebugCommand("runes 50");
         one.act<GC_RuneBox_Active_Rspd>(CG_RuneBox_Active_Rqst());
         one.act<GC_RuneBox_LevelUp_Rspd>(CG_RuneBox_LevelUp_Rqst());
         one.act<GC_RuneBox_Open_Rspd>(CG_RuneBox_Open_Rqst());
     },
     together({openedChest, {{"Open the rune box", 1}}})},
    {"spins the copper wheel",
     [](GoalPlayer& one) { one.spin(ELotteryType::CommonLevel, 1); },
     {{"Spin the copper wheel", 1}}},
    {"spins the golden wheel ten times at once",
     [](GoalPlayer& one) { one.spin(ELotteryType::HighLevel, 10); },
     {{"Spin the golden wheel", 10}}},

    {"sends out two expeditions, which aren't back yet",
     [](GoalPlayer& one) {
         one.sendTwoExpeditions();
         // The claim comes right after the departure and must be refused. So sending counts, but
         // finishing doesn't.
         EXPECT_NE(one.ask<GC_Expedition_Reward_Rspd>(CG_Expedition_Reward_Rqst{.taskIndex = allExpeditions}).errorCode,
                   0);
     },
     {{"Send out # expeditions", 2}}},
    {"finishes two expeditions",
     [](GoalPlayer& one) {
         one.sendTwoExpeditions();
         // Without this command the claim below would be refused, as the row above shows. With it,
         // a single claim finishes both expeditions and counts as 2.
         one.runDebugCommand("home 1");
         one.act<GC_Expedition_Reward_Rspd>(CG_Expedition_Reward_Rqst{.taskIndex = allExpeditions});
     },
     {{"Send out # expeditions", 2}, {"Finish an expedition", 2}, {"Finish # expeditions", 2}}},

    {"asks for cards, and gets one",
     [](GoalPlayer& one) {
         // The helper is a second player on the same server. The progress of `one` alone is
         // measured, so what the helper earns by giving a card doesn't matter here.
         GoalPlayer other(one.server, "member");
         // Both must be in the guild before the request, since the helper finds it in the guild's
         // list.
         for (GoalPlayer* member : {&one, &other}) member->joinGuild();
         one.requestCards(greenHero);
         other.donateCard();
     },
     {{"Ask your guild for cards", 1}}},
    {"gives a card",
     [](GoalPlayer& one) {
         GoalPlayer other(one.server, "needy member");
         // The roles are swapped compared with the row above: now the helper asks and the measured
         // player gives.
         for (GoalPlayer* member : {&other, &one}) member->joinGuild();
         other.requestCards(greenHero);
         one.donateCard();
     },
     {{"Give # cards to your guild", 1}}},
    {"empties the mine, and finds it empty",
     [](GoalPlayer& one) {
         one.joinGuild();
         one.runDebugCommand("mine 9");
         // actOnce() repeats the request under a new number and expects a refusal. The count of 1
         // then shows that the vain attempt isn't counted.
         one.actOnce<GC_Base_GoldReward_Rspd>(CG_Base_GoldReward_Rqst());
     },
     {{"Empty the gold mine", 1}}},
};

// ---- The sentences

// Returns the numbers in a text. "{0}" stands for `sum`, the number that the player needs.
std::multiset<int> numbersWithSum(std::string text, int sum) {
    // For example, "Draw {0} lines of 6 pieces" with a sum of 5 gives {5, 6}. As a multiset it
    // ignores the order, which may change in a translation, but not how often a number occurs.
    const std::string placeholder = "{0}";
    if (const size_t at = text.find(placeholder); at != std::string::npos)
        text.replace(at, placeholder.size(), std::to_string(sum));
    const std::vector<int> all = numbersIn(text);
    return {all.begin(), all.end()};
}

// Replaces the number that the player needs by "#": "Win # fights". Sentences such as "Level up a hero" have none.
std::string withoutSum(const std::string& text, int sum) {
    std::string digits = std::to_string(sum);
    // Texts write 1500 as "1,500". One comma is put in, which suits sums from 1,000 to 999,999.
    if (sum >= 1000) digits.insert(digits.size() - 3, ",");
    std::smatch found;
    // The word boundaries keep a sum of 6 from matching inside "16". The first match alone is
    // replaced, so "Draw 5 lines of 6 pieces" with a sum of 5 becomes "Draw # lines of 6 pieces".
    if (std::regex_search(text, found, std::regex("\\{0\\}|\\b" + digits + "\\b")))
        return found.prefix().str() + "#" + found.suffix().str();
    // A sentence may leave out its number if that is 1, as "Level up a hero" does. With any other
    // sum, the player wouldn't learn how much is needed.
    EXPECT_TRUE(sum == 1) << '"' << text << "\" doesn't name the number that the player needs, which is " << sum;
    return text;
}

std::map<std::string, std::string> readTranslations(const std::string& language) {
    // A file that can't be read counts as empty text, so its sentences are later reported as
    // untranslated.
    const std::string text =
        engine::Files::read(sourceDir() + "/content/texts/" + language + "_str_mobile.csv").value_or("");
    std::map<std::string, std::string> all;
    // The first cell is the text as the tables have it, and serves as the key; the second is its
    // translation. If a text occurs twice, the first row wins.
    for (engine::CsvReader reader(text); reader.next();) all.emplace(reader.cells()[0], reader.cells()[1]);
    return all;
}

// Works with two sets of tables. The server runs on a changed copy in which goals can't be
// finished, while `tables` reads the original content, from which the sentences and their numbers
// come.
class GoalSentences : public testing::Test {
  protected:
    GoalSentences() {
        // The copy takes the files directly in the two folders, and fails if one is already there.
        // That is why the folder has a name of its own and is removed at the end.
        std::filesystem::create_directories(m_content);
        for (const char* part : {"/tables", "/texts"})
            std::filesystem::copy(sourceDir() + "/content" + part, m_content + part);
        // Each player has tasks of all kinds at the same time, and can't finish them. So all progress shows.
        constexpr const char *unreachable = ",1000000$1", *beforeTwoCells = ",\\d+(,\\d+,\\d+)(?=\n)";
        // Changes the last cell of each row; the empty group lets this pattern share the
        // replacement with the next two. Those change the third cell from the end: "7,20,3,5"
        // becomes "7,1000000,3,5". Header lines end in no number and stay as they are.
        replace("task", ",\\d+()(?=\n)", unreachable);
        replace("activitytask", beforeTwoCells, unreachable);
        replace("achievement", beforeTwoCells, unreachable);
        // The line break at the front ties the pattern to the beginning of a row, so the same
        // digits elsewhere in the table don't match.
        replace("worldpar", "\n50301,\\d+", "\n50301,99");  // tasks at a time
        replace("worldpar", "\n90,\\d+", "\n90,1");         // the rank that opens expeditions
    }
    ~GoalSentences() override { std::filesystem::remove_all(m_content); }

    server::Options options() const {
        server::Options all = TestServer::options();
        all.content = m_content;
        return all;
    }

    // Adds the sentences of a table. Rows with the same number in the column `kind` count the same.
    void addSentences(const std::string& table, const std::string& kind) {
        for (const auto& [id, cells] : tables.find(table)->rows) {
            SCOPED_TRACE(table + ", row " + std::to_string(id));
            // The text and the sum belong together: the sum is the number that withoutSum() looks
            // for in the text.
            const std::string text = tables.text(table, id, "describe");
            const int sum = tables.number(table, id, "sum");
            // A row with the text "Win 20 fights" and target 4 gives the pair "Win # fights" and
            // "task_mobile 4". A later stage with 50 fights gives the same pair, which the set
            // keeps once. The second part must be spelled exactly as in readProgress(), or the
            // sentence would seem to make no progress.
            sentences.emplace(withoutSum(text, sum),
                              table + " " + std::to_string(kind == "id" ? id : tables.number(table, id, kind)));
            for (const auto& [language, texts] : translations) {
                const auto translation = texts.find(text);
                if (translation == texts.end()) {
                    ADD_FAILURE() << language << "_str_mobile.csv has no translation of: " << text;
                    continue;
                }
                // Both texts are filled with the same sum, so a translation may use the
                // placeholder where the original writes the number, or the reverse.
                const std::multiset<int> numbers = numbersWithSum(text, sum),
                                         translated = numbersWithSum(translation->second, sum);
                // "Level up a hero" may become "Level up 1 hero".
                const bool isOneAdded = sum == 1 && numbers.empty() && translated == std::multiset{1};
                EXPECT_TRUE(translated == numbers || isOneAdded)
                    << '"' << text << "\" has other numbers than \"" << translation->second << '"';
            }
        }
    }

    // Returns the progress by kind of goal, as the client gets it.
    GoalCounts readProgress(GoalPlayer& player) {
        GoalCounts all;
        // The reply names a task by its row, so the kind comes from the table. Tasks of the same
        // kind share an entry, as they count the same.
        for (const Task& task : player.ask<GC_Task_Data_Rspd>(CG_Task_Data_Rqst()).taskList)
            all["task_mobile " + std::to_string(tables.number("task_mobile", task.taskId, "target"))] = task.taskSum;
        for (const DailyTask& task : player.ask<GC_DailyTask_Data_Rspd>(CG_DailyTask_Data_Rqst()).taskList)
            all["activitytask_mobile " + std::to_string(task.taskId)] = task.taskSum;
        for (const AchievementItem& item :
             player.ask<GC_Achievement_Data_Rspd>(CG_Achievement_Data_Rqst()).achievementList)
            all["achievement_mobile " + std::to_string(item.target)] = item.currentCount;
        return all;
    }

    // Returns the numbers that the windows of challenges and trials show.
    GoalCounts readChallenges(GoalPlayer& player) {
        GoalCounts all;
        // Generic because ordinary challenges and timed modes are different types, which both have
        // these two counters.
        const auto add = [&](const std::string& name, const auto& run) {
            all[name + ": # wins"] = run.winCount;
            all[name + ": # losses"] = run.loseCount;
        };
        const GC_Activity_Data_Rspd activities = player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst());
        add("Challenge", activities.challengeList.commonChallenge);
        add("Final Challenge", activities.challengeList.finalChallenge);
        // The mode's title comes from the table of banners, whose rows begin at 1. Mirror, which
        // is 3 in EMatchType, is found in row 1.
        for (const GlobalChallengeActivity& mode : activities.globalChallengeActivityList)
            add(tables.text("eventsbanner_mobile", static_cast<int>(mode.matchType) - typesBeforeTimedModes, "name"),
                mode);
        // Creates the entry even if the player has no trials, so the sentence is known to the
        // final check. The reference stays valid, as a map doesn't move its elements.
        int& passed = all["Pass # trials"];
        for (const HeroTrial& trial : player.ask<GC_Hero_Data_Rspd>(CG_Hero_Data_Rqst()).trialList)
            passed += trial.trialLevel;
        return all;
    }

    // Returns what the player has reached, such as a rank. The sentences about it have the same number.
    static GoalCounts readRecords(GoalPlayer& player) {
        const GC_User_Data_Rspd user = player.data();
        int heroes = 0, highest = 0;
        for (const OneItem& item : player.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList) {
            // Adds 1 for an item with a level. Items of level 0 don't count as heroes.
            heroes += item.level > 0;
            highest = std::max(highest, item.level);
        }
        // Gold that was spent still counts as collected. If a hero's level costs 200 of 1000 gold,
        // 800 + 200 leaves the record unchanged.
        return {{"Collect # gold", user.coin + player.spentGold},
                {"Do # damage to rival bases", player.baseDamage},
                {"Reach rank #", user.rankMax},
                {"Reach player level #", user.level},
                {"Own # heroes", heroes},
                {"Raise a hero to level #", highest}};
    }

    server::Tables tables{{sourceDir() + "/content/tables"}};
    const std::map<std::string, std::map<std::string, std::string>> translations{{"CN", readTranslations("CN")},
                                                                                 {"TW", readTranslations("TW")}};
    std::set<std::pair<std::string, std::string>> sentences;  // each with a kind of goal that it describes

  private:
    void replace(const std::string& table, const std::string& pattern, const std::string& by) {
        const std::string file = m_content + "/tables/" + table + "_mobile.csv";
        const std::string text = engine::Files::read(file).value_or(""),
                          changed = std::regex_replace(text, std::regex(pattern), by);
        // A pattern that no longer fits the table would leave goals within reach and distort the
        // counts. This fatal failure in the constructor keeps gtest from running the test itself.
        ASSERT_NE(changed, text) << table;
        ASSERT_TRUE(engine::Files::write(file, changed));
    }
    // The process number keeps test processes that run at the same time out of each other's
    // folder.
    const std::string m_content = testing::TempDir() + "/goals_" + std::to_string(getpid());
};

// Collects the sentences first. Then, for each deed, it reads all numbers, lets the player act,
// reads them again and compares the differences with the table. At the end, each sentence must
// have been reached by some deed.
TEST_F(GoalSentences, CountWhatTheySayAndNothingElse) {
    addSentences("task_mobile", "target");
    addSentences("activitytask_mobile", "id");
    addSentences("achievement_mobile", "target");
    if (HasFailure()) return;  // the deeds would only repeat these faults

    TestServer server(options());
    std::set<std::string> reached;
    for (const Deed& deed : deeds) {
        SCOPED_TRACE("when a player " + deed.name);
        GoalPlayer player(server, deed.name);
        // The cups and gems come before the first readings, so they belong to the starting point
        // and not to the deed.
        player.runDebugCommand("cup " + std::to_string(deed.cups));
        player.runDebugCommand("gem 1000");
        for (const int run : {1, 3}) player.startRun(run);  // other fights must not count for these challenges
        // These readings must stay between the preparations and the deed, because everything that
        // changes after them is credited to the deed.
        const GoalCounts progress = readProgress(player), challenges = readChallenges(player),
                         records = readRecords(player);
        deed.act(player);

        const GoalCounts progressByKind = changesBetween(progress, readProgress(player));
        // Begins with the changes of challenges and trials, which have no row in the tables of
        // goals; the loop adds the sentences from those tables.
        GoalCounts counted = changesBetween(challenges, readChallenges(player));
        for (const auto& [sentence, kind] : sentences) {
            const int count = progressByKind.contains(kind) ? progressByKind.at(kind) : 0;
            // emplace() keeps an entry that exists and returns it. So if two tables have the same
            // sentence, the count of the second is compared with that of the first: 1 in the tasks
            // and 0 in the achievements would fail.
            EXPECT_EQ(counted.emplace(sentence, count).first->second, count)
                << '"' << sentence << "\" counts differently in " << kind << " than in another table";
        }
        // Records such as gold or player level depend on the course of the deed, so their changes
        // are measured rather than written in the table.
        const GoalCounts expected = together({deed.progress, changesBetween(records, readRecords(player))});
        // Subtracts the expected counts from the real ones. `counted` also holds zeros for
        // sentences without progress, so comparing the maps directly would fail. A misspelled
        // sentence in `deeds` shows up here as a negative number.
        EXPECT_EQ(changesBetween(expected, counted), GoalCounts())
            << "the game counts this more often than `deeds` says; if the number is negative, less often";
        for (const auto& [sentence, count] : counted)
            if (count != 0) reached.insert(sentence);
    }
    GoalPlayer player(server, "somebody");
    // A new player has done nothing, but the names of the entries suffice to demand a deed for
    // each challenge and for the trials. They have no kind of goal, hence the empty string.
    for (const auto& [challenge, count] : readChallenges(player)) sentences.emplace(challenge, "");
    for (const auto& [sentence, kind] : sentences)
        EXPECT_TRUE(reached.contains(sentence)) << "no row of `deeds` does this: " << sentence;
}

// ---- Challenges and trials

// Their windows say: "Everybody has power 10, level 10 and 340 hit points. Talents don't count."
TEST(ChallengeRules, EverybodyIsAsStrongAsTheWindowSays) {
    // The last two columns are keys of parameters, whose values the test looks up, so a change of
    // the balance in the tables needs no change here.
    constexpr struct {
        int run;
        EMatchType type;
        Parameter power, baseHp;
    } challenges[] = {{1, EMatchType::Challenge, Parameter{66}, Parameter{62}},
                      {2, EMatchType::Challenge, Parameter{78}, Parameter{74}},
                      {3, EMatchType::Mirror, Parameter{131}, Parameter{127}},
                      {4, EMatchType::MysteryHero, Parameter{131}, Parameter{127}},
                      {5, EMatchType::ChooseHero, Parameter{131}, Parameter{127}}};
    const fight::Rulebook rules = readRules();
    server::Tables tables({sourceDir() + "/content/tables"});
    TestServer server;
    for (const auto& [run, type, power, baseHp] : challenges) {
        SCOPED_TRACE(run);
        GoalPlayer player(server, "in challenge " + std::to_string(run));
        player.runDebugCommand("cup 1200");
        constexpr int moreBaseHp = 61031;
        // The talent would give this player a stronger base. The comparison of maxHp below
        // therefore also shows that talents don't count in a challenge.
        player.act<GC_Talent_LevelUp_Rspd>(CG_Talent_LevelUp_Rqst{.talentId = moreBaseHp});
        player.startRun(run);
        ASSERT_TRUE(player.findRival(type));
        player.loadBoard();
        player.pollEvents();
        server.advanceTime(45);  // until the players have chosen their heroes
        // Loads the board again, since the heroes may have been chosen after the first time. Both
        // fighters are checked, the rival as well as the player.
        const std::vector<FightUser> fighters = player.loadBoard().userList;
        EXPECT_EQ(fighters.size(), 2u);
        for (const FightUser& fighter : fighters) {
            EXPECT_EQ(fighter.maxHp, tables.parameter(baseHp));
            EXPECT_EQ(fighter.heroList.size(), 4u);
            for (const OneHero& hero : fighter.heroList)
                EXPECT_EQ(rules.power(hero.heroId, hero.level), tables.parameter(power)) << hero.heroId;
        }
    }
}

// The window of a timed mode names the number of wins for each prize.
TEST(ChallengeRules, PrizesOfTimedModesNeedTheirNumberOfWins) {
    server::Tables tables({sourceDir() + "/content/tables"});
    TestServer server;
    GoalPlayer player(server, "one");
    player.runDebugCommand("cup 1200");
    std::map<int, int> prizes;  // by mode
    for (const auto& [row, cells] : tables.find("events_mobile")->rows) {
        // Copies the row number into a plain variable, as not all compilers let a lambda capture a
        // structured binding.
        const auto number = [&, id = row](const char* column) { return tables.number("events_mobile", id, column); };
        SCOPED_TRACE(row);
        const int run = number("type") + typesBeforeTimedModes, wins = number("victory"), item = number("item_id");
        // Counts the rows of each mode, which must ask for 1, 2, 3 wins and so on, without gaps or
        // repeats.
        EXPECT_EQ(wins, ++prizes[run]) << "the client shows the prizes of a mode in this order";
        if (wins == 1) player.startRun(run);

        const auto claimPrize = [&] {
            return player.ask<GC_Activity_GlobalChallengeReward_Rspd>(
                CG_Activity_GlobalChallengeReward_Rqst{.matchType = static_cast<EMatchType>(run), .rewardId = wins});
        };
        // The player is still one win short of this prize, so the server must refuse it. The same
        // claim has to succeed after the next command.
        EXPECT_NE(claimPrize().errorCode, 0);
        // Sets the number of wins rather than adding to it, as the check of winCount below shows:
        // after "wins 1" and "wins 2" the run has 2 wins, not 3.
        player.runDebugCommand("wins " + std::to_string(wins));
        const GC_Activity_GlobalChallengeReward_Rspd prize = claimPrize();
        EXPECT_EQ(prize.errorCode, 0);
        constexpr int isChest = 2, anyRune = 16;
        if (number("reward_type") == isChest) {
            // A chest is given by its short number: item 5 stands for chest 10105. Its contents
            // aren't checked.
            EXPECT_EQ(prize.chestId, 10100 + item);
            continue;
        }
        int count = 0;
        for (const OneItem& one : prize.itemList) {
            // With anyRune the table leaves the item open, so just the total count below is fixed.
            // It may be spread over several entries of the list.
            EXPECT_TRUE(one.itemId == item || item == anyRune) << one.itemId;
            count += one.count;
        }
        EXPECT_EQ(count, number("number"));
        EXPECT_EQ(prize.globalChallengeActivity.winCount, wins);
    }
    for (const auto& [run, count] : prizes) EXPECT_EQ(count, tables.parameter(winsInTimedModes)) << run;
}

// The window shows how many levels the hero still needs for the next trial.
TEST(TrialRules, TrialsNeedTheLevelThatTheWindowShows) {
    const fight::Rulebook rules = readRules();
    server::Tables tables({sourceDir() + "/content/tables"});
    TestServer server;
    GoalPlayer player(server, "one");
    // Follows the real level of greenHero through all rows, because the same player goes from one
    // trial to the next.
    int ownLevel = 1;
    for (const auto& [row, cells] : tables.find("trial_mobile")->rows) {
        const auto number = [&, id = row](const std::string& column) {
            return tables.number("trial_mobile", id, column);
        };
        SCOPED_TRACE(row);
        const int hero = number("hero"), power = number("power_demand");
        // The needed level depends on the hero's quality: for quality 2 it is in the column
        // "card2_lv".
        const int level = number("card" + std::to_string(rules.heroes.at(hero).quality) + "_lv");
        EXPECT_GE(rules.power(hero, level), power);
        // Together with the line above, this shows that the level is the lowest one with enough
        // power. Level 1 has none below it to compare.
        EXPECT_TRUE(level == 1 || rules.power(hero, level - 1) < power);
        // All rows are checked against the rules, but fights are played with one hero.
        if (hero != greenHero) continue;

        FightPlan trial{.type = EMatchType::HeroTrial, .testedHero = hero};
        for (; ownLevel < level; ++ownLevel) {
            // The server must refuse the trial at each level below the needed one. If level 3 is
            // needed and the hero has 1, this is tried at 1 and 2.
            EXPECT_FALSE(player.findRival(EMatchType::HeroTrial, hero)) << "level " << ownLevel;
            player.raiseHero(hero, 1);
        }
        // The loss comes first: it must bring nothing and leave the trial open, so that the second
        // fight can win it.
        for (const bool wins : {false, true}) {
            std::map<int, int> expected = ownedItems(player);
            trial.wins = wins;
            player.fight(trial);
            if (wins) expected[number("reward_id")] += number("sum");
            // Compares all items, so a wrong prize, a wrong count or an additional gift would
            // show.
            EXPECT_EQ(ownedItems(player), expected) << (wins ? "won" : "lost");
        }
    }
}

}  // namespace
