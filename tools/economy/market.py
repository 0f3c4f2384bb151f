"""The simulated player's purchases, for money, gems and gold, and level-ups of their heroes."""
from belongings import MAX_HERO_LEVEL, Belongings
from tables import CARDS, GEM, GOLD, gold_value, items_in

DAY = 1440  # minutes
GEMS = 2  # in the column `currency`


class Market(Belongings):
    def __init__(self, *given):
        super().__init__(*given)
        self.piggy_level = 1
        self.level_up_days, self.stronger_team_days = [], []  # days on which this happened
        self.minutes_to_level_up = None  # minutes of play until the first one

    def buy_package(self, shop):
        """Buys an offer of the shop for money."""
        self.counts["bought %d" % shop] += 1
        package = self.tables["packages"].get(shop)
        row = self.tables["shop_mobile"][shop]
        self.receive_all(items_in(package) if package else items_in(row, "item_id"), "shop")

    def buy_for_money(self, day, now):
        if "packages" not in self.kind.buys:
            return
        if day == 2:
            self.buy_package(30002)
            self.buy_package(30013)
        first = self.tables["packages"][30002]
        if 2 < day <= 2 + first["days"]:
            self.receive_all(items_in(first, "day_item", "day_sum"), "shop")
        if day % 30 == 3:
            self.buy_package(30010)
            self.subscribed_until = now + self.par(11008) * DAY
        if day % 7 == 4:
            for shop in (30009, 30011, 20003):
                self.buy_package(shop)

    def buy_for_gems(self, day):
        """Buys the best value first, and keeps a reserve of gems."""
        if not self.uses("shop"):
            return
        shop = self.tables["shop_mobile"]
        piggy = self.tables["piggy_bank"][min(self.piggy_level, len(self.tables["piggy_bank"]))]
        if self.counts["piggy bank"] >= piggy["full"] and self.spend(GEM, piggy["cost"], "piggy bank"):
            self.counts["piggy bank"], self.piggy_level = 0, self.piggy_level + 1
            self.receive_all(items_in(piggy), "shop")
        if self.rank_max >= 3 and self.stock[GEM] > 60 and self.spend(GEM, shop[10112]["cost"], "fortune chest"):
            self.open_chest(10108, "shop")
        if day % 7 == 5:
            best_value_first = lambda row: -gold_value(self.tables, items_in(row)) / row["cost"]
            for row in sorted(self.tables["week_packages"].values(), key=best_value_first):
                if row["currency"] == GEMS and self.stock[GEM] > 100 and self.spend(GEM, row["cost"], "week packages"):
                    self.receive_all(items_in(row), "shop")
        while self.stock[GEM] > 1000:
            if self.stock[GOLD] > 30000:
                self.spend(GEM, shop[10103]["cost"], "chests")
                self.open_chest(10107, "shop")
            else:
                self.spend(GEM, shop[10003]["cost"], "gold packs")
                self.receive(GOLD, shop[10003]["item_sum"], "shop")

    def buy_cards(self):
        """Buys missing cards from the day's three offers, if the gold for that hero's next level remains."""
        if not self.uses("shop"):
            return
        for place in (1, 2, 3):
            if self.rank_max < self.par(10003 + place):
                continue
            shares = [self.tables["card_offers"][quality]["share%d" % place] for quality in (1, 2, 3)]
            quality = self.rng.choices((1, 2, 3), shares)[0]
            available = self.available_heroes(quality)
            if available:
                self.buy_cards_of(self.rng.choice(available), self.tables["card_offers"][quality])

    def buy_cards_of(self, hero, offer):
        for _ in range(offer["limit"]):
            level = self.hero_levels.get(hero, 1)
            cards, gold = self.level_costs[hero][level - 1][:2] if level < MAX_HERO_LEVEL else (0, 0)
            lacks = hero not in self.hero_levels or self.cards[hero] < cards
            if not lacks or self.stock[GOLD] < gold + 2 * offer["cost"] or not self.spend(GOLD, offer["cost"], "cards"):
                return
            self.receive_cards_of(hero, offer["count"], "shop")

    # ---- heroes

    def level_up_heroes(self, day):
        """Levels up heroes of the team first, and others if that is cheap compared with the team's next level."""
        while next_one := self.next_level_up():
            hero, cards, gold, runes, exp = next_one
            before = self.team_level()
            self.spend(GOLD, gold, "heroes")
            self.cards[hero] -= cards
            self.spent[CARDS + self.quality[hero], "heroes"] += cards
            self.spend_runes([self.colour[hero]], runes, "heroes")
            self.gain_experience(exp)
            self.hero_levels[hero] += 1
            self.counts["level-ups today"] += 1
            self.level_up_days.append(day)
            if self.minutes_to_level_up is None:
                self.minutes_to_level_up = self.minutes
            if self.team_level() > before:
                self.stronger_team_days.append(day)

    def next_level_up(self):
        team, cheaper = self.team(), 1 - self.talent_bonus(3)
        price = lambda hero: int(self.level_costs[hero][self.hero_levels[hero] - 1][1] * cheaper)
        saving = min((price(h) for h in team if self.hero_levels[h] < MAX_HERO_LEVEL and
                      self.cards[h] >= self.level_costs[h][self.hero_levels[h] - 1][0]), default=0)
        best = None
        for hero, level in self.hero_levels.items():
            if level >= MAX_HERO_LEVEL:
                continue
            cards, _, runes, exp = self.level_costs[hero][level - 1]
            gold = price(hero)
            if self.cards[hero] < cards or self.runes[self.colour[hero]] < runes or self.stock[GOLD] < gold:
                continue
            # A hero who would become as strong as the team's hero of this colour counts as one of the team.
            in_team = hero in team or self.strength(hero) + 1 >= self.strength(team[self.colour[hero] - 1])
            if not in_team and gold > max(.15 * saving, .6 * (self.stock[GOLD] - saving)):
                continue
            if best is None or (in_team, -gold) > best[0]:
                best = ((in_team, -gold), (hero, cards, gold, runes, exp))
        return best and best[1]
