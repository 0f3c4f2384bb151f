"""Several players of a kind, so that no single stroke of luck decides."""
from collections import defaultdict

from player import Player
from tables import CARDS, COIN, GEM, GOLD, KEY, RUNES, WORTH


class Average:
    def __init__(self, tables, kind, players, days=180, without=()):
        self.kind, self.length = kind, days
        self.players = [Player(tables, kind, without, seed).play(days) for seed in range(1, players + 1)]

    def at(self, day, what):
        return sum(player.days[day - 1][what] for player in self.players) / len(self.players)

    def first_day(self, reached):
        """From 1; one more than there are when it never comes."""
        return next((day for day in range(1, self.length + 1) if reached(day)), self.length + 1)

    def flow(self, way, item, first, last):
        """A day's amounts by source or sink, from day `first` + 1 to `last`."""
        sums = defaultdict(float)
        for player in self.players:
            for sign, day in ((1, last), (-1, first)):
                for (one, source), amount in (player.days[day - 1][way] if day else {}).items():
                    if one == item:
                        sums[source] += sign * amount / (last - first) / len(self.players)
        return dict(sorted(sums.items(), key=lambda one: -one[1]))

    def income(self, first, last):
        """All that comes in, in gold."""
        sums = defaultdict(float)
        for item in (GOLD, GEM, KEY, RUNES, COIN, CARDS + 1, CARDS + 2, CARDS + 3):
            for source, amount in self.flow("into", item, first, last).items():
                sums[source] += amount * WORTH[item]
        return dict(sorted(sums.items(), key=lambda one: -one[1]))

    def won(self, first, last):
        """Of 100 fights."""
        return 100 * (self.at(last, "wins") - self.at(first, "wins")) / (last - first) / self.kind.fights

    def longest_wait(self, ups):
        """Days between two of them, on average over these players."""
        waits = (max((b - a for a, b in zip(days, days[1:] + [self.length])), default=self.length)
                 for days in (getattr(player, ups) for player in self.players))
        return sum(waits) / len(self.players)
