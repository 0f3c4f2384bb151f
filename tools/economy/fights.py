"""Fights and what they bring: cups, chests, trials, challenges."""
import math

from belongings import Belongings
from tables import GEM, GOLD, KEY, numbers

MINUTES = 3  # a fight with the way to it

# For ranks up to the first number: what an equal has, a hero level, a player level, a rank of skill. In logits, from
# 50,000 fights of the server's bots with unequal heroes, bases and skill. The last row holds above it, too.
CHANCE = [(2, 1.1, .32, .22, .17), (5, 0, 1.07, .36, .22), (8, 0, 1.02, .36, .27), (12, 0, 1.0, .31, .31),
          (15, 0, 1.0, .26, .32), (18, 0, 1.04, .18, .29)]


def limited(value, most=6):
    return max(-most, min(most, value))


def chance_to_win(rank, heroes, base, skill):
    """By how much the player is ahead in each."""
    _, equal, hero, level, wit = next((row for row in CHANCE if rank <= row[0]), CHANCE[-1])
    return 1 / (1 + math.exp(-limited(equal + hero * heroes + level * limited(base) + wit * limited(skill))))


class Fights(Belongings):
    def __init__(self, *given):
        super().__init__(*given)
        self.cups, self.streak, self.fast_until, self.subscribed_until = 0, 0, 0, -1
        self.slots = [[10113, 0]]  # chest, minute at which it is ready (None: locked)
        self.minutes = 0  # that he has played
        self.trials = dict.fromkeys(self.heroes, 0)

    def skill(self):
        return min(self.kind.skill, 2 + self.total["fights"] / 25)

    def fight(self, now):
        row = self.ranks[self.rank - 1]
        self.minutes += MINUTES
        self.total["fights"] += 1
        self.total["fights today"] += 1
        self.total["fights to the tasks"] -= 1
        # Above the last rank rivals go on growing.
        above = max(0, self.cups - self.ranks[-1]["cup"]) / self.par(50334)
        won = self.total["fights"] == 1 or self.dice.random() < chance_to_win(
            self.rank, self.team_level() - row["ai_heroes_floor1"] - min(above, 7),
            self.base - min(30, row["ai_base_floor"] + above), self.skill() - self.rank)
        self.streak = self.streak + 1 if won else 0
        if won:
            self.win(row, now)
        elif self.rank > self.par(50003):
            self.change_cups(-self.par(50002), now)

    def win(self, row, now):
        for count in ("wins", "wins today", "season wins"):
            self.total[count] += 1
        self.total["piggy bank"] += self.par(50321)
        if self.total["wins today"] <= self.par(50005):
            self.pay_win(now)
        if self.streak % self.par(50016) == 0:
            self.get(KEY, 1, "fights")
        draw = self.dice.random() * 100
        material = 0 if draw < self.par(50101) else 1 if draw < self.par(50101) + self.par(50102) else 2
        if len(self.slots) == 4:
            self.use_keys()
        if len(self.slots) < 4:
            self.slots.append([numbers(row["preview_chest"])[material], None])
        self.change_cups(self.par(50001), now)

    def pay_win(self, now):
        privileged = self.rank <= 2 or now < self.subscribed_until
        times = self.par(11012) if privileged and self.total["wins today"] <= self.par(11011) else 1
        gold = (self.par(50004) + 2 * (self.rank - 1)) * times
        self.get(GOLD, int(gold * (1 + self.talent(1))), "fights")
        if now < self.subscribed_until:
            self.get(GOLD, gold * self.par(11002) // 100, "favours")
        self.get(self.dice.choice((4, 5, 6, 7)), (self.par(50006) + self.rank - 1) * times, "fights")
        if self.has("adverts") and self.total["adverts today"] < self.kind.adverts:
            self.total["adverts today"] += 1
            self.get(GOLD, gold, "adverts")

    def change_cups(self, by, now):
        self.cups = max(0, self.cups + by)
        self.rank = max(place + 1 for place, row in enumerate(self.ranks) if self.cups >= row["cup"])
        while self.rank_max < self.rank:
            self.rank_max += 1
            row = self.ranks[self.rank_max - 1]
            if self.has("ranks"):
                self.get(GOLD, row["gold"], "ranks")
                if row["gift"]:
                    self.open(row["gift"], "ranks")
            for slot in self.slots:
                slot[1] = now
            self.fast_until = now + self.par(50115) * 60

    # ---- chests

    def unlock_minutes(self, chest, now):
        minutes = self.par(50111) if chest == 10113 else self.par(50104 + (chest - 10201) // 10)
        return minutes * (1 - self.par(50114) / 100 if now < self.fast_until else 1)

    def tend(self, now, gap):
        """Opens what is ready, and unlocks what will be ready when the player looks again."""
        for slot in [slot for slot in self.slots if slot[1] is not None and slot[1] <= now]:
            self.slots.remove(slot)
            self.open(slot[0], "chests")
        if any(slot[1] is not None for slot in self.slots) or not self.slots:
            return
        locked = [(self.unlock_minutes(slot[0], now), slot) for slot in self.slots]
        fitting = [one for one in locked if one[0] <= gap]
        time = lambda one: one[0]
        minutes, slot = max(fitting, key=time) if fitting else min(locked, key=time)
        slot[1] = now + minutes

    def use_keys(self):
        """Opens the best chest that he has the keys for."""
        for material in (2, 1, 0):
            for slot in [s for s in self.slots if s[0] != 10113 and (s[0] - 10201) // 10 == material]:
                if self.pay(KEY, self.par(50107 + material), "chests"):
                    self.slots.remove(slot)
                    self.open(slot[0], "chests")
                    return

    # ---- other fights

    def try_trials(self):
        """One a day, of the first hero who is strong enough."""
        if not self.has("trials") or self.rank_max < self.par(12004):
            return
        for hero in list(self.level):
            row = self.t["trial_mobile"].get((hero - 20000) * 100 + self.trials[hero] + 1)
            if not row or self.power[hero][self.level[hero] - 1] < row["power_demand"]:
                continue
            ahead = self.team_level() - row["card1_lv"]
            if self.dice.random() < chance_to_win(min(18, row["card1_lv"]), ahead, self.base - row["base_lv"], 0):
                self.trials[hero] += 1
                self.get(row["reward_id"], row["sum"], "trials")
            self.minutes += MINUTES
            return

    def wins_in_a_run(self, losses, wins, skill):
        """Until the losses are used up."""
        won = lost = 0
        while won < wins and lost < losses:
            self.minutes += MINUTES
            if self.dice.random() < 1 / (1 + math.exp(-.25 * (skill - 8) + .15 * won)):
                won += 1
            else:
                lost += 1
        return won

    def challenges(self, day):
        if self.kind.fights < 10:
            return
        eager = self.kind.fights >= 30
        for _ in range(self.par(50338) if eager else day % 2):
            if self.has("challenge") and self.rank_max >= self.par(55) and self.pay(GOLD, self.par(56), "challenge"):
                self.open(19100 + self.wins_in_a_run(self.par(59), self.par(60), self.skill()), "challenge")
        if self.has("challenge") and self.rank_max >= self.par(67) and eager and day % 3 == 1 and \
                self.stock[GOLD] > 5 * self.par(68) and self.pay(GOLD, self.par(68), "challenge"):
            self.open(19200 + self.wins_in_a_run(self.par(71), self.par(72), self.skill()), "challenge")
        if self.has("timed modes") and self.rank_max >= self.par(94) and day % self.par(50325) == 0:
            self.timed_mode(1 + day // self.par(50325) % 3, 2 if eager else 1)

    def timed_mode(self, mode, runs):
        won = 0
        for run in range(runs):
            if run and (won >= 9 or not self.pay(GEM, self.par(50324), "timed modes")):
                break
            won += self.wins_in_a_run(self.par(50323), 9 - won, self.skill())
        chest = 2
        for row in self.t["events_mobile"].values():
            if row["type"] == mode and row["victory"] <= won:
                self.get(row["item_id"] + (10100 if row["reward_type"] == chest else 0), row["number"], "timed modes")
