"""Reads the project's tables, and computes the value of items in gold."""
import csv
import os
import sys

GOLD, GEM, RUNES, KEY, COIN = 2, 3, 16, 17, 18
COPPER, GOLDEN, TOKEN = 14, 15, 62  # tickets for the two wheels, and the fair token
CARDS = 10  # CARDS + quality is the item for cards of any hero of this quality
RUNE_COLOUR = {4: 2, 5: 4, 6: 3, 7: 1}  # item id of the rune: colour of the heroes who need it


class RequiredEntries(dict):
    """A dictionary that ends the program if a key is missing, and prints what to add where."""

    def __init__(self, entries, advice):
        super().__init__(entries)
        self.advice = advice

    def __missing__(self, key):
        sys.exit("The economy can't be simulated: %s. See docs/economy.md." % self.advice.format(key))


# What one piece of each item is worth in gold. docs/economy.md has the same numbers: keep both in step.
GOLD_VALUES = RequiredEntries(
    {GOLD: 1, GEM: 20, RUNES: 10, KEY: 300, COIN: 20, COPPER: 340, GOLDEN: 1300, TOKEN: 60, 19: 100,
     CARDS + 1: 20, CARDS + 2: 80, CARDS + 3: 400, **dict.fromkeys(RUNE_COLOUR, 10)},
    "item {} is new: add its value in gold to GOLD_VALUES, tools/economy/tables.py")

PROJECT = os.path.join(os.path.dirname(os.path.realpath(__file__)), "..", "..")


class Tables:
    """All tables, by name, row id and column: tables["hero_mobile"][20001]["quality"]."""

    def __init__(self):
        self.rows = {}
        for folder in ("content/tables", "server/data"):
            path = os.path.join(PROJECT, folder)
            for name in sorted(os.listdir(path)):
                if name.endswith(".csv"):
                    self.rows[name[:-4]] = read(os.path.join(path, name))

    def __getitem__(self, name):
        return self.rows[name]

    def par(self, number):
        """Returns a world parameter."""
        return self.rows["worldpar_mobile"][number]["val"]


def read(path):
    with open(path, encoding="utf-8") as file:
        lines = list(csv.reader(line for line in file if not line.startswith("#")))
    columns = [cell.split("(")[0] for cell in lines[0]]
    rows = ([parse_cell(text) for text in line] for line in lines[2:] if line)
    return RequiredEntries({row[0]: dict(zip(columns, row)) for row in rows},
                           "{} needs a row in %s" % os.path.relpath(path, PROJECT))


def parse_cell(text):
    try:
        return int(text)
    except ValueError:
        return text


def numbers(cell):
    """Returns the numbers of a cell that holds one, or several such as "2:3:16"."""
    if isinstance(cell, int):
        return [cell]
    return [int(part) for part in cell.split(":")] if cell else []


def items_in(row, items="item", counts="item_sum"):
    """Returns what a row gives, as pairs of item id and count."""
    return [(item, count) for item, count in zip(numbers(row[items]), numbers(row[counts])) if item]


def is_chest(item):
    return 10100 <= item < 20000


def is_hero(item):
    return 20000 < item < 30000


def is_avatar(item):
    """Returns whether the item is an avatar or its frame. These are worth no gold."""
    return item >= 50000


def gold_value(tables, items):
    """Returns what pairs of item id and count are worth in gold. League chests count as those of the first league."""
    total = 0
    for item, count in items:
        if is_chest(item):
            row = tables["chest_mobile"][item]
            general = row["sum"] - row["contain_q2"] - row["contain_q3"]
            contents = [(GOLD, (row["gold_min"] + row["gold_max"]) / 2), (GEM, row["gem"]), (RUNES, row["stone"]),
                        (CARDS + 1, general), (CARDS + 2, row["contain_q2"]), (CARDS + 3, row["contain_q3"])]
            total += count * gold_value(tables, contents + items_in(row))
        elif is_hero(item):
            total += count * GOLD_VALUES[CARDS + tables["hero_mobile"][item]["quality"]]
        elif not is_avatar(item):
            total += count * GOLD_VALUES[item]
    return total
