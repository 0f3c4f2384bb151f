"""The simulated player, and the kinds of players."""
from fights import MINUTES, Fights
from market import DAY, Market
from tables import items_in
from features import Features


class PlayerKind:
    """How much a player plays, how well, and what they buy for money."""

    def __init__(self, name, sessions, skill, week_position, guild_fights=0, adverts=0, buys=()):
        self.name, self.sessions, self.skill = name, sessions, skill  # sessions: (hour, number of ranked fights)
        self.fights = sum(fights for _, fights in sessions)  # a day
        self.week_position = week_position  # in the weekly ranking
        self.guild_fights, self.adverts, self.buys = guild_fights, adverts, buys


ten_fights = [(8, 3), (13, 3), (20, 4)]
TWO = PlayerKind("two", [(19, 2)], 7, 38, 0, 1)
TEN = PlayerKind("ten", ten_fights, 10, 18, 1, 3)
THIRTY = PlayerKind("thirty", [(hour, 5) for hour in (7, 10, 13, 16, 19, 22)], 13, 5, 3, 8)
WITH_PASS = PlayerKind("ten, pass", ten_fights, 10, 18, 1, 3, ("pass",))
BUYER = PlayerKind("ten, packages", ten_fights, 10, 18, 1, 3, ("pass", "packages"))


class Player(Fights, Features, Market):
    def __init__(self, tables, kind, without=(), seed=1):
        super().__init__(tables, kind, without, seed)
        self.days = []  # values at the end of each day

    def play(self, days):
        for day in range(days):
            for name in [name for name in self.counts if name.endswith("today")]:
                self.counts[name] = 0
            for number in range(len(self.kind.sessions)):
                self.play_session(day, number)
            self.buy_cards()
            self.level_up_heroes(day)
            self.claim_activity_gifts()
            self.claim_achievements()
            self.record_day()
        return self

    def play_session(self, day, number):
        hour, fights = self.kind.sessions[number]
        next_hour = self.kind.sessions[(number + 1) % len(self.kind.sessions)][0]
        now, gap = day * DAY + hour * 60, (next_hour - hour) * 60 % DAY or DAY
        self.collect_income(now)
        self.manage_chests(now, 0)
        if number == 0:
            self.once_a_day(day, now)
        for _ in range(fights):
            self.play_fight(now)
            now += MINUTES
            self.manage_chests(now, MINUTES * 2)
            self.do_tasks(now)
            if self.counts["fights"] < 20:
                self.level_up_heroes(day)
        self.manage_chests(now, gap - 10)
        self.level_up_heroes(day)
        self.upgrade_mine()
        self.use_rune_box(now)
        if number == len(self.kind.sessions) - 1:
            self.buy_for_gems(day)
        self.minutes += 1

    def once_a_day(self, day, now):
        if self.uses("daily gift"):
            self.receive_all(items_in(self.tables["weekday_gifts"][day % 7 + 1]), "daily gift")
        self.spin_wheels(now)
        self.watch_adverts()
        self.play_trial()
        self.play_challenges(day)
        self.use_guild(day)
        self.claim_season_rewards(day)
        self.claim_week_reward(day)
        self.buy_for_money(day, now)

    def record_day(self):
        strength_for_last_rank = 16
        self.days.append({
            "rank": self.rank, "cups": self.cups, "player level": self.player_level, "minutes": self.minutes,
            "gold": self.stock[2], "gems": self.stock[3], "wins": self.counts["wins"],
            "team level": self.team_level(), "heroes": len(self.hero_levels),
            "hero levels": sum(self.hero_levels.values()),
            "heroes fit for the last rank": sum(
                self.strength(hero) >= strength_for_last_rank for hero in self.hero_levels),
            "earned": dict(self.earned), "spent": dict(self.spent)})
