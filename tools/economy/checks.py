"""What must hold: goals for players of each kind, and no way round a circle that makes rich."""
from average import Average
from player import TEN, THIRTY, Player
from tables import GEM, Known, goods, worth

HALF_YEAR = 180


def goals(tables, kinds, players):
    """Each with its value, the least and the most."""
    two, ten, thirty, _, buyer = kinds
    longer = Average(tables, TEN, players, days=400)
    as_strong = lambda other: other.first_day(lambda day: other.at(day, "team") >= ten.at(HALF_YEAR, "team"))
    shares = ten.income(7, HALF_YEAR)
    heroes = len(tables["hero_mobile"])
    gems_a_day = sum(ten.flow("into", GEM, 90, HALF_YEAR).values())
    yield "first hero level-up, minutes", max(player.first_up or player.minutes for player in ten.players), 0, 10
    yield "ten a day: days without a level-up, at most", ten.longest_wait("level_ups"), 0, 5
    yield "ten a day: days without a stronger team, at most", ten.longest_wait("team_ups"), 0, 14
    yield "two a day: days without a level-up, at most", two.longest_wait("level_ups"), 0, 7
    yield "ten a day: day with all heroes", ten.first_day(lambda day: ten.at(day, "heroes") >= heroes), 14, 60
    yield "ten a day: day with all heroes fit for the last rank", \
        longer.first_day(lambda day: longer.at(day, "ready") >= heroes - 1), 240, 400
    yield "won of 100 fights, ten a day, after the first month", ten.won(30, HALF_YEAR), 45, 60
    yield "the same with packages for money", buyer.won(30, HALF_YEAR), 45, 60
    yield "money: percent of time saved on half a year", 100 * (1 - as_strong(buyer) / HALF_YEAR), 10, 40
    yield "thirty a day: how many times faster than ten", HALF_YEAR / as_strong(thirty), 1.2, 2.5
    yield "share of the largest source in percent", 100 * max(shares.values()) / sum(shares.values()), 0, 30
    yield "gems left after half a year, in days of income", ten.at(HALF_YEAR, "gems") / gems_a_day, 0, 14


def circles(tables):
    """What comes back of what goes in, in percent."""
    most_by_talents = 1.15
    for quality, gift in ((1, 50309), (2, 50310), (3, 50311)):
        offer = tables["card_offers"][quality]
        back = most_by_talents * tables.par(gift) * offer["count"] / offer["cost"]
        yield "cards of quality %d, bought and given away" % quality, 100 * back
    for wheel, price in ((1, tables.par(50313)), (2, tables.par(50314))):
        gems = sum(row["share"] / 100 * row["item_sum"] for row in tables["wheel"].values()
                   if row["wheel"] == wheel and row["item"] == GEM)
        yield "gems out of a ticket for wheel %d" % wheel, 100 * gems / price


def challenges(tables):
    """The same for a good player's fee, who may come back twice a day only."""
    for first, fee, losses, most in ((19100, 56, 59, 60), (19200, 68, 71, 72)):
        player, runs, gold = Player(tables, THIRTY, seed=5), 2000, 0
        for _ in range(runs):
            won = player.wins_in_a_run(tables.par(losses), tables.par(most), THIRTY.skill)
            gold += tables["chest_mobile"][first + won]["gold_min"] / runs
        yield "gold out of a challenge for %d" % tables.par(fee), 100 * gold / tables.par(fee)


def offers(tables):
    """What a price buys, and the price, both in gold. Money counts as the gems that it buys."""
    for_money, for_gems = 3, 2
    gems_a_cent = 950 / 999
    in_gold = Known({1: 1, for_gems: 20, for_money: 20 * gems_a_cent},
                    "prices in currency {} are new, so say what one is worth in `in_gold`, tools/economy/checks.py")
    piggy_bank = 30014  # has a table of its own
    for shop, row in tables["shop_mobile"].items():
        if shop == piggy_bank:
            continue
        yield "shop %d" % shop, worth_of_shop(tables, shop), row["cost"] * in_gold[row["cost_type"]]
    for table, name in (("week_packages", "week package"), ("piggy_bank", "piggy bank")):
        for number, row in tables[table].items():
            yield "%s %d" % (name, number), worth(tables, goods(row)), row["cost"] * in_gold[row.get("currency", for_gems)]
    for quality, row in tables["card_offers"].items():
        yield "cards %d" % quality, worth(tables, [(10 + quality, row["count"])]), row["cost"]
    for number, row in tables["guild_shop"].items():
        yield "guild shop %d" % number, worth(tables, goods(row)), worth(tables, [(row["currency"], row["cost"])])
    for wheel, price in ((1, tables.par(50313)), (2, tables.par(50314))):
        slots = [row for row in tables["wheel"].values() if row["wheel"] == wheel]
        yield "wheel %d" % wheel, sum(row["share"] / 100 * worth(tables, goods(row)) for row in slots), price * 20


def worth_of_shop(tables, shop):
    season_pass, level_package, bought_levels = 30001, 30013, 99
    package = tables["packages"].get(shop)
    value = worth(tables, goods(package) if package else goods(tables["shop_mobile"][shop], "item_id"))
    if package:
        value += package["days"] * worth(tables, goods(package, "day_item", "day_sum"))
    if shop == season_pass:
        value += sum(worth(tables, goods(row, "pass_item", "pass_sum")) for row in tables["season"].values())
    if shop == level_package:
        value += 20 * sum(row["award"] for row in tables["achievement_mobile"].values() if row["type"] == bought_levels)
    return value
