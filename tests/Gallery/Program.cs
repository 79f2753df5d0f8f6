// Draws anything of the content to a picture, in the game's own light (under "xvfb-run -a" where there is no screen):
//   dotnet run --project tests/Gallery -- Models/tansy tansy.png                a model or template, with Tansy beside it for scale
//   dotnet run --project tests/Gallery -- SaltmereBayScenery town.png at=0,-1   a scene
//   dotnet run --project tests/Gallery -- art/places/beach.json beach.png       a list of placed models
//   dotnet run --project tests/Gallery -- 'Models/Saltmere/*' sheet.png         a sheet of all whose path begins so; '*' is everything
//   dotnet run --project tests/Gallery -- 'Models/Room/*' content/items/Room/Icons/  each by itself on nothing, 256 pixels; fails if two look the same
// A .jpg is a tenth as large: take that for whatever a README shows.
// More: at=X,Z looks at another spot of the ground, far=16 from that many metres, heading=0, pitch=30, turn=20 turns a model,
//   clip=Walk time=0.3 poses it, dye=C9D8E8,7C4A6B,FFFFFF (coat, mane, cloth), with=Models/Crowd/mare-coils,... hangs parts on it,
//   language=de says the texts of a screen, size=1280x720, level=High, frames=3 lets so many frames pass first.
// art/film/intro.json intro.avi shoots a film after a screenplay; into a .png it draws some pictures of each shot, or of shot=2 alone.
// visit strip.png does="go=SaltmereBay tap=0.06,0.9 3 photo go=Beach 3 photo" plays the game and photographs it (see Visit.cs);
//   new=yes is somebody whom nobody has shown around the town yet.
// film="RunSpeed=0.4@0.5 MoveSpeed=1@0.5 HoofBrakeTrigger@2" length=4 makes a strip of pictures of the model in motion (see Film.cs).
using System.Globalization;
using System.Reflection;
using Desktop;
using Gallery;
using SkiaSharp;

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
if (args.Length < 2)
{
    Console.Error.WriteLine("what shall be drawn, and into which file? See tests/Gallery/Program.cs");
    return 1;
}
Log.Line += static (text, _, kind) =>
{
    if (kind is not (LogKind.Info or LogKind.Debug)) Console.Error.WriteLine($"{kind}: {text}");
};
KnownTypes.Add(Assembly.Load("Kestry"), Assembly.Load("Vellox"));
FrameLoop.BecomeMainThread();
FrameLoop.WaitsForWork = true;

var wishes = new CommandLineOptions(args.Skip(2));
Quality.Set(Quality.Find(wishes.Text("level", "High")));
var size = wishes.Numbers("size", wishes.Has("film") ? "640x480" : "1280x720");
using var window = new Window((int)size[0], (int)size[1], "Gallery", isHidden: true);

Kestry.Configurations.DataServerClient.IsOffline = true;
if (wishes.Has("language"))
{
    var speaker = new Kestry.Localization.LocalizationService([]);
    speaker.SetLocale(Kestry.Localization.Locale.Parse(wishes.Text("language", ""))!);
    Kestry.Core.CoreServices.Set<Kestry.Localization.ILocalizationService>(speaker);
    Resources.Create<Kestry.Settings.SettingsInitializer>().Initialize();     // says which rows the settings have
}

bool isMany = args[0].EndsWith('*');
var drawable = Files.All.Where(static file => file.Kind is ".glb" or ".template.json").Select(static file => file.Path).Distinct();
string[] models = isMany ? [.. drawable.Where(path => path.StartsWith(args[0][..^1], StringComparison.Ordinal))] : args[0].Split(',');
if (models.Length == 0)
{
    Console.Error.WriteLine($"there is no model or template \"{args[0]}\"");
    return 1;
}

Texture picture;
if (File.Exists(args[0]) && Exhibit.Read(args[0]) is var screenplay && screenplay.TryGetProperty("shots", out _))
{
    var reel = new Reel(screenplay);
    if (args[1].EndsWith(".avi", StringComparison.Ordinal))
    {
        reel.Save(args[1]);
        return 0;
    }
    picture = reel.Draft(wishes);
}
else if (args[0] == "visit") picture = new Visit(wishes, window).Play();
else if (args[1].EndsWith('/')) return Tiles.Draw(models, args[1], wishes) ? 0 : 1;
else if (isMany) picture = new Sheet().Draw(models);
else if (wishes.Has("film") && Resources.Load<SceneObject>(args[0]) is { } model) picture = new Film(wishes).Shoot(model);
else
{
    var exhibit = new Exhibit(wishes);
    if (!exhibit.Show(args[0]))
    {
        Console.Error.WriteLine($"there is no model, template, scene or list \"{args[0]}\"");
        return 1;
    }
    for (int i = 0; i < wishes.Number("frames", 3); i++) FrameLoop.Step(1 / 60f);
    Painter.Current.Read(null, picture = new Texture());
    Console.Out.WriteLine($"{window.Painter.Draws} draws, {window.Painter.Triangles} triangles");
}
var png = picture.EncodePng();
if (args[1].EndsWith(".jpg", StringComparison.Ordinal))
{
    using var drawn = SKBitmap.Decode(png);
    using var file = File.Create(args[1]);
    drawn.Encode(file, SKEncodedImageFormat.Jpeg, 88);
}
else File.WriteAllBytes(args[1], png);
Console.Out.WriteLine(args[1]);
return 0;
