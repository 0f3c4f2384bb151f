"""The simulated player's income outside fights: daily and weekly gifts, guild, mine, expeditions, season."""
from belongings import Belongings
from fights import MINUTES
from tables import CARDS, COIN, COPPER, GEM, GOLD, GOLDEN, TOKEN, RequiredEntries, gold_value, items_in, numbers

# Roughly how much one fight adds to each target of task_mobile.
TARGETS_PER_FIGHT = RequiredEntries(
    {1: .6, 2: 1, 4: .4, 5: 1, 6: 2, 7: 3, 8: 5, 9: 100, 11: 3, 12: 3, 13: 3, 14: 3, 15: 200, 16: .6, 17: .5, 18: 1},
    "task target {} is new: add to TARGETS_PER_FIGHT, tools/economy/features.py, how much of it a fight brings")


class Features(Belongings):
    def __init__(self, *given):
        super().__init__(*given)
        # All times are minutes since the first day began.
        self.next_free_chest = self.next_benefit_chest = self.next_rune_box = self.next_tasks = 0
        self.next_expeditions = self.mine_emptied_at = 0
        self.mine_level = self.expedition_level = 1
        self.mine_table = [row for _, row in sorted(self.tables["goldcar_mobile"].items())]
        self.expedition_exp, self.offered_expeditions, self.running_expeditions = 0, [], []  # running: (end, row)
        self.claimed, self.pass_season, self.tasks = set(), -1, []

    def collect_income(self, now):
        """Collects what became available since the last session."""
        if self.uses("free chests"):
            self.next_free_chest = self.open_free_chests(self.next_free_chest, now, self.par(50112), "free chests")
        if now < self.subscribed_until:
            wait = self.par(11001) * 60
            self.next_benefit_chest = self.open_free_chests(self.next_benefit_chest, now, wait, "benefits")
        if self.uses("mine") and self.rank_max >= self.par(40004):
            row = self.mine_table[self.mine_level - 1]
            self.receive(GOLD, min(row["max"], row["value"] * (now - self.mine_emptied_at) // 60), "mine")
            self.counts["mine emptied today"] += 1
            self.mine_emptied_at = now
        if self.uses("expeditions") and self.rank_max >= self.par(90):
            self.manage_expeditions(now)

    def open_free_chests(self, next_chest, now, wait, source):
        """Opens the free chests that are ready by now, and returns when the next one will be."""
        opened = 0
        while next_chest <= now and opened < self.par(50113):
            opened += 1
            next_chest = max(next_chest, now - wait) + wait
            self.open_chest(10101, source)
        return max(next_chest, now) if opened else next_chest

    def upgrade_mine(self):
        """Levels the mine up if that pays off within 40 days."""
        if not self.uses("mine") or self.rank_max < self.par(40004) or self.mine_level >= len(self.mine_table):
            return
        row, after = self.mine_table[self.mine_level - 1], self.mine_table[self.mine_level]
        gold_a_day = lambda level: min(24 * level["value"], len(self.kind.sessions) * level["max"])
        gain = gold_a_day(after) - gold_a_day(row)
        if gain > 0 and row["cost_gold"] / gain < 40 and min(self.runes.values()) >= row["cost_stone"] and \
                self.spend(GOLD, row["cost_gold"], "mine"):
            self.spend_runes(self.runes, row["cost_stone"], "mine")
            self.mine_level += 1

    # ---- expeditions

    def manage_expeditions(self, now):
        for _, expedition in [trip for trip in self.running_expeditions if trip[0] <= now]:
            self.finish_expedition(expedition)
        self.running_expeditions = [trip for trip in self.running_expeditions if trip[0] > now]
        if now >= self.next_expeditions:
            self.next_expeditions = now + self.par(50304) * 60
            self.offered_expeditions = self.draw_expeditions()
        fighters = self.team()
        at_home = [sorted((self.power[h][self.hero_levels[h] - 1] for h in heroes if h not in fighters), reverse=True)
                   for heroes in self.heroes_by_colour.values()]
        teams = [sum(team) for team in zip(*at_home)][len(self.running_expeditions):]
        for expedition in sorted(self.offered_expeditions, key=lambda row: -row["star"]):
            available = [power for power in teams if power >= expedition["power"]]
            if available:
                teams.remove(min(available))
                self.offered_expeditions.remove(expedition)
                self.running_expeditions.append((now + expedition["time"] * 60, expedition))
                self.counts["expeditions sent today"] += 1

    def finish_expedition(self, expedition):
        self.counts["expeditions"] += 1
        self.receive(expedition["type"], expedition["number"], "expeditions")
        level = self.tables["expeditionlevelup_mobile"][self.expedition_level]
        if expedition["star"] >= level["levelupType"]:
            self.expedition_exp += 1
        if level["levelupNumber"] and self.expedition_exp >= level["levelupNumber"]:
            self.expedition_level, self.expedition_exp = self.expedition_level + 1, 0

    def draw_expeditions(self):
        level, drawn = self.tables["expeditionlevelup_mobile"][self.expedition_level], []
        stars = range(1, 7)
        for _ in range(level["taskNumber"] - len(self.running_expeditions)):
            star = self.rng.choices(stars, [level["weight%d" % one] for one in stars])[0]
            available = [row for row in self.tables["expeditionreward_mobile"].values() if row["star"] == star]
            drawn.append(self.rng.choices(available, [row["refreshWeight"] for row in available])[0])
        return drawn

    # ---- daily features

    def use_rune_box(self, now):
        """Spends the runes on the rune box that no hero of the team needs."""
        if not self.uses("rune box") or now < self.next_rune_box:
            return
        need = {self.colour[h]: self.level_costs[h][self.hero_levels[h] - 1][2] if self.hero_levels[h] < 21 else 0
                for h in self.team()}
        spare = min(self.runes[colour] - need[colour] for colour in need)
        full = min(self.runes.values()) >= self.player_level_row()["stone_max"] * .8
        paid, more = self.par(50401), self.par(50402)
        if spare < paid and not full:
            return
        material = steps = 0
        while material < 2 and steps < self.par(50403) and (spare >= paid + more or full):
            steps, paid = steps + 1, paid + more
            material = 2 if self.rng.random() * 100 < self.par(50404) else material + 1
        self.spend_runes(self.runes, min(paid, min(self.runes.values())), "rune box")
        self.next_rune_box = now + self.par(50405) * 60
        self.counts["boxes today"] += 1
        self.open_chest(numbers(self.ranks[self.rank - 1]["preview_chest"])[material], "rune box")

    def do_tasks(self, now):
        """Accepts new tasks, or claims their rewards a few fights later."""
        if not self.uses("tasks") or now < self.next_tasks or self.rank_max < 2:
            return
        if self.counts["fights until tasks are done"] > 0:
            return
        if self.tasks:
            for task in self.tasks:
                self.receive_all(items_in(self.tables["task_gifts"][self.league() * 10 + task["type"]]), "tasks")
            self.open_chest(self.ranks[self.rank - 1]["task_chest"], "tasks")
            self.next_tasks = now + self.par(50302) * 60
            self.tasks = []
            return
        count = self.par(50301) + (self.par(11009) if now < self.subscribed_until else 0)
        self.tasks = [self.rng.choice([row for row in self.tables["task_mobile"].values() if row["type"] == n % 3 + 1])
                      for n in range(count)]
        self.counts["fights until tasks are done"] = max(
            row["sum"] / TARGETS_PER_FIGHT[row["target"]] for row in self.tasks)

    def claim_activity_gifts(self):
        """Claims the activity gifts for the daily tasks that this player has completed."""
        counted = RequiredEntries({
            1: "fights", 2: "wins", 3: "level-ups", 4: "boxes", 5: "copper spins", 6: "expeditions sent",
            7: "mine emptied", 8: "cards given", 9: "cards requested", 10: "golden spins", 11: "longest streak"
        }, "daily task {} is new: add to Features.claim_activity_gifts, tools/economy/features.py, what it counts")
        points = sum(row["point"] for number, row in self.tables["activitytask_mobile"].items()
                     if self.rank_max >= row["limit"] and self.counts[counted[number] + " today"] >= row["sum"])
        for row in self.tables["activitygift_mobile"].values():
            if self.uses("activity") and points >= row["value"]:
                self.receive(row["item_id"], row["item_sum"], "activity")

    def claim_achievements(self):
        bought_levels = 99
        reached = RequiredEntries({
            1: self.counts["wins"], 2: self.rank_max, 3: len(self.hero_levels), 4: max(self.hero_levels.values()),
            5: self.counts["chests"], 6: min(15, 5 + self.counts["fights"] // 40), 7: self.counts["fights"] * 4,
            8: self.counts["cards given"], 9: self.counts["expeditions"],
            bought_levels: self.player_level if self.counts["bought 30013"] else 0
        }, "achievement type {} is new: add to Features.claim_achievements, tools/economy/features.py, how far a player is")
        for number, row in self.tables["achievement_mobile"].items():
            is_reached = reached[row["type"]] >= row["sum"]
            if is_reached and self.claim_once("achievement", number) and self.uses("achievements"):
                self.receive(GEM, row["award"], "shop" if row["type"] == bought_levels else "achievements")
        for number, row in self.tables["gloryroad_mobile"].items():
            if self.cups >= row["value"] and self.claim_once("road", number) and self.uses("cup road"):
                self.receive(row["item_id"], row["item_sum"], "cup road")

    def claim_once(self, *reward):
        """Returns true on the first call for this reward, and false afterwards."""
        if reward in self.claimed:
            return False
        self.claimed.add(reward)
        return True

    def spin_wheel(self, kind):
        slots = [row for row in self.tables["wheel"].values() if row["wheel"] == kind]
        slot = self.rng.choices(slots, [row["share"] for row in slots])[0]
        self.receive(slot["item"], slot["item_sum"], "wheel")
        self.counts["copper spins today" if kind == 1 else "golden spins today"] += 1

    def spin_wheels(self, now):
        if not self.uses("wheel") or self.rank_max < self.par(50322):
            return
        for _ in range(self.par(50312) + (self.par(11007) if now < self.subscribed_until else 0)):
            self.spin_wheel(1)
        for ticket, kind in ((COPPER, 1), (GOLDEN, 2)):
            while self.spend(ticket, 1, "wheel"):
                self.spin_wheel(kind)

    def watch_adverts(self):
        """Watches adverts for chests and gold. The remaining ones double the gold of won fights: see reward_win()."""
        if not self.uses("adverts"):
            return
        free_chest, empty_mine = 1, 2
        for advert in (free_chest, empty_mine)[:self.kind.adverts // 2]:
            for _ in range(min(self.tables["adverts"][advert]["views"], self.kind.adverts // 3)):
                self.counts["adverts today"] += 1
                if advert == free_chest:
                    self.open_chest(10101, "adverts")
                elif self.rank_max >= self.par(40004):
                    self.receive(GOLD, 2 * self.mine_table[self.mine_level - 1]["value"], "adverts")

    # ---- guild

    def use_guild(self, day):
        if self.rank_max < self.par(40004):
            return
        if self.uses("guild cards"):
            self.donate_cards()
            self.request_cards()
            if day % 7 == 6:
                for row in self.tables["gift_tiers"].values():
                    if self.counts["score"] >= row["score"]:
                        self.receive_all(items_in(row), "guild cards")
                self.counts["score"] = 0
        if self.uses("team battle") and day % 3 == 2:
            self.play_team_battle()
        if self.uses("guild shop"):
            self.buy_in_guild_shop(day)

    def donate_cards(self):
        points = 0
        for hero in sorted((h for h in self.hero_levels if self.quality[h] < 3), key=lambda h: -self.cards[h]):
            quality = self.quality[hero]
            price = self.par(50328) // self.par(40011 + quality)
            while points + price <= self.par(50328) and self.cards[hero] > 3 * price:
                self.cards[hero] -= 1
                points += price
                self.counts["cards given"] += 1
                self.counts["cards given today"] += 1
                self.counts["score"] += 1 if quality == 1 else 3
                self.spent[CARDS + quality, "guild cards"] += 1
                self.receive(GOLD, self.par(50308 + quality), "guild cards")
        self.receive(COIN, points, "guild cards")

    def request_cards(self):
        """Receives cards from the guild, for the hero of the team who needs the fewest for the next level."""
        heroes = [h for h in self.team() if self.quality[h] < 3 and self.hero_levels[h] < 21] or [min(self.hero_levels)]
        missing = {h: self.level_costs[h][self.hero_levels[h] - 1][0] - self.cards[h]
                   for h in heroes if self.hero_levels[h] < 21}
        nearest = min(heroes, key=lambda h: missing.get(h, 0) if missing.get(h, 0) > 0 else 9999)
        self.counts["cards requested today"] = min(24 // self.par(50308), len(self.kind.sessions))
        self.receive_cards_of(nearest, 5 * self.counts["cards requested today"], "guild cards")

    def play_team_battle(self):
        fights = self.kind.guild_fights * 3
        wins = sum(self.rng.random() < .5 for _ in range(fights))
        self.minutes += MINUTES * fights
        percent = wins * 10 + (fights - wins) * 4
        for row in self.tables["team_battle"].values():
            reached = {1: percent, 2: 300 if percent else 0}.get(row["kind"], 0)
            if reached and reached >= row["reached"]:
                self.receive_all(items_in(row), "team battle")

    def buy_in_guild_shop(self, day):
        best_value_first = lambda row: -gold_value(self.tables, items_in(row)) / row["cost"]
        monthly = 2
        for number, row in sorted(self.tables["guild_shop"].items(), key=lambda entry: best_value_first(entry[1])):
            limit, bought = row["limit"] * (1 if row["period"] == monthly else 30), "guild shop %d" % number
            if row["currency"] in (COIN, TOKEN) and self.counts[bought] < limit * (1 + day // 30) and \
                    self.spend(row["currency"], row["cost"], "guild shop"):
                self.counts[bought] += 1
                self.receive_all(items_in(row), "guild shop")

    # ---- season and weekly ranking

    def claim_season_rewards(self, day):
        length = self.par(50326)
        if day % length == 0 and day:
            self.counts["season wins"] = 0
            self.claimed = {reward for reward in self.claimed if reward[0] != "season"}
        if self.rank_max < self.par(50327):
            return
        if "pass" in self.kind.buys and self.pass_season != day // length:
            self.pass_season = day // length
            self.buy_package(30001)
        has_pass = self.pass_season == day // length
        for number, row in self.tables["season"].items():
            if self.counts["season wins"] < row["wins"] or day % length + 1 < row["day"]:
                continue
            if self.uses("season") and self.claim_once("season", number, "free"):
                self.receive_all(items_in(row, "free_item", "free_sum"), "season")
            if has_pass and self.claim_once("season", number, "pass"):
                self.receive_all(items_in(row, "pass_item", "pass_sum"), "shop")

    def claim_week_reward(self, day):
        if not self.uses("week ranking") or day % 7 != 6 or self.rank_max < self.par(41):
            return
        position = self.kind.week_position + self.rng.randint(-3, 3)
        for row in self.tables["week_ranking"].values():
            if row["league"] == self.league() and row["from"] <= position <= row["to"]:
                self.receive_all(items_in(row), "week ranking")
