"""A player's days, one after the other."""
from fights import MINUTES, Fights
from market import DAY, Market
from tables import goods
from town import Town


class Kind:
    """How much somebody plays, how well, and what he pays for."""

    def __init__(self, name, sessions, skill, place, guild_fights=0, adverts=0, buys=()):
        self.name, self.sessions, self.skill = name, sessions, skill  # sessions: hour, ranked fights
        self.fights = sum(fights for _, fights in sessions)
        self.place = place  # in the week's ranking
        self.guild_fights, self.adverts, self.buys = guild_fights, adverts, buys


ten_fights = [(8, 3), (13, 3), (20, 4)]
TWO = Kind("two", [(19, 2)], 7, 38, 0, 1)
TEN = Kind("ten", ten_fights, 10, 18, 1, 3)
THIRTY = Kind("thirty", [(hour, 5) for hour in (7, 10, 13, 16, 19, 22)], 13, 5, 3, 8)
WITH_PASS = Kind("ten, pass", ten_fights, 10, 18, 1, 3, ("pass",))
BUYER = Kind("ten, packages", ten_fights, 10, 18, 1, 3, ("pass", "packages"))


class Player(Fights, Town, Market):
    def __init__(self, tables, kind, without=(), seed=1):
        super().__init__(tables, kind, without, seed)
        self.days = []  # how he stood at the end of each

    def play(self, days):
        for day in range(days):
            for count in [one for one in self.total if one.endswith("today")]:
                self.total[count] = 0
            for number in range(len(self.kind.sessions)):
                self.play_session(day, number)
            self.buy_cards()
            self.grow(day)
            self.activity()
            self.achievements()
            self.note_day()
        return self

    def play_session(self, day, number):
        hour, fights = self.kind.sessions[number]
        next_hour = self.kind.sessions[(number + 1) % len(self.kind.sessions)][0]
        now, gap = day * DAY + hour * 60, (next_hour - hour) * 60 % DAY or DAY
        self.collect(now)
        self.tend(now, 0)
        if number == 0:
            self.once_a_day(day, now)
        for _ in range(fights):
            self.fight(now)
            now += MINUTES
            self.tend(now, MINUTES * 2)
            self.tasks(now)
            if self.total["fights"] < 20:
                self.grow(day)
        self.tend(now, gap - 10)
        self.grow(day)
        self.dig()
        self.rune_box(now)
        if number == len(self.kind.sessions) - 1:
            self.shop_for_gems(day)
        self.minutes += 1

    def once_a_day(self, day, now):
        if self.has("daily gift"):
            self.get_all(goods(self.t["weekday_gifts"][day % 7 + 1]), "daily gift")
        self.wheels(now)
        self.watch()
        self.try_trials()
        self.challenges(day)
        self.guild(day)
        self.season(day)
        self.week(day)
        self.shop_for_money(day, now)

    def note_day(self):
        fit_for_the_last_rank = 16
        self.days.append({
            "rank": self.rank, "cups": self.cups, "player level": self.base, "minutes": self.minutes,
            "gold": self.stock[2], "gems": self.stock[3], "wins": self.total["wins"],
            "team": self.team_level(), "heroes": len(self.level), "all levels": sum(self.level.values()),
            "ready": sum(self.strength(hero) >= fit_for_the_last_rank for hero in self.level),
            "into": dict(self.into), "out": dict(self.out)})
