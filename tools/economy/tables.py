"""The project's tables, and what the things in them are worth."""
import csv
import os
import sys

GOLD, GEM, RUNES, KEY, COIN = 2, 3, 16, 17, 18
COPPER, GOLDEN, TOKEN = 14, 15, 62  # tickets of both wheels, and the fair's token
CARDS = 10  # + quality: cards of any hero
RUNE_COLOUR = {4: 2, 5: 4, 6: 3, 7: 1}  # item: colour of heroes


class Known(dict):
    """Whoever asks for something new reads what to add, and where."""

    def __init__(self, entries, advice):
        super().__init__(entries)
        self.advice = advice

    def __missing__(self, key):
        sys.exit("The economy can't be played: %s. See docs/economy.md." % self.advice.format(key))


# In gold, for whoever sets a price or a reward. docs/economy.md has the same as a table.
WORTH = Known({GOLD: 1, GEM: 20, RUNES: 10, KEY: 300, COIN: 20, COPPER: 340, GOLDEN: 1300, TOKEN: 60, 19: 100,
               CARDS + 1: 20, CARDS + 2: 80, CARDS + 3: 400, **dict.fromkeys(RUNE_COLOUR, 10)},
              "item {} is new, so say what it is worth in WORTH, tools/economy/tables.py")


PROJECT = os.path.join(os.path.dirname(os.path.realpath(__file__)), "..", "..")


class Tables:
    """tables["hero_mobile"][20001]["quality"]: by table, row id and column. Whole numbers are numbers."""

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
        return self.rows["worldpar_mobile"][number]["val"]


def read(path):
    with open(path, encoding="utf-8") as file:
        lines = list(csv.reader(line for line in file if not line.startswith("#")))
    columns = [cell.split("(")[0] for cell in lines[0]]
    rows = ([cell_of(text) for text in line] for line in lines[2:] if line)
    return Known({row[0]: dict(zip(columns, row)) for row in rows},
                 "{} needs a row in %s" % os.path.relpath(path, PROJECT))


def cell_of(text):
    try:
        return int(text)
    except ValueError:
        return text


def numbers(cell):
    """A cell with one number, or with several: "2:3:16"."""
    if isinstance(cell, int):
        return [cell]
    return [int(part) for part in cell.split(":")] if cell else []


def goods(row, items="item", counts="item_sum"):
    """What a row gives: pairs of an item and how many."""
    return [(item, count) for item, count in zip(numbers(row[items]), numbers(row[counts])) if item]


def is_chest(item):
    return 10100 <= item < 20000


def is_hero(item):
    return 20000 < item < 30000


def is_worn(item):
    """Avatars and their frames, which are worth no gold."""
    return item >= 50000


def worth(tables, things):
    """Of such pairs, in gold. A chest of the league counts as that of the first one."""
    total = 0
    for item, count in things:
        if is_chest(item):
            row = tables["chest_mobile"][item]
            general = row["sum"] - row["contain_q2"] - row["contain_q3"]
            inside = [(GOLD, (row["gold_min"] + row["gold_max"]) / 2), (GEM, row["gem"]), (RUNES, row["stone"]),
                      (CARDS + 1, general), (CARDS + 2, row["contain_q2"]), (CARDS + 3, row["contain_q3"])]
            total += count * worth(tables, inside + goods(row))
        elif is_hero(item):
            total += count * WORTH[CARDS + tables["hero_mobile"][item]["quality"]]
        elif not is_worn(item):
            total += count * WORTH[item]
    return total
