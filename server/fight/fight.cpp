/*
 * Runs a fight from its setup and a list of moves. The constructor completes the heroes, builds
 * the constants, seeds the dice and creates the board. After that, play, missTurn and giveUp each
 * test whether the fight is over, record the move, replace the events and end in finishBatch.
 * Round changes the board, while this class keeps the moves, missed turns and winner. As the dice
 * are part of the state, replaying the recorded moves restores the fight.
 */
#include "server/fight/fight.h"

#include "server/fight/round.h"

namespace fight {

// Entries of moves() that stand for other moves than lines.
static constexpr const char* missedMove = "missed";
// Indexed by player. Players can give up out of turn, so this entry must tell who did; the other
// moves belong to the mover.
static constexpr const char* gaveUpMoves[] = {"first gave up", "second gave up"};

static void addMissingHeroes(const Rulebook& rules, std::vector<OneHero>& heroes) {
    for (int colour = 1; colour <= 4; ++colour) {
        const auto hasColour = [&](const OneHero& hero) {
            const auto row = rules.heroes.find(hero.heroId);
            return row != rules.heroes.end() && static_cast<int>(row->second.colour) == colour;
        };
        if (std::any_of(heroes.begin(), heroes.end(), hasColour)) continue;
        // Takes the first hero of quality 1 in table order. A colour without one stays missing.
        for (const auto& [id, row] : rules.heroes)
            if (static_cast<int>(row.colour) == colour && row.quality == 1) {
                heroes.push_back({.heroId = id, .level = 1});
                break;
            }
    }
    for (OneHero& hero : heroes) hero.combat = rules.power(hero.heroId, hero.level);
}

static Team createTeam(const Rulebook& rules, const FightParticipant& participant) {
    Team team;
    team.userId = participant.userId;
    team.strikePercent = participant.strikePercent;
    for (const OneHero& hero : participant.heroes)
        if (const auto row = rules.heroes.find(hero.heroId); row != rules.heroes.end())
            team.heroes[static_cast<size_t>(row->second.colour)] = {hero.heroId, hero.combat, row->second.skill};
    for (const auto& [id, level] : participant.talents) {
        const auto row = rules.talents.find(id);
        if (row == rules.talents.end() || row->second.type != E_TalentType::Fight || level < 1) continue;
        const std::vector<int>& values = row->second.effect_value;
        const size_t effect = static_cast<size_t>(row->second.effect);
        if (effect >= team.talentPercent.size() || values.empty()) continue;
        // A level above the table uses its last value: with the values 2, 4 and 6, level 1 gives 2
        // and level 5 gives 6. If two talents have the same effect, the higher id replaces the
        // other; they don't add up.
        team.talentPercent[effect] = values[std::min(static_cast<size_t>(level), values.size()) - 1];
        team.talentId[effect] = id;
    }
    return team;
}

Fight::Fight(std::shared_ptr<const Rulebook> rules, FightSetup setup)
    : m_rules(std::move(rules)), m_setup(std::move(setup)), m_state(std::make_unique<FightState>()) {
    // Must run before createTeam, which copies the heroes and their `combat`.
    for (FightParticipant& participant : m_setup.participants) addMissingHeroes(*m_rules, participant.heroes);
    FightConstants constants(*m_rules, createTeam(*m_rules, m_setup.participants[0]),
                             createTeam(*m_rules, m_setup.participants[1]));
    if (m_setup.kind == EMatchType::ExtraTime) constants.extraTimeAfter = 0;
    // Comes last and so overrides ExtraTime: with `rounds` at 10, extraTimeAfter is 10 and
    // extraRounds is 0.
    if (m_setup.rounds > 0) constants.extraTimeAfter = m_setup.rounds, constants.extraRounds = 0;
    m_constants = std::make_shared<const FightConstants>(constants);

    // The first roll decides who begins. Another roll before it or a different order would change
    // fights restored from the same seed and moves.
    m_state->dice = Dice(m_setup.seed);
    m_state->mover = m_state->dice.roll(2);
    for (int player : {0, 1}) {
        const FightParticipant& participant = m_setup.participants[player];
        const int hp = participant.baseHp > 0 ? participant.baseHp : m_rules->baseHpAt(participant.level);
        Side& side = m_state->sides[player];
        side.hp = side.maxHp = hp + constants.teams[player].talentBonus(Talent::BaseHp, hp);
    }
    Round(*m_constants, *m_state).createBoard();
}

Fight::Fight(std::shared_ptr<const Rulebook> rules, FightSetup setup, const std::vector<std::string>& moves)
    : Fight(std::move(rules), std::move(setup)) {
    for (const std::string& move : moves) {
        if (move == missedMove)
            missTurn();
        else if (move == gaveUpMoves[0] || move == gaveUpMoves[1])
            giveUp(move == gaveUpMoves[1]);
        else
            play(mover(), move);
    }
}

// Defined here because the header only declares FightState, and unique_ptr needs the complete type
// to delete it.
Fight::~Fight() = default;

static bool parseLine(const std::string& text, CellList& line) {
    const auto cells = BoardCell::ParseList(text);
    // CellList::add doesn't check the capacity, so the number of cells is checked before the first
    // one is added. The cell with x 2 and y 1 becomes 1 * 5 + 2 = 7.
    if (!cells || cells->size() > half) return false;
    for (const BoardCell& cell : *cells) line.add(cell.y * columns + cell.x);
    return true;
}

Refusal Fight::play(int player, const std::string& text) {
    if (isOver()) return Refusal::FightIsOver;
    if (player != mover()) return Refusal::NotYourTurn;
    CellList line;
    if (!parseLine(text, line) || !isValidLine(*m_constants, *m_state, line)) return Refusal::NoLine;
    // Playing a line resets the count, so only turns that this player misses in a row lose the
    // fight.
    m_missed[player] = 0;
    m_moves.push_back(text);
    m_events.clear();
    Round round(*m_constants, *m_state, &m_events);
    round.play(line);
    finishBatch(round.winner());
    return Refusal::None;
}

Refusal Fight::missTurn() {
    if (isOver()) return Refusal::FightIsOver;
    const int player = mover();
    m_moves.push_back(missedMove);
    m_events.clear();
    // With missedTurnsToLose at 3, the third miss in a row ends the fight, and the turn isn't
    // passed on.
    if (++m_missed[player] >= m_rules->missedTurnsToLose) {
        addGameOver(1 - player, EForfeit::MissedTurns);
        return Refusal::None;
    }
    Round round(*m_constants, *m_state, &m_events);
    round.skipTurn();
    finishBatch(round.winner());
    return Refusal::None;
}

Refusal Fight::giveUp(int player) {
    if (isOver()) return Refusal::FightIsOver;
    m_moves.push_back(gaveUpMoves[player]);
    m_events.clear();
    addGameOver(1 - player, EForfeit::GaveUp);
    return Refusal::None;
}

void Fight::addGameOver(int winner, EForfeit forfeit) {
    const RoundEvent_GameOver over{.winnerUserId = m_setup.participants[winner].userId, .targetGiveUp = forfeit};
    m_events.push_back({over.eventType, Codec::Encode(over)});
    finishBatch(winner);
}

void Fight::finishBatch(int winner) {
    // Rises once per accepted move, so a restored fight has the same roundEventId.
    m_batches += 1;
    m_winner = winner;
}

RoundData Fight::roundData() const {
    RoundData record;
    record.roundId = m_state->round;
    record.roundState = isOver() ? ERoundState::RoundEnd : ERoundState::RoundPrepare;
    record.roundEventId = m_batches;
    record.roundUserId = m_setup.participants[mover()].userId;
    record.isLastChance = !isOver() && m_missed[mover()] + 1 >= m_rules->missedTurnsToLose;
    return record;
}

int Fight::roundId() const {
    return m_state->round;
}
int Fight::mover() const {
    return m_state->mover;
}
int Fight::baseHp(int player) const {
    return m_state->sides[player].hp;
}
int Fight::baseMaxHp(int player) const {
    return m_state->sides[player].maxHp;
}

std::vector<FightSlot> Fight::slots(int player) const {
    std::vector<FightSlot> all;
    for (int cell = 0; cell < columns * rows; ++cell) {
        // The state holds the board as the mover sees it. For the other player it is turned by
        // half a circle: cell 0 shows the state's cell 49, and cell 7 shows cell 42.
        const int seenByMover = player == mover() ? cell : columns * rows - 1 - cell;
        all.push_back(toFightSlot(cell, m_state->cells[static_cast<size_t>(seenByMover)]));
    }
    return all;
}

}  // namespace fight
