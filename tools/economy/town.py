"""What comes beside fights: the day's and the week's gifts, the guild, the mine, the roads."""
from belongings import Belongings
from fights import MINUTES
from tables import CARDS, COIN, COPPER, GEM, GOLD, GOLDEN, TOKEN, Known, goods, numbers, worth


class Town(Belongings):
    def __init__(self, *given):
        super().__init__(*given)
        self.free_at = self.favour_at = self.box_at = self.mine_at = self.tasks_at = self.expeditions_at = 0
        self.mine = self.expedition_level = 1
        self.mines = [row for _, row in sorted(self.t["goldcar_mobile"].items())]
        self.expedition_exp, self.expeditions, self.running = 0, [], []
        self.claimed, self.season_bought = set(), -1

    def collect(self, now):
        """What has gathered since he looked last."""
        if self.has("free chests"):
            self.free_at = self.baskets(self.free_at, now, self.par(50112), "free chests")
        if now < self.subscribed_until:
            self.favour_at = self.baskets(self.favour_at, now, self.par(11001) * 60, "favours")
        if self.has("mine") and self.rank_max >= self.par(40004):
            row = self.mines[self.mine - 1]
            self.get(GOLD, min(row["max"], row["value"] * (now - self.mine_at) // 60), "mine")
            self.mine_at = now
        if self.has("expeditions") and self.rank_max >= self.par(90):
            self.explore(now)

    def baskets(self, at, now, wait, source):
        """Opens those that have waited; returns when the next one comes."""
        ready = 0
        while at <= now and ready < self.par(50113):
            ready += 1
            at = max(at, now - wait) + wait
            self.open(10101, source)
        return max(at, now) if ready else at

    def dig(self):
        """Makes the mine larger where that pays within 40 days."""
        if not self.has("mine") or self.rank_max < self.par(40004) or self.mine >= len(self.mines):
            return
        row, after = self.mines[self.mine - 1], self.mines[self.mine]
        a_day = lambda level: min(24 * level["value"], len(self.kind.sessions) * level["max"])
        gain = a_day(after) - a_day(row)
        if gain > 0 and row["cost_gold"] / gain < 40 and min(self.runes.values()) >= row["cost_stone"] and \
                self.pay(GOLD, row["cost_gold"], "mine"):
            self.pay_runes(self.runes, row["cost_stone"], "mine")
            self.mine += 1

    # ---- expeditions

    def explore(self, now):
        for _, road in [one for one in self.running if one[0] <= now]:
            self.come_back(road)
        self.running = [one for one in self.running if one[0] > now]
        if now >= self.expeditions_at:
            self.expeditions_at = now + self.par(50304) * 60
            self.expeditions = self.draw_expeditions()
        fighters = self.team()
        at_home = [sorted((self.power[h][self.level[h] - 1] for h in heroes if h not in fighters), reverse=True)
                   for heroes in self.owned.values()]
        teams = [sum(team) for team in zip(*at_home)][len(self.running):]
        for road in sorted(self.expeditions, key=lambda row: -row["star"]):
            able = [power for power in teams if power >= road["power"]]
            if able:
                teams.remove(min(able))
                self.expeditions.remove(road)
                self.running.append((now + road["time"] * 60, road))

    def come_back(self, road):
        self.total["expeditions"] += 1
        self.get(road["type"], road["number"], "expeditions")
        level = self.t["expeditionlevelup_mobile"][self.expedition_level]
        if road["star"] >= level["levelupType"]:
            self.expedition_exp += 1
        if level["levelupNumber"] and self.expedition_exp >= level["levelupNumber"]:
            self.expedition_level, self.expedition_exp = self.expedition_level + 1, 0

    def draw_expeditions(self):
        level, drawn = self.t["expeditionlevelup_mobile"][self.expedition_level], []
        stars = range(1, 7)
        for _ in range(level["taskNumber"] - len(self.running)):
            star = self.dice.choices(stars, [level["weight%d" % one] for one in stars])[0]
            able = [row for row in self.t["expeditionreward_mobile"].values() if row["star"] == star]
            drawn.append(self.dice.choices(able, [row["refreshWeight"] for row in able])[0])
        return drawn

    # ---- each day

    def rune_box(self, now):
        """Wakes the box with what no hero of the team needs."""
        if not self.has("rune box") or now < self.box_at:
            return
        need = {self.colour[h]: self.cost[h][self.level[h] - 1][2] if self.level[h] < 21 else 0 for h in self.team()}
        spare = min(self.runes[colour] - need[colour] for colour in need)
        full = min(self.runes.values()) >= self.bases[self.base - 1]["stone_max"] * .8
        paid, more = self.par(50401), self.par(50402)
        if spare < paid and not full:
            return
        material = steps = 0
        while material < 2 and steps < self.par(50403) and (spare >= paid + more or full):
            steps, paid = steps + 1, paid + more
            material = 2 if self.dice.random() * 100 < self.par(50404) else material + 1
        self.pay_runes(self.runes, min(paid, min(self.runes.values())), "rune box")
        self.box_at = now + self.par(50405) * 60
        self.total["boxes today"] += 1
        self.open(numbers(self.ranks[self.rank - 1]["preview_chest"])[material], "rune box")

    def tasks(self, now):
        """Three at a time, done after a few fights."""
        if not self.has("tasks") or now < self.tasks_at or self.rank_max < 2 or self.total["fights to the tasks"] > 0:
            return
        if self.total["tasks taken"]:
            for sign in (1, 2, 3):
                self.get_all(goods(self.t["task_gifts"][self.league() * 10 + sign]), "tasks")
            self.open(self.ranks[self.rank - 1]["task_chest"], "tasks")
            self.tasks_at = now + self.par(50302) * 60
            self.total["tasks taken"] = 0
            return
        self.total["tasks taken"] = 1
        self.total["fights to the tasks"] = self.dice.choice((3, 4, 5, 6))

    def activity(self):
        """At the end of a day: the points that a player like this one makes."""
        today = self.total
        done = Known({
            1: today["fights today"] >= 3, 2: today["wins today"] >= 2, 3: today["levels today"] > 0,
            4: today["boxes today"] > 0, 5: self.has("wheel"), 6: self.has("expeditions"), 7: self.has("mine"),
            8: self.has("guild cards"), 9: self.has("guild cards"), 10: today["golden tickets today"] > 0,
            11: today["wins today"] >= 9
        }, "daily task {} is new, so say who does it in Town.activity, tools/economy/town.py")
        points = sum(row["point"] for number, row in self.t["activitytask_mobile"].items()
                     if self.rank_max >= row["limit"] and done[number])
        for row in self.t["activitygift_mobile"].values():
            if self.has("activity") and points >= row["value"]:
                self.get(row["item_id"], row["item_sum"], "activity")

    def achievements(self):
        bought_levels = 99
        reached = Known({
            1: self.total["wins"], 2: self.rank_max, 3: len(self.level), 4: max(self.level.values()),
            5: self.total["chests"], 6: min(15, 5 + self.total["fights"] // 40), 7: self.total["fights"] * 4,
            8: self.total["cards given"], 9: self.total["expeditions"],
            bought_levels: self.base if self.total["bought 30013"] else 0
        }, "achievements of type {} are new, so say how far one is in Town.achievements, tools/economy/town.py")
        for number, row in self.t["achievement_mobile"].items():
            if reached[row["type"]] >= row["sum"] and self.is_first("achievement", number) and self.has("achievements"):
                self.get(GEM, row["award"], "shop" if row["type"] == bought_levels else "achievements")
        for number, row in self.t["gloryroad_mobile"].items():
            if self.cups >= row["value"] and self.is_first("road", number) and self.has("cup road"):
                self.get(row["item_id"], row["item_sum"], "cup road")

    def is_first(self, *what):
        """Whether it is taken for the first time."""
        if what in self.claimed:
            return False
        self.claimed.add(what)
        return True

    def turn_wheel(self, kind):
        slots = [row for row in self.t["wheel"].values() if row["wheel"] == kind]
        slot = self.dice.choices(slots, [row["share"] for row in slots])[0]
        self.get(slot["item"], slot["item_sum"], "wheel")
        self.total["golden tickets today"] += kind == 2

    def wheels(self, now):
        if not self.has("wheel") or self.rank_max < 3:
            return
        for _ in range(self.par(50312) + (self.par(11007) if now < self.subscribed_until else 0)):
            self.turn_wheel(1)
        for ticket, kind in ((COPPER, 1), (GOLDEN, 2)):
            while self.pay(ticket, 1, "wheel"):
                self.turn_wheel(kind)

    def watch(self):
        """Videos. The rest of them doubles the gold of won fights."""
        if not self.has("adverts"):
            return
        free_chest, empty_mine = 1, 2
        for advert in (free_chest, empty_mine)[:self.kind.adverts // 2]:
            for _ in range(min(self.t["adverts"][advert]["views"], self.kind.adverts // 3)):
                self.total["adverts today"] += 1
                if advert == free_chest:
                    self.open(10101, "adverts")
                elif self.rank_max >= self.par(40004):
                    self.get(GOLD, 2 * self.mines[self.mine - 1]["value"], "adverts")

    # ---- the guild

    def guild(self, day):
        if self.rank_max < self.par(40004):
            return
        if self.has("guild cards"):
            self.give_cards()
            self.ask_for_cards()
            if day % 7 == 6:
                for row in self.t["gift_tiers"].values():
                    if self.total["score"] >= row["score"]:
                        self.get_all(goods(row), "guild cards")
                self.total["score"] = 0
        if self.has("team battle") and day % 3 == 2:
            self.team_battle()
        if self.has("guild shop"):
            self.shop_of_guild(day)

    def give_cards(self):
        points = 0
        for hero in sorted((h for h in self.level if self.quality[h] < 3), key=lambda h: -self.cards[h]):
            rare = self.quality[hero] == 2
            price, gold = (5, self.par(50310)) if rare else (2, self.par(50309))
            while points + price <= self.par(50328) and self.cards[hero] > 3 * price:
                self.cards[hero] -= 1
                points += price
                self.total["cards given"] += 1
                self.total["score"] += 3 if rare else 1
                self.out[CARDS + self.quality[hero], "guild cards"] += 1
                self.get(GOLD, gold, "guild cards")
        self.get(COIN, points, "guild cards")

    def ask_for_cards(self):
        """For whoever lacks the least."""
        asked = [h for h in self.team() if self.quality[h] < 3 and self.level[h] < 21] or [min(self.level)]
        lacks = {h: self.cost[h][self.level[h] - 1][0] - self.cards[h] for h in asked if self.level[h] < 21}
        nearest = min(asked, key=lambda h: lacks.get(h, 0) if lacks.get(h, 0) > 0 else 9999)
        for _ in range(min(3, len(self.kind.sessions))):
            self.get_card(nearest, 5, "guild cards")

    def team_battle(self):
        fights = self.kind.guild_fights * 3
        wins = sum(self.dice.random() < .5 for _ in range(fights))
        self.minutes += MINUTES * fights
        percent = wins * 10 + (fights - wins) * 4
        for row in self.t["team_battle"].values():
            reached = {1: percent, 2: 300 if percent else 0}.get(row["kind"], 0)
            if reached and reached >= row["reached"]:
                self.get_all(goods(row), "team battle")

    def shop_of_guild(self, day):
        bargain = lambda row: -worth(self.t, goods(row)) / row["cost"]
        monthly = 2
        for number, row in sorted(self.t["guild_shop"].items(), key=lambda one: bargain(one[1])):
            limit, bought = row["limit"] * (1 if row["period"] == monthly else 30), "guild shop %d" % number
            if row["currency"] in (COIN, TOKEN) and self.total[bought] < limit * (1 + day // 30) and \
                    self.pay(row["currency"], row["cost"], "guild shop"):
                self.total[bought] += 1
                self.get_all(goods(row), "guild shop")

    # ---- season and week

    def season(self, day):
        length = self.par(50326)
        if day % length == 0 and day:
            self.total["season wins"] = 0
            self.claimed = {one for one in self.claimed if one[0] != "season"}
        if self.rank_max < self.par(50327):
            return
        if "pass" in self.kind.buys and self.season_bought != day // length:
            self.season_bought = day // length
            self.buy(30001)
        has_pass = self.season_bought == day // length
        for number, row in self.t["season"].items():
            if self.total["season wins"] < row["wins"] or day % length + 1 < row["day"]:
                continue
            if self.has("season") and self.is_first("season", number, "free"):
                self.get_all(goods(row, "free_item", "free_sum"), "season")
            if has_pass and self.is_first("season", number, "pass"):
                self.get_all(goods(row, "pass_item", "pass_sum"), "shop")

    def week(self, day):
        if not self.has("week ranking") or day % 7 != 6 or self.rank_max < self.par(41):
            return
        place = self.kind.place + self.dice.randint(-3, 3)
        for row in self.t["week_ranking"].values():
            if row["league"] == self.league() and row["from"] <= place <= row["to"]:
                self.get_all(goods(row), "week ranking")
