#!/usr/bin/env python3
"""Simulates the game's economy for half a year and checks it against its goals. docs/economy.md explains the rules.

    python3 tools/economy                       the whole report; exits with 1 if a goal is missed
    python3 tools/economy --quick               only the goals, with fewer players
    python3 tools/economy --draw curves.png     also draws the players' progress
    python3 tools/economy --without mine        simulates players without one source of income
    python3 tools/economy --features            how much weaker players are without each source of income

Random numbers are seeded, so the same tables always give the same report.
"""
import argparse
import sys

from average import Average
from checks import HALF_YEAR, challenge_returns, goals, offers, purchase_returns, shown_factors
from curves import draw
from player import BUYER, TEN, THIRTY, TWO, WITH_PASS
from tables import GEM, GOLD, RUNES, Tables

KINDS = (TWO, TEN, THIRTY, WITH_PASS, BUYER)
SOURCES = ("free chests", "rune box", "ranks", "cup road", "trials", "tasks", "activity", "achievements", "daily gift",
           "wheel", "challenge", "timed modes", "expeditions", "guild cards", "mine", "guild shop", "team battle",
           "season", "week ranking", "adverts", "shop")


def simulate(tables, players, without=()):
    """Returns the averages of so many players of each kind."""
    return [Average(tables, kind, players, without=without) for kind in KINDS]


def print_progress(averages):
    print("""Players are simulated in five kinds:
  two, ten, thirty   ranked fights a day, no purchases for money
  ten, pass          ten fights a day, buys the season pass
  ten, packages      ten fights a day, buys the season pass and packages for money

Progress: averages at the end of a day; gold and gems are those left unspent
  team level         average level of the team's four heroes; rare heroes count one level more, legend heroes two
  hero levels        levels of all owned heroes together
""")
    columns = ("rank", "cups", "player level", "team level", "hero levels", "gold", "gems")
    print("%-14s %4s" % ("kind", "day") + "".join("%14s" % column for column in columns))
    for average in averages:
        for day in (1, 7, 30, 90, HALF_YEAR):
            values = tuple(average.value_on(day, column) for column in columns)
            print("%-14s %4d%14.1f%14d%14.1f%14.1f%14d%14d%14d" % (average.kind.name, day, *values))


def print_flows(averages):
    for title, direction, item in (("gold earned", "earned", GOLD), ("gold spent", "spent", GOLD),
                                   ("gems earned", "earned", GEM), ("gems spent", "spent", GEM),
                                   ("runes earned", "earned", RUNES), ("runes spent", "spent", RUNES)):
        amounts = [average.daily_amounts(direction, item, 30, HALF_YEAR) for average in averages]
        print_columns(title + " per day", amounts)
    print_columns("everything earned per day, in gold", [average.daily_income(30, HALF_YEAR) for average in averages])


def print_columns(title, columns):
    """Prints a table with a column for each kind of player, and a row for each source of income or use."""
    print("\n%s (days 31 to %d)" % (title, HALF_YEAR))
    print(" " * 20 + "".join("%15s" % kind.name for kind in KINDS))
    for source in columns[1]:
        print("  %-18s" % source + "".join("%15.0f" % column.get(source, 0) for column in columns))
    print("  %-18s" % "total" + "".join("%15.0f" % sum(column.values()) for column in columns))


def print_offers(tables):
    print("\noffers: value of the contents / price, both in gold; numbers are row ids of the offers' tables")
    print("  %-18s %7s %9s %9s" % ("offer", "factor", "value", "price"))
    for name, value, price in offers(tables):
        print("  %-18s %7.2f %9d %9d" % (name, value / price, value, price))


def print_checks(tables, averages, players):
    """Also returns how many checks failed."""
    failures = 0
    print("\npurchases that return some of their price: percent returned, must be below 100")
    for name, percent in purchase_returns(tables):
        failures += percent >= 100
        print("  %-70s %6.1f%s" % (name, percent, "  FAILED: must be below 100" if percent >= 100 else ""))
    print("\nchallenges: percent of the entry fee won by a good player; may exceed 100, as daily entries are limited")
    for name, percent in challenge_returns(tables):
        print("  %-70s %6.1f" % (name, percent))
    print("\npackages: how many times the price the contents are worth")
    for name, real, shown in shown_factors(tables):
        failures += shown > round(real)
        print("  %-70s %6.1f%s" % (name, real, "  FAILED: the shop shows %d" % shown if shown > round(real) else ""))
    print("\n%-72s %6s  %s" % ("goals", "now", "allowed"))
    for name, value, least, most in goals(tables, averages, players):
        is_met = least <= value <= most
        failures += not is_met
        print("  %-70s %6.1f  %g to %g%s" % (name, value, least, most, "" if is_met else "  FAILED"))
    return failures


def print_features(tables):
    print("Ten fights a day, after 90 days: change without each source of income")
    print("%-14s %11s %12s" % ("without", "team level", "hero levels"))
    complete = Average(tables, TEN, 6, 90)
    for source in SOURCES:
        reduced = Average(tables, TEN, 6, 90, (source,))
        changes = (reduced.value_on(90, name) - complete.value_on(90, name) for name in ("team level", "hero levels"))
        print("%-14s %+11.2f %+12.0f" % (source, *changes))


def main():
    options = argparse.ArgumentParser(prog="python3 tools/economy", description=__doc__,
                                      formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("--quick", action="store_true")
    options.add_argument("--draw", metavar="PICTURE")
    options.add_argument("--without", action="append", default=[], choices=SOURCES, metavar="SOURCE")
    options.add_argument("--features", action="store_true")
    chosen = options.parse_args()
    if (chosen.quick or chosen.features) and (chosen.draw or chosen.without):
        options.error("--draw and --without can't be combined with --quick or --features")
    tables = Tables()
    if chosen.features:
        return print_features(tables)
    if chosen.quick and not print_checks(tables, simulate(tables, 2), 1):
        return 0
    # Two players may have been unlucky, so repeat failed quick checks with more.
    averages = simulate(tables, 6, chosen.without)
    if not chosen.quick:
        print_progress(averages)
        print_flows(averages)
        print_offers(tables)
    if chosen.draw:
        draw(averages, chosen.draw)
    return print_checks(tables, averages, 3)


if __name__ == "__main__":
    sys.exit(1 if main() else 0)
