"""What he buys, for money, gems and gold, and how his heroes grow by it."""
from belongings import MOST_LEVEL, Belongings
from tables import CARDS, GEM, GOLD, goods, worth

DAY = 1440  # minutes
GEMS = 2  # as a price


class Market(Belongings):
    def __init__(self, *given):
        super().__init__(*given)
        self.piggy_level = 1
        self.level_ups, self.team_ups = [], []  # days
        self.first_up = None  # minute of play

    def buy(self, shop):
        """A package for money."""
        self.total["bought %d" % shop] += 1
        package = self.t["packages"].get(shop)
        row = self.t["shop_mobile"][shop]
        self.get_all(goods(package) if package else goods(row, "item_id"), "shop")

    def shop_for_money(self, day, now):
        if "packages" not in self.kind.buys:
            return
        if day == 2:
            self.buy(30002)
            self.buy(30013)
        first = self.t["packages"][30002]
        if 2 < day <= 2 + first["days"]:
            self.get_all(goods(first, "day_item", "day_sum"), "shop")
        if day % 30 == 3:
            self.buy(30010)
            self.subscribed_until = now + 30 * DAY
        if day % 7 == 4:
            for shop in (30009, 30011, 20003):
                self.buy(shop)

    def shop_for_gems(self, day):
        """The best bargains first; each is limited, so none makes the others useless."""
        if not self.has("shop"):
            return
        shop = self.t["shop_mobile"]
        piggy = self.t["piggy_bank"][min(self.piggy_level, len(self.t["piggy_bank"]))]
        if self.total["piggy bank"] >= piggy["full"] and self.pay(GEM, piggy["cost"], "piggy bank"):
            self.total["piggy bank"], self.piggy_level = 0, self.piggy_level + 1
            self.get_all(goods(piggy), "shop")
        if self.rank_max >= 3 and self.stock[GEM] > 60 and self.pay(GEM, shop[10112]["cost"], "fortune chest"):
            self.open(10108, "shop")
        if day % 7 == 5:
            bargain = lambda row: -worth(self.t, goods(row)) / row["cost"]
            for row in sorted(self.t["week_packages"].values(), key=bargain):
                if row["currency"] == GEMS and self.stock[GEM] > 100 and self.pay(GEM, row["cost"], "week packages"):
                    self.get_all(goods(row), "shop")
        while self.stock[GEM] > 1000:
            if self.stock[GOLD] > 30000:
                self.pay(GEM, shop[10103]["cost"], "chests")
                self.open(10107, "shop")
            else:
                self.pay(GEM, shop[10003]["cost"], "gold packs")
                self.get(GOLD, shop[10003]["item_sum"], "shop")

    def buy_cards(self):
        """Three offers a day, as long as the gold for the hero's next level is left."""
        if not self.has("shop"):
            return
        for place in (1, 2, 3):
            if self.rank_max < self.par(10003 + place):
                continue
            shares = [self.t["card_offers"][quality]["share%d" % place] for quality in (1, 2, 3)]
            quality = self.dice.choices((1, 2, 3), shares)[0]
            able = self.open_heroes(quality)
            if able:
                self.buy_cards_of(self.dice.choice(able), self.t["card_offers"][quality])

    def buy_cards_of(self, hero, offer):
        for _ in range(offer["limit"]):
            level = self.level.get(hero, 1)
            cards, gold = self.cost[hero][level - 1][:2] if level < MOST_LEVEL else (0, 0)
            lacks = hero not in self.level or self.cards[hero] < cards
            if not lacks or self.stock[GOLD] < gold + 2 * offer["cost"] or not self.pay(GOLD, offer["cost"], "cards"):
                return
            self.get_card(hero, offer["count"], "shop")

    # ---- heroes

    def grow(self, day):
        """Heroes of the team first; others when their level costs little beside that."""
        while next_one := self.next_to_grow():
            hero, cards, gold, runes, exp = next_one
            before = self.team_level()
            self.pay(GOLD, gold, "heroes")
            self.cards[hero] -= cards
            self.out[CARDS + self.quality[hero], "heroes"] += cards
            self.pay_runes([self.colour[hero]], runes, "heroes")
            self.learn(exp)
            self.level[hero] += 1
            self.total["levels today"] += 1
            self.level_ups.append(day)
            if self.first_up is None:
                self.first_up = self.minutes
            if self.team_level() > before:
                self.team_ups.append(day)

    def next_to_grow(self):
        team, cheaper = self.team(), 1 - self.talent(3)
        price = lambda hero: int(self.cost[hero][self.level[hero] - 1][1] * cheaper)
        saving = min((price(h) for h in team if self.level[h] < MOST_LEVEL and
                      self.cards[h] >= self.cost[h][self.level[h] - 1][0]), default=0)
        best = None
        for hero, level in self.level.items():
            if level >= MOST_LEVEL:
                continue
            cards, _, runes, exp = self.cost[hero][level - 1]
            gold = price(hero)
            if self.cards[hero] < cards or self.runes[self.colour[hero]] < runes or self.stock[GOLD] < gold:
                continue
            # One who would be the best of his colour counts as one of the team.
            own = hero in team or self.strength(hero) + 1 >= self.strength(team[self.colour[hero] - 1])
            if not own and gold > max(.15 * saving, .6 * (self.stock[GOLD] - saving)):
                continue
            if best is None or (own, -gold) > best[0]:
                best = ((own, -gold), (hero, cards, gold, runes, exp))
        return best and best[1]
