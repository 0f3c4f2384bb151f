/*
 * Plays one turn for each row of a table of cases and compares the result with an expected text. A
 * case is turned into constants and a hand-made state, Round changes that state in place, and the
 * state is then written as a short string of hit points and buffs. The numbers come from the
 * game's real tables, so a changed table shows up here as a changed outcome. The last test
 * compares the tables with their own descriptions and plays no turn.
 */
#include <gtest/gtest.h>

#include "tests/server/fight/random_line.h"

namespace fight {

namespace {

// A hero that stands on the board before the turn. The turns belong to the first buff only; the
// second one gets 2 turns whatever they say.
struct Placed {
    std::string xy;
    int hp;
    int buff = 0, turns = 2;
    int otherBuff = 0;  // lasts for 2 turns
};

// The mover draws a line from 0_0 to 3_0, which creates a hero with 100 hit points on 3_0. The other heroes stand in
// the last two columns, where no pieces fall. Colours have no effect.
struct Case {
    int skill;  // on a piece of the line; 0: none
    std::vector<Placed> heroes;
    std::string outcome;
    int round = 1;  // heroes don't attack in round 1
    // Buffs of the two bases, not of heroes; each lasts for 2 turns, and 0 means none.
    int ownBuff = 0, rivalBuff = 0;
    // A cell outside the line that gets a piece with skill 30001, such as 4_7; empty for none.
    std::string skillPiece = {};
};

// Takes a column and a row of one digit each: 4_4 is 4 + 4 * 5 = 24, the last cell of the mover's
// half.
int cellOf(const std::string& xy) {
    return (xy[0] - '0') + (xy[2] - '0') * columns;
}

// Returns "own heroes | rival heroes | own base, rival's base", each with its buffs.
std::string describe(const FightState& state, int player) {
    // The text leaves out where heroes stand and how long their buffs last, so a case can't check
    // either of them.
    std::string text;
    const auto withBuffs = [](int hp, const BuffTurns& buffs) {
        std::string one = std::to_string(hp);
        for (int buff = firstBuff; buff <= lastBuff; ++buff)
            if (buffs[buff]) one += "+" + std::to_string(buff);
        return one;
    };
    // Cells are numbered from the mover's side, but sides by player. If the player isn't the
    // mover, their own half is therefore read from cell 49 down to 25, and the rival's from 0 to
    // 24.
    for (const bool isOwn : {true, false}) {
        std::vector<std::pair<int, std::string>> heroes;
        for (int cell = 0; cell < half; ++cell) {
            const Cell& piece = state.cells[static_cast<size_t>((state.mover == player) == isOwn ? cell : 49 - cell)];
            if (piece.hero) heroes.emplace_back(-piece.hp, withBuffs(piece.hp, piece.buffs));
        }
        // The hit points were negated, so the strongest hero comes first. Without a fixed order,
        // the text would depend on the cells to which heroes fall or move.
        std::sort(heroes.begin(), heroes.end());
        for (const auto& hero : heroes) text += hero.second + " ";
        text += "| ";
    }
    const Side &own = state.sides[player], &rival = state.sides[1 - player];
    return text + withBuffs(own.hp, own.buffs) + " " + withBuffs(rival.hp, rival.buffs);
}

std::string findOutcome(const Case& one) {
    // Static, so the tables are read once for all cases.
    static const Rulebook rules = readRules();
    Team team;
    for (size_t colour = 1; colour <= 4; ++colour) team.heroes[colour] = {20000 + static_cast<int>(colour), 25, 30001};
    team.userId = "somebody";
    FightConstants constants(rules, team, team);
    // The outcome also reports skill pieces and wild pieces that are on the board after the turn.
    // These settings are there to keep such pieces from appearing by themselves and spoiling the
    // comparison.
    constants.skillLine = 9;
    constants.wildPercent = 0;
    FightState state;
    state.round = one.round;
    // The bases start at their maximum, yet a skill may lift them above it: the case of 30009
    // expects 560.
    state.sides[0].hp = state.sides[0].maxHp = state.sides[1].hp = state.sides[1].maxHp = 500;
    // A fresh state has lost no hero, so side 0 gets one by hand.
    state.sides[0].lastLostHero = 20005;
    state.sides[0].lastLostColour = 1;
    if (one.ownBuff) state.sides[0].buffs[one.ownBuff] = 2;
    if (one.rivalBuff) state.sides[1].buffs[one.rivalBuff] = 2;
    // The whole first row has colour 1, so the line has a single colour. Above it the colour
    // depends on the column: columns 0 to 4 have the colours 1, 2, 3, 4 and 1.
    for (int cell = 0; cell < columns * rows; ++cell)
        state.cells[static_cast<size_t>(cell)].colour = cell < columns ? 1 : 1 + cell % columns % 4;
    CellList line;
    for (int cell = 0; cell < 4; ++cell) line.add(cell);
    // Cell 1 is the second cell of the line, so drawing the line uses the skill.
    if (one.skill) state.cells[1].skill = one.skill;
    if (!one.skillPiece.empty()) state.cells[static_cast<size_t>(cellOf(one.skillPiece))].skill = 30001;
    for (const Placed& hero : one.heroes) {
        Cell& cell = state.cells[static_cast<size_t>(cellOf(hero.xy))];
        // This hero isn't in either team, whose heroes are 20001 to 20004.
        cell.hero = 20010;
        cell.hp = hero.hp;
        if (hero.buff) cell.buffs[hero.buff] = static_cast<uint8_t>(hero.turns);
        if (hero.otherBuff) cell.buffs[hero.otherBuff] = 2;
        // Buff 40020 adds a quarter to the hit points and takes it away when it ends. The added
        // part is a fifth of the raised value: 100 becomes 125, and 125 / 5 = 25.
        if (hero.buff == 40020) cell.tonicHp = hero.hp / 5;
    }
    Round(constants, state).play(line);
    int skillPieces = 0, wildPieces = 0;
    for (const Cell& cell : state.cells) {
        skillPieces += cell.skill != 0;
        wildPieces += cell.colour == wild;
    }
    std::string text = describe(state, 0);
    // Skill 30013 is played with a skill piece on 4_7 and expects no such ending, so that piece
    // must be gone after the turn.
    if (skillPieces) text += ", skill piece";
    if (wildPieces) text += ", " + std::to_string(wildPieces) + " wild";
    return text;
}

void checkCases(const std::vector<Case>& cases) {
    for (const Case& one : cases) {
        // Rows have no names, so a failure is identified by its skill and its heroes.
        std::string where = "skill " + std::to_string(one.skill);
        for (const Placed& hero : one.heroes)
            where += ", " + hero.xy + " has " + std::to_string(hero.hp) + " and buff " + std::to_string(hero.buff);
        EXPECT_EQ(findOutcome(one), one.outcome) << where;
    }
}

}  // namespace

// No hero attacks in round 1, so what differs from the start comes from the skill, apart from the
// new hero with 100. Skill 30028 shows how to read a row: it takes 30 hit points from a rival hero
// with 200 and gives them to the own one, hence "130 | 170". From a hero with 20 it can take only
// 20, hence "120 |" and no rival hero.
TEST(FightSkills, SkillsHaveTheEffectsThatTheirTextsDescribe) {
    checkCases({
        {0, {{"3_6", 60}}, "100 | 60 | 500 500"},
        {30001, {{"3_6", 60}, {"4_8", 40}}, "100 | 60+40001 40 | 500 500"},
        {30002, {}, "100 50 | | 500 500"},
        {30004, {{"3_6", 90}, {"4_8", 40}}, "100 | 40 10 | 500 500"},
        {30005, {{"4_1", 20}, {"4_4", 10}}, "100 50 10 | | 500 500"},
        {30006, {{"3_6", 60}, {"4_8", 40}, {"4_6", 70}}, "100 | 70 60 | 500 500"},
        {30007, {}, "100+40007 | | 500 500"},
        {30008, {{"3_6", 60}}, "100 | 60 | 500 450"},
        {30009, {}, "100 | | 560 500"},
        {30010, {{"3_6", 300}, {"4_8", 250}}, "100 | 300 | 500 500"},
        {30011, {}, "100 30 30 | | 500 500"},
        {30012, {{"3_6", 60}, {"4_8", 30}}, "100 | 25 | 500 500"},
        {30013, {}, "100 | | 500 500", 1, 0, 0, "4_7"},
        {30014, {{"4_3", 20}}, "100+40014 20+40014 | | 500 500"},
        {30015, {{"3_6", 200}}, "100 | 110 | 500 500"},
        {30016, {{"4_3", 20}}, "20 | | 650 500"},
        {30017, {{"3_6", 60}, {"4_8", 40}}, "100 | 60+40017 40 | 500 500"},
        {30018, {{"3_5", 60}, {"3_6", 50}, {"3_8", 40}, {"4_5", 30}}, "100 | 40 30 | 500 500"},
        {30019, {{"3_7", 150}, {"4_8", 70}, {"4_5", 30}}, "100 | 50 30 20 | 500 500"},
        {30019, {{"3_7", 150}, {"4_8", 70, 40007}, {"4_6", 60, 40023}}, "100 | 70 50 35+40023 | 500 500"},
        {30019, {{"3_7", 150}, {"4_8", 70, 40021}}, "80 | 50 20+40021 | 500 500"},
        {30020, {}, "125+40020 | | 500 500"},
        {30021, {}, "100+40021 | | 500 500"},
        {30022, {{"3_6", 60}}, "| 60 | 500 380"},
        {30023, {}, "100+40023 | | 500 500"},
        {30024, {{"3_7", 200}, {"4_7", 30}, {"3_9", 39}, {"4_9", 10}, {"3_5", 40}}, "100 | 200 40 10 | 500 500"},
        {30025, {{"3_6", 200}}, "100 | 140 | 500 500"},
        {30025, {}, "100 | | 500 440"},
        {30026, {}, "100+40026 | | 500 500"},
        {30027, {{"3_6", 60}}, "100 | 60+40027 | 500 500"},
        {30028, {{"3_6", 200}}, "130 | 170 | 500 500"},
        {30028, {{"3_6", 20}}, "120 | | 500 500"},
        {30029, {}, "100 | | 500+40029 500"},
        {30030, {{"3_5", 60}, {"4_8", 40}}, "100 60 | 40 | 500 500"},
        {30030, {{"3_6", 60}}, "100 | 60 | 500 500"},
        {30031, {}, "100 | | 500+40031 500"},
        {30032, {{"3_6", 90}}, "100 45 | 90 | 500 500"},
        {30033, {{"3_6", 60}}, "100 | 60+40033 | 500 500"},
        {30034, {{"3_6", 45}, {"4_8", 30}, {"3_8", 40}, {"4_6", 60}}, "100 | 60 45 | 500 500"},
        {30035, {{"4_3", 20}}, "100+40035 20+40035 | | 500 500"},
        {30036, {}, "100 | | 500 500+40036"},
        {30037, {}, "100 | | 500 500, 3 wild"},
        {30038, {{"3_6", 60}, {"4_8", 40}}, "100 | 60+40038 40+40038 | 500 500"},
        {30039, {{"3_6", 200, 40007, 3}}, "100 | 110+40007 | 500 500"},
        {30039, {}, "100 | | 500 410"},
        {30040, {{"3_6", 200}, {"4_9", 20}}, "100 | 170 20 | 500 500", 1, 0, 0, "4_7"},
        {30041, {{"3_6", 60}, {"4_8", 40}}, "100 | 60+40041 40+40041 | 500 500"},
        {30043, {{"3_6", 60}, {"4_8", 20}}, "100 | 35 | 500 500"},
        {30044, {}, "100 50 | | 500 500"},
    });
}

// From round 2 on heroes attack, here with their hit points: 100 against 60 removes the hero, and
// the other 40 go on to the base, 500 - 40 = 460. Factors of several buffs multiply. A hero with
// 40, doubled by 40042 and raised by half by 40026, deals 40 * 2 * 1.5 = 120; with the new hero's
// 100 that leaves 300 - 220 = 80. In round 22 two quarters are added, so 100 becomes 150.
TEST(FightSkills, BuffsChangeAttacksAndRunOut) {
    checkCases({
        {0, {{"4_4", 40}}, "100 40 | | 500 360", 2},  // the last cell of the own half
        // Attacks, the damage that goes on to the base, and the buffs that prevent it.
        {0, {{"3_6", 300}}, "100 | 200 | 500 500", 2},
        {0, {{"3_6", 60}}, "100 | | 500 460", 2},
        {0, {{"3_6", 60, 40007, 3}}, "100 | 60 | 500 500", 2},
        {0, {{"3_6", 60, 40035}}, "100 | 60 | 500 500", 2},
        {0, {{"3_6", 300, 40023, 3}}, "100 | 250+40023 | 500 500", 2},
        {0, {{"3_6", 300, 40021, 3}}, "60 | 200+40021 | 500 500", 2},
        {0, {}, "100 | | 500 500", 2, 0, 40029},
        {30008, {{"3_6", 300}}, "100 | 200 | 500 500", 2, 0, 40031},
        // Buffs and skills that make attacks stronger or prevent them.
        {30014, {{"3_6", 300}}, "100+40014 | 170 | 500 500", 2},
        {30026, {{"3_6", 300}}, "100+40026 | 150 | 500 500", 2},
        {30042, {{"3_6", 300}}, "100 | 100 | 500 500", 2},
        {0, {{"3_6", 300}, {"4_3", 50, 40033}}, "100 50+40033 | 175 | 500 500", 2},
        {0, {{"3_6", 300}, {"4_3", 50, 40001}}, "100 50 | 200 | 500 500", 2},
        {0, {{"3_6", 300}, {"4_3", 50, 40041}}, "100 50 | 200 | 500 500", 2},
        // Several buffs on one hero: each does what its text says.
        {0, {{"3_6", 60, 40007, 3, 40035}}, "100 | 60+40007 | 500 500", 2},
        {0, {{"3_6", 60, 40007, 1, 40035}}, "100 | 60+40035 | 500 500"},
        {0, {{"3_6", 300}, {"4_3", 40, 40033, 2, 40026}}, "100 40+40026+40033 | 170 | 500 500", 2},
        {0, {{"3_6", 300}, {"4_3", 40, 40042, 2, 40026}}, "100 40+40026+40042 | 80 | 500 500", 2},
        // Effects at the end of a turn, and buffs that run out.
        {0, {{"4_3", 200, 40017}}, "170+40017 100 | | 500 500"},
        {0, {{"4_3", 200, 40017, 1}}, "170 100 | | 500 500"},
        {0, {{"4_3", 200, 40027, 1}}, "100 100 | | 500 500"},
        {0, {{"4_3", 200, 40038, 1}}, "150 100 | | 500 500"},
        {0, {{"4_3", 200}}, "184 92 | | 500+40036 500", 1, 40036},
        {0, {{"3_6", 125, 40020, 1}}, "100 | 100 | 500 500"},
        {0, {{"3_6", 125, 40020, 1}}, "100 | | 500 500", 2},
        // In extra time, each round adds a quarter to the damage. This is the second round.
        {0, {}, "100 | | 500 350", 22},
    });
}

TEST(FightSkills, HeroesMoveWhenPiecesFallOrStepBack) {
    // Below these heroes the line removes a piece, so they fall by one cell. The first one falls to the mover's side.
    checkCases({{0, {{"0_5", 60}}, "100 60 | | 500 500"}, {0, {{"0_6", 60}}, "100 | 60 | 500 500"}});
    // The hero on 4_4 has another one behind it, so the one on 4_3 steps back.
    checkCases({{30003, {{"4_4", 60}, {"4_3", 50}}, "100 60 50 | | 500 500"}});
}

// In each case another hero stands in the way of the first one, so the second one moves.
TEST(FightSkills, HeroesWhomASkillMovesLoseTheirBuffs) {
    // The buffs have 2 turns left, so they would still be in the text if the moved hero had kept
    // them.
    checkCases({{30003, {{"4_4", 60, 40026}, {"4_3", 50, 40026}}, "100 60+40026 50 | | 500 500"},
                {30030, {{"4_8", 60, 40007}, {"4_7", 50, 40007}}, "100 | 60+40007 50 | 500 500"}});
}

// Players read these texts. If a number changes in the tables, it must change here, too.
TEST(FightSkills, TextsContainTheNumbersOfTheTables) {
    const Rulebook rules = readRules();
    const auto has = [](const std::string& text, const std::string& part) {
        return text.find(part) != std::string::npos;
    };
    const auto hasEffect = [&](const std::string& text, const Buffconfig& buff) {
        // A text may use a word instead of the number: 50 passes as "50%" or "half". Values up to
        // 1 aren't looked for at all.
        const std::map<int, std::string> words = {{50, "half"}, {100, "double"}};
        const auto word = words.find(buff.effect_value);
        return buff.effect_value <= 1 || has(text, std::to_string(buff.effect_value) + "%") ||
               (word != words.end() && has(text, word->second));
    };
    for (const auto& [id, skill] : rules.skills) {
        const std::string& text = skill.describle;
        EXPECT_TRUE(skill.value == 0 || has(text, std::to_string(skill.value) + "%")) << text;
        const auto buff = rules.buffs.find(skill.buffid);
        // Skills whose buff isn't in the table have no effect or duration to compare.
        if (buff == rules.buffs.end()) continue;
        EXPECT_TRUE(hasEffect(text, buff->second)) << text;
        // The space in front keeps a duration of 2 from being found in "12 turns". Durations below
        // 2 needn't be mentioned.
        const std::string turns = " " + std::to_string(buff->second.last);
        EXPECT_TRUE(buff->second.last < 2 || has(text, turns + " turns") || has(text, turns + " of its turns")) << text;
    }
    for (const auto& [id, buff] : rules.buffs) EXPECT_TRUE(hasEffect(buff.describe, buff)) << buff.describe;
}

}  // namespace fight
