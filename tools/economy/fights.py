"""The simulated player's fights and their rewards: cups, chests, trials, challenges."""
import math

from belongings import Belongings
from tables import GEM, GOLD, KEY, numbers

MINUTES = 3  # length of a fight, with the search for a rival

# Each row holds for ranks up to its first number, the last one also above. The others are logits: for a fight between
# equals, for each hero level, player level and rank of skill that the player is ahead. They come from 50,000 fights
# between the server's bots.
WIN_CHANCE_FACTORS = [(2, 1.1, .32, .22, .17), (5, 0, 1.07, .36, .22), (8, 0, 1.02, .36, .27), (12, 0, 1.0, .31, .31),
          (15, 0, 1.0, .26, .32), (18, 0, 1.04, .18, .29)]


def clamp(value, most=6):
    return max(-most, min(most, value))


def win_chance(rank, hero_levels, player_levels, skill):
    """Returns the chance to win, from 0 to 1, of a player who is ahead by so many levels and ranks of skill."""
    _, equal, per_hero_level, per_player_level, per_skill = next(
        (row for row in WIN_CHANCE_FACTORS if rank <= row[0]), WIN_CHANCE_FACTORS[-1])
    return 1 / (1 + math.exp(-clamp(equal + per_hero_level * hero_levels + per_player_level * clamp(player_levels) +
                                    per_skill * clamp(skill))))


class Fights(Belongings):
    def __init__(self, *given):
        super().__init__(*given)
        self.cups, self.streak, self.fast_unlock_until, self.subscribed_until = 0, 0, 0, -1
        self.chest_slots = [[10113, 0]]  # chest, minute at which it is ready (None: locked)
        self.minutes = 0  # time spent in the game
        self.trials = dict.fromkeys(self.heroes, 0)  # won ones, by hero

    def skill(self):
        return min(self.kind.skill, 2 + self.counts["fights"] / 25)

    def play_fight(self, now):
        row = self.ranks[self.rank - 1]
        self.minutes += MINUTES
        self.counts["fights"] += 1
        self.counts["fights today"] += 1
        self.counts["fights until tasks are done"] -= 1
        # Above the last rank, rivals get stronger with the player's cups.
        above = max(0, self.cups - self.ranks[-1]["cup"]) / self.par(50334)
        won = self.counts["fights"] == 1 or self.rng.random() < win_chance(
            self.rank, self.team_level() - row["ai_heroes_floor1"] - min(above, 7),
            self.player_level - min(30, row["ai_base_floor"] + above), self.skill() - self.rank)
        self.streak = self.streak + 1 if won else 0
        if won:
            self.record_win(row, now)
        elif self.rank > self.par(50003):
            self.change_cups(-self.par(50002), now)

    def record_win(self, row, now):
        for count in ("wins", "wins today", "season wins"):
            self.counts[count] += 1
        self.counts["longest streak today"] = max(
            self.counts["longest streak today"], min(self.streak, self.counts["wins today"]))
        self.counts["piggy bank"] += self.par(50321)
        if self.counts["wins today"] <= self.par(50005):
            self.reward_win(now)
        if self.streak % self.par(50016) == 0:
            self.receive(KEY, 1, "fights")
        draw = self.rng.random() * 100
        material = 0 if draw < self.par(50101) else 1 if draw < self.par(50101) + self.par(50102) else 2
        if len(self.chest_slots) == 4:
            self.open_chest_with_keys()
        if len(self.chest_slots) < 4:
            self.chest_slots.append([numbers(row["preview_chest"])[material], None])
        self.change_cups(self.par(50001), now)

    def reward_win(self, now):
        privileged = self.rank <= 2 or now < self.subscribed_until
        times = self.par(11012) if privileged and self.counts["wins today"] <= self.par(11011) else 1
        gold = (self.par(50004) + 2 * (self.rank - 1)) * times
        self.receive(GOLD, int(gold * (1 + self.talent_bonus(1))), "fights")
        if now < self.subscribed_until:
            self.receive(GOLD, gold * self.par(11002) // 100, "benefits")
        self.receive(self.rng.choice((4, 5, 6, 7)), (self.par(50006) + self.rank - 1) * times, "fights")
        if self.uses("adverts") and self.counts["adverts today"] < self.kind.adverts:
            self.counts["adverts today"] += 1
            self.receive(GOLD, gold, "adverts")

    def change_cups(self, by, now):
        self.cups = max(0, self.cups + by)
        self.rank = max(place + 1 for place, row in enumerate(self.ranks) if self.cups >= row["cup"])
        while self.rank_max < self.rank:
            self.rank_max += 1
            row = self.ranks[self.rank_max - 1]
            if self.uses("ranks"):
                self.receive(GOLD, row["gold"], "ranks")
                if row["gift"]:
                    self.open_chest(row["gift"], "ranks")
            for slot in self.chest_slots:
                slot[1] = now
            self.fast_unlock_until = now + self.par(50115) * 60

    # ---- chests

    def unlock_minutes(self, chest, now):
        minutes = self.par(50111) if chest == 10113 else self.par(50104 + (chest - 10201) // 10)
        return minutes * (1 - self.par(50114) / 100 if now < self.fast_unlock_until else 1)

    def manage_chests(self, now, gap):
        """Opens unlocked chests and starts to unlock another: the slowest that is ready in `gap` minutes, when the
        player returns, or else the fastest."""
        for slot in [slot for slot in self.chest_slots if slot[1] is not None and slot[1] <= now]:
            self.chest_slots.remove(slot)
            self.open_chest(slot[0], "chests")
        if any(slot[1] is not None for slot in self.chest_slots) or not self.chest_slots:
            return
        locked = [(self.unlock_minutes(slot[0], now), slot) for slot in self.chest_slots]
        fitting = [one for one in locked if one[0] <= gap]
        time = lambda one: one[0]
        minutes, slot = max(fitting, key=time) if fitting else min(locked, key=time)
        slot[1] = now + minutes

    def open_chest_with_keys(self):
        """Opens the best chest for which the player has enough keys."""
        for material in (2, 1, 0):
            for slot in [s for s in self.chest_slots if s[0] != 10113 and (s[0] - 10201) // 10 == material]:
                if self.spend(KEY, self.par(50107 + material), "chests"):
                    self.chest_slots.remove(slot)
                    self.open_chest(slot[0], "chests")
                    return

    # ---- other fights

    def play_trial(self):
        """Plays one trial, with the first hero who is strong enough for their next one."""
        if not self.uses("trials") or self.rank_max < self.par(12004):
            return
        for hero in list(self.hero_levels):
            row = self.tables["trial_mobile"].get((hero - 20000) * 100 + self.trials[hero] + 1)
            if not row or self.power[hero][self.hero_levels[hero] - 1] < row["power_demand"]:
                continue
            ahead = self.team_level() - row["card1_lv"]
            if self.rng.random() < win_chance(min(18, row["card1_lv"]), ahead, self.player_level - row["base_lv"], 0):
                self.trials[hero] += 1
                self.receive(row["reward_id"], row["sum"], "trials")
            self.minutes += MINUTES
            return

    def play_run(self, losses, wins, skill):
        """Simulates a run of fights that ends after so many losses or wins. Returns the number of wins."""
        won = lost = 0
        while won < wins and lost < losses:
            self.minutes += MINUTES
            if self.rng.random() < 1 / (1 + math.exp(-.25 * (skill - 8) + .15 * won)):
                won += 1
            else:
                lost += 1
        return won

    def play_challenges(self, day):
        if self.kind.fights < 10:
            return
        eager = self.kind.fights >= 30
        for _ in range(self.par(50338) if eager else day % 2):
            if self.uses("challenge") and self.rank_max >= self.par(55) and self.spend(GOLD, self.par(56), "challenge"):
                self.open_chest(19100 + self.play_run(self.par(59), self.par(60), self.skill()), "challenge")
        if self.uses("challenge") and self.rank_max >= self.par(67) and eager and day % 3 == 1 and \
                self.stock[GOLD] > 5 * self.par(68) and self.spend(GOLD, self.par(68), "challenge"):
            self.open_chest(19200 + self.play_run(self.par(71), self.par(72), self.skill()), "challenge")
        if self.uses("timed modes") and self.rank_max >= self.par(94) and day % self.par(50325) == 0:
            self.play_timed_mode(1 + day // self.par(50325) % 3, 2 if eager else 1)

    def play_timed_mode(self, mode, runs):
        won = 0
        for run in range(runs):
            if run and (won >= self.par(50336) or not self.spend(GEM, self.par(50324), "timed modes")):
                break
            won += self.play_run(self.par(50323), self.par(50336) - won, self.skill())
        chest = 2
        for row in self.tables["events_mobile"].values():
            if row["type"] == mode and row["victory"] <= won:
                item = row["item_id"] + (10100 if row["reward_type"] == chest else 0)
                self.receive(item, row["number"], "timed modes")
