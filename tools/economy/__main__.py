#!/usr/bin/env python3
"""Plays the game's economy for half a year and tells whether its numbers fit together. docs/economy.md has the rules.

    python3 tools/economy                       the whole report; ends with an error when a goal breaks
    python3 tools/economy --quick               the goals alone, with fewer players
    python3 tools/economy --draw curves.png     also draws how players fare
    python3 tools/economy --without mine        how the same players fare without a source
    python3 tools/economy --features            what each source is good for

Chance is seeded: the same tables give the same report.
"""
import argparse
import sys

from average import Average
from checks import HALF_YEAR, challenges, circles, goals, offers
from curves import draw
from player import BUYER, TEN, THIRTY, TWO, WITH_PASS
from tables import GEM, GOLD, RUNES, Tables

KINDS = (TWO, TEN, THIRTY, WITH_PASS, BUYER)
SOURCES = ("free chests", "rune box", "ranks", "cup road", "trials", "tasks", "activity", "achievements", "daily gift",
           "wheel", "challenge", "timed modes", "expeditions", "guild cards", "mine", "guild shop", "team battle",
           "season", "week ranking", "adverts", "shop")


def played(tables, players, without=()):
    return [Average(tables, kind, players, without=without) for kind in KINDS]


def tell_progress(kinds):
    print("%-14s" % "player" + "%7s" * 8 % ("day", "rank", "cups", "level", "team", "sum", "gold", "gems"))
    for one in kinds:
        for day in (1, 7, 30, 90, HALF_YEAR):
            values = (one.at(day, what) for what in ("rank", "cups", "player level", "team", "all levels", "gold", "gems"))
            print("%-14s%7d%7.1f%7d%7.1f%7.1f%7d%7d%7d" % (one.kind.name, day, *values))


def tell_flows(kinds):
    for name, way, item in (("gold in", "into", GOLD), ("gold out", "out", GOLD), ("gems in", "into", GEM),
                            ("gems out", "out", GEM), ("runes in", "into", RUNES), ("runes out", "out", RUNES)):
        flows = [one.flow(way, item, 30, HALF_YEAR) for one in kinds]
        tell_columns("%s a day, from day 31 on" % name, flows, "%9.0f")
    incomes = [one.income(30, HALF_YEAR) for one in kinds]
    tell_columns("all that comes in, in gold a day", incomes, "%9.0f")


def tell_columns(title, columns, form):
    print("\n%-34s" % title + "".join("%9s" % name for name in ("two", "ten", "thirty", "pass", "packages")))
    for source in columns[1]:
        print("  %-32s" % source + "".join(form % column.get(source, 0) for column in columns))
    print("  %-32s" % "all" + "".join(form % sum(column.values()) for column in columns))


def tell_offers(tables):
    print("\nhow many times its price an offer is worth")
    for name, value, price in offers(tables):
        print("  %-18s %5.2f  (%d for %d gold)" % (name, value / price, value, price))


def tell_checks(tables, kinds, players):
    """And gives how many of them fail."""
    faults = 0
    print("\npercent that comes back of what goes in")
    for name, back in circles(tables):
        faults += back >= 100
        print("  %-54s %7.1f%s" % (name, back, "  NOT SO: below 100" if back >= 100 else ""))
    for name, back in challenges(tables):
        print("  %-54s %7.1f" % (name, back))
    print("\ngoals")
    for name, value, least, most in goals(tables, kinds, players):
        holds = least <= value <= most
        faults += not holds
        print("  %-54s %7.1f  (%g to %g)%s" % (name, value, least, most, "" if holds else "  NOT SO"))
    return faults


def tell_features(tables):
    """How much weaker a player of ten fights is after 90 days without each source."""
    whole = Average(tables, TEN, 6, 90)
    for source in SOURCES:
        less = Average(tables, TEN, 6, 90, (source,))
        print("%-14s team %+.2f, all levels %+.0f" % (source, less.at(90, "team") - whole.at(90, "team"),
                                                      less.at(90, "all levels") - whole.at(90, "all levels")))


def main():
    options = argparse.ArgumentParser(prog="python3 tools/economy", description=__doc__,
                                      formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("--quick", action="store_true")
    options.add_argument("--draw", metavar="PICTURE")
    options.add_argument("--without", action="append", default=[], choices=SOURCES, metavar="SOURCE")
    options.add_argument("--features", action="store_true")
    chosen = options.parse_args()
    tables = Tables()
    if chosen.features:
        return tell_features(tables)
    if chosen.quick and not tell_checks(tables, played(tables, 2), 1):
        return 0
    # So few may have been unlucky.
    kinds = played(tables, 6, chosen.without)
    if not chosen.quick:
        tell_progress(kinds)
        tell_flows(kinds)
        tell_offers(tables)
    if chosen.draw:
        draw(kinds, chosen.draw)
    return tell_checks(tables, kinds, 3)


if __name__ == "__main__":
    sys.exit(1 if main() else 0)
