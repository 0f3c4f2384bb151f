"""Averages over several simulated players of one kind, so that luck matters less."""
from collections import defaultdict

from player import Player
from tables import CARDS, COIN, GEM, GOLD, GOLD_VALUES, KEY, RUNES


class Average:
    def __init__(self, tables, kind, players, days=180, without=()):
        self.kind, self.length = kind, days
        self.players = [Player(tables, kind, without, seed).play(days) for seed in range(1, players + 1)]

    def value_on(self, day, name):
        """Returns a value of Player.record_day() at the end of this day. The first day is 1."""
        return sum(player.days[day - 1][name] for player in self.players) / len(self.players)

    def first_day(self, is_reached):
        """Returns the first day for which is_reached(day) is true, or the day after the last one if there is none."""
        return next((day for day in range(1, self.length + 1) if is_reached(day)), self.length + 1)

    def daily_amounts(self, direction, item, first, last):
        """Returns how much of an item was "earned" or "spent" per day, by source or use, from day first + 1 to last."""
        sums = defaultdict(float)
        for player in self.players:
            for sign, day in ((1, last), (-1, first)):
                for (moved_item, source), amount in (player.days[day - 1][direction] if day else {}).items():
                    if moved_item == item:
                        sums[source] += sign * amount / (last - first) / len(self.players)
        return dict(sorted(sums.items(), key=lambda entry: -entry[1]))

    def daily_income(self, first, last):
        """Returns the value in gold of everything that was earned per day, by source."""
        sums = defaultdict(float)
        for item in (GOLD, GEM, KEY, RUNES, COIN, CARDS + 1, CARDS + 2, CARDS + 3):
            for source, amount in self.daily_amounts("earned", item, first, last).items():
                sums[source] += amount * GOLD_VALUES[item]
        return dict(sorted(sums.items(), key=lambda entry: -entry[1]))

    def win_percentage(self, first, last):
        return 100 * (self.value_on(last, "wins") - self.value_on(first, "wins")) / (last - first) / self.kind.fights

    def longest_wait(self, days_name):
        """Returns the most days between two entries of a player's list of days, such as "level_up_days"."""
        waits = (max((b - a for a, b in zip(days, days[1:] + [self.length])), default=self.length)
                 for days in (getattr(player, days_name) for player in self.players))
        return sum(waits) / len(self.players)
