"""Draws the images that the test servers deliver for six promoted apps: for each an icon, a picture, a short video and a web page, and the titles of
the view that lists them.

xvfb-run -a /usr/bin/python3 art/creatives.py        (needs python3-cairo, imagemagick and ffmpeg, and the solution built)
"""
import math
import pathlib
import subprocess
import tempfile

import cairo

ROOT = pathlib.Path(__file__).resolve().parents[1]
SERVED = ROOT / "tests/Servers/Creatives"
OUT = SERVED / "prod"
TOYS = {  # code of the app: model, colour of the background, its lighter shade
    "BBA": ("Models/cupcake", "F09A5B", "F7C08A"), "CCO": ("Models/Heights/RainCloud", "8CC3DC", "C4E3EE"), "LLO": ("Models/Garden/PaperLanterns", "7C4A6B", "A9748F"),
    "MGA": ("Models/Garden/TulipBarrow", "74944E", "A8C27A"), "PPO": ("Models/Saltmere/Snail", "EDB54A", "F8D68C"), "TWH": ("Models/Saltmere/Trawler", "3C8F86", "7DBDB4")
}
PAGES = {  # the texts of the web pages
    "BBA": ("burrowbakery", "Burrow Bakery", "Three rabbits bake before the sun is up.", "You knead, they taste.", "Every bun finds somebody who is hungry."),
    "CCO": ("cloudcobbler", "Cloud Cobbler", "Even clouds wear out their shoes.", "You patch and stitch until they drift again.", "Then it rains where rain is wanted."),
    "LLO": ("lanternloom", "Lantern Loom", "Paper, string and a little glue.", "You fold a light for every garden.", "At dusk they all go on."),
    "MGA": ("mossgarage", "Moss Garage", "Wheelbarrows squeak, and snails are slow.", "You oil, you paint, you try them out.", "Nothing here is ever thrown away."),
    "PPO": ("pebblepost", "Pebble Post", "Letters are stones, and the postman is a snail.", "You find out who wrote to whom.", "Nobody minds that it takes a while."),
    "TWH": ("tidewhistle", "Tide Whistle", "A small boat, a loud whistle.", "You bring home what the tide has taken.", "The harbour waves when you are back.")
}
PAGE = """<!DOCTYPE html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>{name}</title>
<style>body {{ font: 20px/1.5 sans-serif; color: #39324A; background: #F7EBD3; max-width: 640px; margin: 2em auto; padding: 0 1em }} img {{ width: 100%; border-radius: 24px }}</style>
<h1>{name}</h1>
<img src="/creatives/prod/{code}_image_all_360.jpg" alt="">
<p>{one}<br>{two}<br>{three}</p>
<p>This is an example.</p>
"""
TITLES = {"EN": "More toys to play with", "DE": "Noch mehr Spielzeug", "FR": "Encore des jouets", "ES": "Más juguetes", "PT": "Mais brinquedos", "JA": "ほかの おもちゃ"}
FRAMES, RATE = 60, 6


def rgb(text):
    return [int(text[i:i + 2], 16) / 255 for i in (0, 2, 4)]


def rounded(c, x, y, w, h, r):
    c.new_path()
    for cx, cy, turn in ((x + w - r, y + r, -90), (x + w - r, y + h - r, 0), (x + r, y + h - r, 90), (x + r, y + r, 180)):
        c.arc(cx, cy, r, math.radians(turn), math.radians(turn + 90))
    c.close_path()


def ground(c, w, h, dark, light, corner, time=0):
    """Felt with hills and soft clouds. The clouds move so that time 1 looks like time 0."""
    rounded(c, 0, 0, w, h, corner)
    c.clip()
    sky = cairo.LinearGradient(0, 0, 0, h)
    sky.add_color_stop_rgb(0, *rgb(light))
    sky.add_color_stop_rgb(1, *rgb(dark))
    c.set_source(sky)
    c.paint()
    for i, (x, y, r) in enumerate(((.18, .22, .07), (.62, .14, .05), (.86, .3, .06))):
        at = (x + (time if i % 2 else -time)) % 1.3 - .15
        c.set_source_rgba(1, .98, .93, .55)
        for dx, dr in ((-1, .7), (0, 1), (1.1, .75)):
            c.arc(at * w + dx * r * h * 1.1, y * h, r * h * dr, 0, 7)
            c.fill()
    for lift, shade in ((.26, .10), (.17, .18)):
        c.set_source_rgba(.22, .2, .29, shade)
        c.move_to(0, h)
        for k in range(41):
            c.line_to(w * k / 40, h * (1 - lift - .03 * math.sin(k / 40 * 9 + lift * 30)))
        c.line_to(w, h)
        c.fill()
    c.reset_clip()


def stitches(c, w, h, inset, corner):
    rounded(c, inset, inset, w - 2 * inset, h - 2 * inset, corner)
    c.set_source_rgba(1, .97, .88, .85)
    c.set_line_width(inset * .28)
    c.set_line_cap(cairo.LINE_CAP_ROUND)
    c.set_dash([inset * .9, inset * .8])
    c.stroke()
    c.set_dash([])


def put(c, toy, x, foot, size, lean=0, squash=1):
    """Draws the toy with its foot at the given point, and a shadow below it."""
    w, h = toy.get_width(), toy.get_height()
    c.set_source_rgba(.22, .2, .29, .25)
    c.save()
    c.translate(x, foot)
    c.scale(size * .36, size * .07)
    c.arc(0, 0, 1, 0, 7)
    c.restore()
    c.fill()
    c.save()
    c.translate(x, foot)
    c.rotate(lean)
    c.scale(size / max(w, h) / squash ** .5, size / max(w, h) * squash)
    c.set_source_surface(toy, -w / 2, -h)
    c.get_source().set_filter(cairo.FILTER_BEST)
    c.paint()
    c.restore()


def sheet(w, h):
    surface = cairo.ImageSurface(cairo.FORMAT_ARGB32, w, h)
    return surface, cairo.Context(surface)


def main():
    OUT.mkdir(parents=True, exist_ok=True)
    with tempfile.TemporaryDirectory() as folder:
        work = pathlib.Path(folder)
        subprocess.run(["dotnet", "run", "--project", "tests/Gallery", "-c", "Release", "--no-build", "--", ",".join(model for model, *_ in TOYS.values()), f"{work}/"], cwd=ROOT, check=True)
        for code, (model, dark, light) in TOYS.items():
            bare = work / model.split("/")[-1]
            subprocess.run(["convert", f"{bare}.webp", "-trim", "+repage", f"{bare}.png"], check=True)
            toy = cairo.ImageSurface.create_from_png(f"{bare}.png")

            icon, c = sheet(192, 192)
            ground(c, 192, 192, dark, light, 44)
            put(c, toy, 96, 160, 128)
            stitches(c, 192, 192, 11, 34)
            icon.write_to_png(str(OUT / f"{code}_icon_all_192.png"))

            picture, c = sheet(640, 360)
            ground(c, 640, 360, dark, light, 0)
            for x, size in ((110, 90), (540, 110), (320, 220)): put(c, toy, x, 322 - (220 - size) * .25, size)
            picture.write_to_png(str(work / "picture.png"))
            subprocess.run(["convert", str(work / "picture.png"), "-background", "white", "-flatten", "-quality", "82", str(OUT / f"{code}_image_all_360.jpg")], check=True)

            for k in range(FRAMES):
                time = k / FRAMES
                frame, c = sheet(320, 180)
                ground(c, 320, 180, dark, light, 0, time)
                for x, size, begin in ((56, 46, .3), (270, 54, .6), (160, 112, 0)):
                    beat = math.sin((time * 10 + begin) % 1 * math.pi)       # ten hops
                    put(c, toy, x, 160 - (112 - size) * .25 - beat * size * .16, size, math.sin((time * 5 + begin) * math.tau) * .06, .94 + .09 * beat)
                frame.write_to_png(str(work / f"{code}{k:03}.png"))
            subprocess.run(["ffmpeg", "-y", "-v", "error", "-framerate", str(RATE), "-i", f"{work}/{code}%03d.png", "-c:v", "mjpeg", "-q:v", "7", "-pix_fmt", "yuvj420p", str(OUT / f"{code}_run_all_180.avi")], check=True)

            key, name, one, two, three = PAGES[code]
            page = ROOT / f"tests/Servers/Pages/store/apps/com.kestry.{key}.html"
            page.parent.mkdir(parents=True, exist_ok=True)
            page.write_text(PAGE.format(**locals()))

        draw_icon_edges()
        titles = SERVED / "KestryNetworkHub/Localization/MoreKestryBanner"
        titles.mkdir(parents=True, exist_ok=True)
        for language, text in TITLES.items():
            subprocess.run(["convert", "-background", "none", "-fill", "#39324A", "-font", str(KANA if language == "JA" else FONT), "-pointsize", "44", f"label:{text}", str(titles / f"MoreKestryMagic_{language}.png")], check=True)


def draw_icon_edges():
    """The three images that give all icons the same edge: a mask, a rim of felt, and some light from above."""
    mask, c = sheet(192, 192)
    rounded(c, 2, 2, 188, 188, 44)
    c.set_source_rgb(1, 1, 1)
    c.fill()
    mask.write_to_png(str(OUT / "toy_mask_all_192.png"))
    rim, c = sheet(192, 192)
    rounded(c, 5, 5, 182, 182, 41)
    c.set_source_rgb(*rgb("F7EBD3"))
    c.set_line_width(7)
    c.stroke()
    rim.write_to_png(str(OUT / "toy_outline_all_192.png"))
    light, c = sheet(192, 192)
    rounded(c, 2, 2, 188, 188, 44)
    c.clip()
    glow = cairo.LinearGradient(0, 0, 0, 90)
    glow.add_color_stop_rgba(0, 1, 1, 1, .28)
    glow.add_color_stop_rgba(1, 1, 1, 1, 0)
    c.set_source(glow)
    c.paint()
    light.write_to_png(str(OUT / "toy_highlight_all_192.png"))


KANA = subprocess.run(["fc-match", "-f", "%{file}", ":lang=ja"], capture_output=True, text=True, check=True).stdout
FONT = next((ROOT / "content").glob("*/Fonts/*.?tf"))

if __name__ == "__main__":
    main()
