"""What a player owns, and how it comes and goes."""
import random
from collections import defaultdict

from tables import CARDS, GEM, GOLD, KEY, RUNE_COLOUR, RUNES, goods, is_chest, is_worn, numbers

MOST_LEVEL = 21
LEAGUE_CHESTS = (10121, 10201, 10211, 10221)
CARD_WORTH = (0, 20, 80, 400)  # in gold, by quality


class Belongings:
    def __init__(self, tables, kind, without, seed):
        self.t, self.kind, self.without, self.dice = tables, kind, set(without), random.Random(seed)
        self.par = tables.par
        self.heroes = tables["hero_mobile"]
        self.quality = {hero: row["quality"] for hero, row in self.heroes.items()}
        self.colour = {hero: row["colour"] for hero, row in self.heroes.items()}
        self.opens = {hero: row["limit_rank"] for hero, row in self.heroes.items()}
        self.power = {hero: numbers(row["power_add"]) for hero, row in self.heroes.items()}
        # By level: cards, gold, runes, and the experience that it brings.
        steps = {hero: tables["levelupcost_mobile"][hero] for hero in self.heroes}
        self.cost = {hero: [(*numbers(row["level%d" % n]), row["exp%d" % n]) for n in range(1, MOST_LEVEL)]
                     for hero, row in steps.items()}
        self.ranks = [row for _, row in sorted(tables["rank_mobile"].items())]
        self.bases = [row for _, row in sorted(tables["base_mobile"].items())]

        self.stock = defaultdict(int, {GOLD: self.par(50201), GEM: self.par(50202), KEY: self.par(50205)})
        self.runes = dict.fromkeys((1, 2, 3, 4), self.par(50203))
        self.level, self.cards = {}, defaultdict(int)
        self.owned = {colour: [] for colour in (1, 2, 3, 4)}
        for colour in self.owned:
            first = min(h for h in self.heroes if self.colour[h] == colour and self.opens[h] == 1)
            self.own(first)
            self.cards[first] = self.par(50204)
        self.rank = self.rank_max = self.base = 1
        self.exp = 0
        self.total = defaultdict(int)  # of whatever he does; what ends in "today" begins anew each day
        self.into, self.out = defaultdict(float), defaultdict(float)  # by (item, source) and (item, sink)

    def has(self, source):
        return source not in self.without

    def get(self, item, count, source):
        """As the server rewards: bundles, cards of any hero and chests are opened."""
        if count <= 0:
            return
        if item in RUNE_COLOUR or item == RUNES:
            self.get_runes([RUNE_COLOUR[item]] if item in RUNE_COLOUR else [1, 2, 3, 4], count, source)
        elif CARDS < item <= CARDS + 3:
            quality = open_now = item - CARDS
            while open_now > 1 and not self.open_heroes(open_now):
                open_now -= 1
            self.get_cards(open_now, count * CARD_WORTH[quality] // CARD_WORTH[open_now], source)
        elif is_chest(item):
            # In the server's tables one of the first league stands for that of the player's own.
            own = item + self.league() - 1 if item in LEAGUE_CHESTS else item
            for _ in range(count):
                self.open(own, source)
        elif item in self.heroes:
            self.get_card(item, count, source)
        elif item == 1:
            self.learn(count)
        elif not is_worn(item):
            self.stock[item] += count
            self.into[item, source] += count

    def get_all(self, things, source):
        for item, count in things:
            self.get(item, count, source)

    def get_runes(self, colours, count, source):
        room = self.bases[self.base - 1]["stone_max"]
        for place, colour in enumerate(colours):
            share = count // len(colours) + (place < count % len(colours))
            kept = max(0, min(share, room - self.runes[colour])) if source == "fights" else share
            self.runes[colour] += kept
            self.into[RUNES, source] += kept

    def own(self, hero):
        if hero not in self.level:
            self.level[hero] = 1
            self.owned[self.colour[hero]].append(hero)

    def get_card(self, hero, count, source):
        self.into[CARDS + self.quality[hero], source] += count
        self.own(hero)
        self.cards[hero] += count

    def open_heroes(self, quality):
        return [h for h in self.heroes if self.quality[h] == quality and self.opens[h] <= self.rank_max]

    def get_cards(self, quality, count, source):
        if not count:
            return
        able = self.open_heroes(quality)
        while quality > 1 and not able:
            quality -= 1
            able = self.open_heroes(quality)
        kinds = min(len(able), count, 3 if quality == 1 else 1)
        for place, hero in enumerate(self.dice.sample(able, kinds)):
            self.get_card(hero, count // kinds + (place < count % kinds), source)

    def open(self, chest, source):
        row = self.t["chest_mobile"][chest]
        self.total["chests"] += 1
        gold = self.dice.randint(row["gold_min"], max(row["gold_min"], row["gold_max"]))
        self.get(GOLD, int(gold * (1 + self.talent(2))), source)
        self.get(GEM, row["gem"], source)
        self.get(RUNES, row["stone"], source)
        self.get_cards(1, row["sum"] - row["contain_q2"] - row["contain_q3"], source)
        self.get_cards(2, row["contain_q2"], source)
        self.get_cards(3, row["contain_q3"], source)
        self.get_all(goods(row), source)

    def pay(self, item, count, sink):
        if self.stock[item] < count:
            return False
        self.stock[item] -= count
        self.out[item, sink] += count
        return True

    def pay_runes(self, colours, count, sink):
        for colour in colours:
            self.runes[colour] -= count
            self.out[RUNES, sink] += count

    # ---- how far he is

    def talent(self, effect):
        """Everybody learns the page of riches from the left: gold from fights, gold in chests, cheaper levels."""
        points, share = self.base * self.par(50319), 0
        for talent in (60031, 60021, 60011):
            row = self.t["talent_mobile"][talent]
            learnt = min(row["maxlevel"], points // row["condition2"])
            points -= learnt * row["condition2"]
            if row["effect"] == effect and learnt:
                share = numbers(row["effect_value"])[learnt - 1] / 100
        return share

    def learn(self, exp):
        self.exp += exp
        while self.bases[self.base - 1]["exp"] and self.exp >= self.bases[self.base - 1]["exp"]:
            self.exp -= self.bases[self.base - 1]["exp"]
            self.base += 1

    def league(self):
        return self.ranks[self.rank - 1]["group"]

    def strength(self, hero):
        """His level, in steps of a general hero."""
        return self.level[hero] + self.quality[hero] - 1

    def team(self):
        return [max(heroes, key=self.strength) for heroes in self.owned.values()]

    def team_level(self):
        return sum(self.strength(hero) for hero in self.team()) / 4
