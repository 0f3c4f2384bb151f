"""Base of the simulated player: what they own, receive and spend."""
import random
from collections import defaultdict

from tables import CARDS, GEM, GOLD, GOLD_VALUES, KEY, RUNE_COLOUR, RUNES, is_avatar, is_chest, items_in, numbers

MAX_HERO_LEVEL = 21
LEAGUE_CHESTS = (10121, 10201, 10211, 10221)  # for the first league; the ids of the others follow


class Belongings:
    def __init__(self, tables, kind, without, seed):
        self.tables, self.kind, self.without, self.rng = tables, kind, set(without), random.Random(seed)
        self.par = tables.par
        self.heroes = tables["hero_mobile"]
        self.quality = {hero: row["quality"] for hero, row in self.heroes.items()}
        self.colour = {hero: row["colour"] for hero, row in self.heroes.items()}
        self.unlock_rank = {hero: row["limit_rank"] for hero, row in self.heroes.items()}
        self.power = {hero: numbers(row["power_add"]) for hero, row in self.heroes.items()}
        # For each level-up: cards, gold and runes that it costs, and the experience that it gives.
        cost_rows = {hero: tables["levelupcost_mobile"][hero] for hero in self.heroes}
        self.level_costs = {hero: [(*numbers(row["level%d" % n]), row["exp%d" % n]) for n in range(1, MAX_HERO_LEVEL)]
                            for hero, row in cost_rows.items()}
        self.ranks = [row for _, row in sorted(tables["rank_mobile"].items())]
        self.player_level_table = [row for _, row in sorted(tables["base_mobile"].items())]

        self.stock = defaultdict(int, {GOLD: self.par(50201), GEM: self.par(50202), KEY: self.par(50205)})
        self.runes = dict.fromkeys((1, 2, 3, 4), self.par(50203))
        self.hero_levels, self.cards = {}, defaultdict(int)
        self.heroes_by_colour = {colour: [] for colour in (1, 2, 3, 4)}
        for colour in self.heroes_by_colour:
            first = min(h for h in self.heroes if self.colour[h] == colour and self.unlock_rank[h] == 1)
            self.unlock_hero(first)
            self.cards[first] = self.par(50204)
        self.rank = self.rank_max = self.player_level = 1
        self.exp = 0
        self.counts = defaultdict(int)  # such as "chests"; names that end in "today" are reset each day
        self.earned, self.spent = defaultdict(float), defaultdict(float)  # by (item, source) and by (item, use)

    def uses(self, source):
        return source not in self.without

    def receive(self, item, count, source):
        """Adds items as the server does: chests are opened, and general items become runes or cards of some heroes."""
        if count <= 0:
            return
        if item in RUNE_COLOUR or item == RUNES:
            self.receive_runes([RUNE_COLOUR[item]] if item in RUNE_COLOUR else [1, 2, 3, 4], count, source)
        elif CARDS < item <= CARDS + 3:
            available = item - CARDS
            while available > 1 and not self.available_heroes(available):
                available -= 1
            self.receive_random_cards(available, count * GOLD_VALUES[item] // GOLD_VALUES[CARDS + available], source)
        elif is_chest(item):
            # The server's tables name these chests of the first league, but give those of the player's league.
            chest = item + self.league() - 1 if item in LEAGUE_CHESTS else item
            for _ in range(count):
                self.open_chest(chest, source)
        elif item in self.heroes:
            self.receive_cards_of(item, count, source)
        elif item == 1:
            self.gain_experience(count)
        elif not is_avatar(item):
            self.stock[item] += count
            self.earned[item, source] += count

    def receive_all(self, items, source):
        for item, count in items:
            self.receive(item, count, source)

    def receive_runes(self, colours, count, source):
        room = self.player_level_row()["stone_max"]
        for index, colour in enumerate(colours):
            share = count // len(colours) + (index < count % len(colours))
            kept = max(0, min(share, room - self.runes[colour])) if source == "fights" else share
            self.runes[colour] += kept
            self.earned[RUNES, source] += kept

    def unlock_hero(self, hero):
        if hero not in self.hero_levels:
            self.hero_levels[hero] = 1
            self.heroes_by_colour[self.colour[hero]].append(hero)

    def receive_cards_of(self, hero, count, source):
        self.earned[CARDS + self.quality[hero], source] += count
        self.unlock_hero(hero)
        self.cards[hero] += count

    def available_heroes(self, quality):
        return [h for h in self.heroes if self.quality[h] == quality and self.unlock_rank[h] <= self.rank_max]

    def receive_random_cards(self, quality, count, source):
        if not count:
            return
        available = self.available_heroes(quality)
        while quality > 1 and not available:
            quality -= 1
            available = self.available_heroes(quality)
        hero_count = min(len(available), count, 3 if quality == 1 else 1)
        for index, hero in enumerate(self.rng.sample(available, hero_count)):
            self.receive_cards_of(hero, count // hero_count + (index < count % hero_count), source)

    def open_chest(self, chest, source):
        row = self.tables["chest_mobile"][chest]
        self.counts["chests"] += 1
        gold = self.rng.randint(row["gold_min"], max(row["gold_min"], row["gold_max"]))
        self.receive(GOLD, int(gold * (1 + self.talent_bonus(2))), source)
        self.receive(GEM, row["gem"], source)
        self.receive(RUNES, row["stone"], source)
        self.receive_random_cards(1, row["sum"] - row["contain_q2"] - row["contain_q3"], source)
        self.receive_random_cards(2, row["contain_q2"], source)
        self.receive_random_cards(3, row["contain_q3"], source)
        self.receive_all(items_in(row), source)

    def spend(self, item, count, use):
        """Returns false and spends nothing if the player has too little."""
        if self.stock[item] < count:
            return False
        self.stock[item] -= count
        self.spent[item, use] += count
        return True

    def spend_runes(self, colours, count, use):
        for colour in colours:
            self.runes[colour] -= count
            self.spent[RUNES, use] += count

    # ---- progress

    def talent_bonus(self, effect):
        """Returns the bonus of a talent, such as 0.1 for 10 %. Effects: 1 gold from fights, 2 gold in chests, 3 cheaper
        hero levels. All players are assumed to learn these talents first, in this order."""
        points, share = self.player_level * self.par(50319), 0
        for talent in (60031, 60021, 60011):
            row = self.tables["talent_mobile"][talent]
            learnt = min(row["maxlevel"], points // row["condition2"])
            points -= learnt * row["condition2"]
            if row["effect"] == effect and learnt:
                share = numbers(row["effect_value"])[learnt - 1] / 100
        return share

    def player_level_row(self):
        return self.player_level_table[self.player_level - 1]

    def gain_experience(self, exp):
        self.exp += exp
        while self.player_level_row()["exp"] and self.exp >= self.player_level_row()["exp"]:
            self.exp -= self.player_level_row()["exp"]
            self.player_level += 1

    def league(self):
        return self.ranks[self.rank - 1]["group"]

    def strength(self, hero):
        """Returns the level that a general hero needs to be as strong as this one."""
        return self.hero_levels[hero] + self.quality[hero] - 1

    def team(self):
        return [max(heroes, key=self.strength) for heroes in self.heroes_by_colour.values()]

    def team_level(self):
        return sum(self.strength(hero) for hero in self.team()) / 4
