"""Checks of the economy: goals for each kind of player, and purchases that must not return their price."""
from average import Average
from player import TEN, THIRTY, Player
from tables import GEM, RequiredEntries, gold_value, items_in

HALF_YEAR = 180


def goals(tables, averages, players):
    """Returns for each goal its name, the value now, and the least and the most that are allowed."""
    two, ten, thirty, _, buyer = averages
    longer = Average(tables, TEN, players, days=400)
    final_team_level = ten.value_on(HALF_YEAR, "team level")
    first_day_as_strong = lambda other: other.first_day(
        lambda day: other.value_on(day, "team level") >= final_team_level)
    income = ten.daily_income(7, HALF_YEAR)
    heroes = len(tables["hero_mobile"])
    gems_a_day = sum(ten.daily_amounts("earned", GEM, 90, HALF_YEAR).values())
    minutes_to_level_up = max(player.minutes_to_level_up or player.minutes for player in ten.players)
    yield "ten fights a day: minutes of play until the first hero level-up", minutes_to_level_up, 0, 10
    yield "ten fights a day: longest time without a level-up, days", ten.longest_wait("level_up_days"), 0, 5
    yield "ten fights a day: longest time without a stronger team, days", ten.longest_wait("stronger_team_days"), 0, 14
    yield "two fights a day: longest time without a level-up, days", two.longest_wait("level_up_days"), 0, 7
    yield "ten fights a day: day on which the player owns all heroes", \
        ten.first_day(lambda day: ten.value_on(day, "heroes") >= heroes), 14, 60
    yield "ten fights a day: day on which all heroes are fit for the last rank", \
        longer.first_day(lambda day: longer.value_on(day, "heroes fit for the last rank") >= heroes - 1), 240, 400
    yield "ten fights a day: fights won after the first month, percent", ten.win_percentage(30, HALF_YEAR), 45, 60
    yield "ten fights a day, packages: fights won after the first month, percent", \
        buyer.win_percentage(30, HALF_YEAR), 45, 60
    yield "ten fights a day, packages: time saved in half a year, percent", \
        100 * (1 - first_day_as_strong(buyer) / HALF_YEAR), 10, 40
    yield "thirty fights a day: times as fast as ten fights a day", HALF_YEAR / first_day_as_strong(thirty), 1.2, 2.5
    yield "ten fights a day: largest source's share of the income, percent", \
        100 * max(income.values()) / sum(income.values()), 0, 30
    yield "ten fights a day: gems left after half a year, in days of income", \
        ten.value_on(HALF_YEAR, "gems") / gems_a_day, 0, 14


def purchase_returns(tables):
    """Returns for each purchase that pays in its own currency how much it returns, in percent of the price."""
    largest_talent_bonus = 1.15
    for quality, gift in ((1, 50309), (2, 50310), (3, 50311)):
        offer = tables["card_offers"][quality]
        share = largest_talent_bonus * tables.par(gift) * offer["count"] / offer["cost"]
        yield "%s cards, bought and given to the guild: gold" % ("general", "rare", "legend")[quality - 1], 100 * share
    for wheel, price in ((1, tables.par(50313)), (2, tables.par(50314))):
        gems = sum(row["share"] / 100 * row["item_sum"] for row in tables["wheel"].values()
                   if row["wheel"] == wheel and row["item"] == GEM)
        yield "%s ticket for the wheel: gems" % ("copper", "golden")[wheel - 1], 100 * gems / price


def challenge_returns(tables):
    """Returns for each challenge the gold that a good player wins, in percent of the entry fee."""
    for first, fee, losses, most in ((19100, 56, 59, 60), (19200, 68, 71, 72)):
        player, runs, gold = Player(tables, THIRTY, seed=5), 2000, 0
        for _ in range(runs):
            won = player.play_run(tables.par(losses), tables.par(most), THIRTY.skill)
            gold += tables["chest_mobile"][first + won]["gold_min"] / runs
        yield "challenge with an entry fee of %d gold" % tables.par(fee), 100 * gold / tables.par(fee)


def offers(tables):
    """Returns for each offer its name, the value of its contents and its price, both in gold. A price in money counts
    as much as the gems that this money buys."""
    for_money, for_gems = 3, 2
    gems_a_cent = 950 / 999
    in_gold = RequiredEntries({1: 1, for_gems: 20, for_money: 20 * gems_a_cent},
                              "the currency {} of a price is new: add its value to `in_gold`, tools/economy/checks.py")
    piggy_bank = 30014  # its contents are in a table of their own
    for shop, row in tables["shop_mobile"].items():
        if shop == piggy_bank:
            continue
        yield "shop %d" % shop, shop_value(tables, shop), row["cost"] * in_gold[row["cost_type"]]
    for table, name in (("week_packages", "week package"), ("piggy_bank", "piggy bank")):
        for number, row in tables[table].items():
            price = row["cost"] * in_gold[row.get("currency", for_gems)]
            yield "%s %d" % (name, number), gold_value(tables, items_in(row)), price
    for quality, row in tables["card_offers"].items():
        yield "cards %d" % quality, gold_value(tables, [(10 + quality, row["count"])]), row["cost"]
    for number, row in tables["guild_shop"].items():
        price = gold_value(tables, [(row["currency"], row["cost"])])
        yield "guild shop %d" % number, gold_value(tables, items_in(row)), price
    for wheel, price in ((1, tables.par(50313)), (2, tables.par(50314))):
        slots = [row for row in tables["wheel"].values() if row["wheel"] == wheel]
        value = sum(row["share"] / 100 * gold_value(tables, items_in(row)) for row in slots)
        yield "wheel %d" % wheel, value, price * 20


def shown_factors(tables):
    """Returns for each package its name, how many times its price its contents are worth, and the number that the shop
    shows to the players."""
    favours = 30003, 30010  # the subscription and the month card: most of what they bring are benefits, not items
    in_percent = 30013,  # the level package
    real = {name: value / price for name, value, price in offers(tables)}
    for shop, row in tables["shop_mobile"].items():
        if shop in tables["packages"] and shop not in favours:
            name = "shop %d" % shop
            yield name, real[name] * (100 if shop in in_percent else 1), row["sales"]


def shop_value(tables, shop):
    season_pass, level_package, bought_levels = 30001, 30013, 99
    package = tables["packages"].get(shop)
    value = gold_value(tables, items_in(package) if package else items_in(tables["shop_mobile"][shop], "item_id"))
    if package:
        value += package["days"] * gold_value(tables, items_in(package, "day_item", "day_sum"))
    if shop == season_pass:
        value += sum(gold_value(tables, items_in(row, "pass_item", "pass_sum")) for row in tables["season"].values())
    if shop == level_package:
        value += 20 * sum(row["award"] for row in tables["achievement_mobile"].values() if row["type"] == bought_levels)
    return value
