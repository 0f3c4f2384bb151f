#include "server/fight/fight.h"

#include "server/fight/round.h"

namespace fight {

// How moves() writes what is no line.
static constexpr const char* missed = "missed";
static constexpr const char* gaveUp[] = {"first gave up", "second gave up"};

static void completeTeam(const Rulebook& rules, std::vector<OneHero>& heroes) {
    for (int colour = 1; colour <= 4; ++colour) {
        const auto hasColour = [&](const OneHero& hero) {
            const auto row = rules.heroes.find(hero.heroId);
            return row != rules.heroes.end() && static_cast<int>(row->second.colour) == colour;
        };
        if (std::any_of(heroes.begin(), heroes.end(), hasColour)) continue;
        for (const auto& [id, row] : rules.heroes)
            if (static_cast<int>(row.colour) == colour && row.quality == 1) {
                heroes.push_back({.heroId = id, .level = 1});
                break;
            }
    }
    for (OneHero& hero : heroes) hero.combat = rules.power(hero.heroId, hero.level);
}

static Team teamOf(const Rulebook& rules, const Fighter& fighter) {
    Team team;
    team.userId = fighter.userId;
    team.strikePercent = fighter.strikePercent;
    for (const OneHero& hero : fighter.heroes)
        if (const auto row = rules.heroes.find(hero.heroId); row != rules.heroes.end())
            team.heroes[static_cast<size_t>(row->second.colour)] = {hero.heroId, hero.combat, row->second.skill};
    for (const auto& [id, level] : fighter.talents) {
        const auto row = rules.talents.find(id);
        if (row == rules.talents.end() || row->second.type != E_TalentType::Fight || level < 1) continue;
        const std::vector<int>& values = row->second.effect_value;
        const size_t effect = static_cast<size_t>(row->second.effect);
        if (effect >= team.talentPercent.size() || values.empty()) continue;
        team.talentPercent[effect] = values[std::min(static_cast<size_t>(level), values.size()) - 1];
        team.talentId[effect] = id;
    }
    return team;
}

Fight::Fight(std::shared_ptr<const Rulebook> rules, Setup setup)
    : m_rules(std::move(rules)), m_setup(std::move(setup)), m_state(std::make_unique<State>()) {
    for (Fighter& fighter : m_setup.fighters) completeTeam(*m_rules, fighter.heroes);
    Match match(*m_rules, teamOf(*m_rules, m_setup.fighters[0]), teamOf(*m_rules, m_setup.fighters[1]));
    if (m_setup.kind == EMatchType::ExtraTime) match.extraTimeAfter = 0;
    if (m_setup.rounds > 0) match.extraTimeAfter = m_setup.rounds, match.extraRounds = 0;
    m_match = std::make_shared<const Match>(match);

    m_state->dice = Dice(m_setup.seed);
    m_state->mover = m_state->dice.roll(2);
    for (int player : {0, 1}) {
        const Fighter& fighter = m_setup.fighters[player];
        const int hp = fighter.baseHp > 0 ? fighter.baseHp : m_rules->baseHpAt(fighter.level);
        Side& side = m_state->sides[player];
        side.hp = side.maxHp = hp + match.teams[player].gain(Talent::BaseHp, hp);
    }
    Round(*m_match, *m_state).start();
}

Fight::Fight(std::shared_ptr<const Rulebook> rules, Setup setup, const std::vector<std::string>& moves)
    : Fight(std::move(rules), std::move(setup)) {
    for (const std::string& move : moves) {
        if (move == missed)
            missTurn();
        else if (move == gaveUp[0] || move == gaveUp[1])
            giveUp(move == gaveUp[1]);
        else
            play(mover(), move);
    }
}

Fight::~Fight() = default;

static bool readLine(const std::string& text, Cells& line) {
    const auto cells = BoardCell::ParseList(text);
    if (!cells || cells->size() > half) return false;
    for (const BoardCell& cell : *cells) line.add(cell.y * columns + cell.x);
    return true;
}

Refusal Fight::play(int player, const std::string& text) {
    if (isOver()) return Refusal::FightIsOver;
    if (player != mover()) return Refusal::NotYourTurn;
    Cells line;
    if (!readLine(text, line) || !isLine(*m_match, *m_state, line)) return Refusal::NoLine;
    m_missed[player] = 0;
    m_moves.push_back(text);
    m_events.clear();
    Round round(*m_match, *m_state, &m_events);
    round.play(line);
    end(round.winner());
    return Refusal::None;
}

Refusal Fight::missTurn() {
    if (isOver()) return Refusal::FightIsOver;
    const int player = mover();
    m_moves.push_back(missed);
    m_events.clear();
    if (++m_missed[player] >= m_rules->missedTurnsToLose) {
        tellEnd(1 - player, EForfeit::MissedTurns);
        return Refusal::None;
    }
    Round round(*m_match, *m_state, &m_events);
    round.miss();
    end(round.winner());
    return Refusal::None;
}

Refusal Fight::giveUp(int player) {
    if (isOver()) return Refusal::FightIsOver;
    m_moves.push_back(gaveUp[player]);
    m_events.clear();
    tellEnd(1 - player, EForfeit::GaveUp);
    return Refusal::None;
}

void Fight::tellEnd(int winner, EForfeit forfeit) {
    const RoundEvent_GameOver over{.winnerUserId = m_setup.fighters[winner].userId, .targetGiveUp = forfeit};
    m_events.push_back({over.eventType, Codec::Encode(over)});
    end(winner);
}

void Fight::end(int winner) {
    m_batches += 1;
    m_winner = winner;
}

RoundData Fight::record() const {
    RoundData record;
    record.roundId = m_state->round;
    record.roundState = isOver() ? ERoundState::RoundEnd : ERoundState::RoundPrepare;
    record.roundEventId = m_batches;
    record.roundUserId = m_setup.fighters[mover()].userId;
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
        const int seenByMover = player == mover() ? cell : columns * rows - 1 - cell;
        all.push_back(pieceSlot(cell, m_state->cells[static_cast<size_t>(seenByMover)]));
    }
    return all;
}

}  // namespace fight
