"""Draws the progress of each kind of player, day by day."""
import subprocess

# Title, name of the value, its largest number and the distance of the lines.
PANELS = (("Level of the team's heroes", "team level", 21, 3), ("Player level", "player level", 30, 5),
          ("Rank", "rank", 18, 3))
COLOURS = ("#4a8fe0", "#6cc949", "#f26a50", "#cf7d0d", "#9a74e0")
WIDE, HIGH, STEP = 420, 340, 490


def draw(averages, picture):
    """Writes a PNG if the file's name ends so, otherwise an SVG."""
    drawing = "\n".join(
        ['<svg xmlns="http://www.w3.org/2000/svg" width="1500" height="470" font-family="Quicksand" font-weight="600" '
         'font-size="17" fill="#4a3527"><rect width="1500" height="470" fill="#fff6e2"/>',
         *(draw_panel(averages, 60 + STEP * index, 60, *panel) for index, panel in enumerate(PANELS)),
         *draw_legend(averages), "</svg>"])
    if picture.endswith(".png"):
        subprocess.run(["rsvg-convert", "-o", picture], input=drawing.encode(), check=True)
    else:
        with open(picture, "w", encoding="utf-8") as file:
            file.write(drawing)


def draw_panel(averages, left, top, title, name, most, step):
    days = averages[0].length
    x = lambda day: left + day / days * WIDE
    y = lambda value: top + HIGH - value / most * HIGH
    parts = ['<text x="%d" y="%d" font-size="22">%s</text>' % (left, top - 20, title)]
    for day in range(0, days + 1, 30):
        parts.append('<path d="M%.1f %d v%d" stroke="#d9b983"/>' % (x(day), top, HIGH))
        parts.append('<text x="%.1f" y="%d" text-anchor="middle">%d</text>' % (x(day), top + HIGH + 22, day))
    for value in range(0, most + 1, step):
        parts.append('<path d="M%d %.1f h%d" stroke="#d9b983"/>' % (left, y(value), WIDE))
        parts.append('<text x="%d" y="%.1f" text-anchor="end">%d</text>' % (left - 8, y(value) + 6, value))
    for colour, average in zip(COLOURS, averages):
        line = " ".join("%.1f,%.1f" % (x(day), y(average.value_on(day, name))) for day in range(1, days + 1))
        parts.append('<polyline points="%s" fill="none" stroke="%s" stroke-width="3"/>' % (line, colour))
    return "\n".join(parts)


def draw_legend(averages):
    for index, (colour, average) in enumerate(zip(COLOURS, averages)):
        yield '<path d="M%d 450 h30" stroke="%s" stroke-width="6"/>' % (60 + index * 270, colour)
        yield '<text x="%d" y="456">%s</text>' % (100 + index * 270, average.kind.name + (
            " fights a day" if index < 3 else ""))
