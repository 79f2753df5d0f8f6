// Renders anything of the content to an image, with the lighting of the game. Without a display, put "xvfb-run -a" before the command:
//   dotnet run --project tests/Gallery -- Models/tansy tansy.png                a model or template, with Tansy beside it for scale
//   dotnet run --project tests/Gallery -- SaltmereBayScenery town.png at=0,-1   a scene
//   dotnet run --project tests/Gallery -- art/places/beach.json beach.png       a list of placed models
//   dotnet run --project tests/Gallery -- 'Models/Saltmere/*' sheet.png         a contact sheet of all models whose path starts like this; '*' for all
//   dotnet run --project tests/Gallery -- 'Models/Room/*' content/items/Room/Icons/  an icon of 256 pixels for each model, with a transparent background
// Drawing icons fails if two of them look the same. A .jpg file is a tenth of the size of a .png file: use it for images in a README.
// Options: at=X,Z looks at another position on the ground, far=16 from that distance in metres, heading=0, pitch=30, turn=20 rotates a model,
//   clip=Walk time=0.3 poses it, dye=C9D8E8,7C4A6B,FFFFFF sets the colours of coat, mane and clothes, with=Models/Crowd/mare-coils,... attaches parts,
//   language=de translates the texts of a view, size=1280x720, level=High, frames=3 runs that many frames first.
// art/film/intro.json intro.avi renders a screenplay as a video. With a .png file, it draws some frames of each shot, or of shot=2 alone.
// visit strip.png does="go=SaltmereBay tap=0.06,0.9 3 photo go=Beach 3 photo" plays the game and takes screenshots (see Visit.cs).
//   new=yes starts as a new player, with the tutorials. visit sound.wav does="go=SaltmereBay record play=60" records the sound (see SoundRecorder.cs).
// film="RunSpeed=0.4@0.5 MoveSpeed=1@0.5 HoofBrakeTrigger@2" length=4 draws a strip of frames of the animated model (see AnimationStrip.cs).
using System.Globalization;
using System.Reflection;
using Desktop;
using Gallery;
using SkiaSharp;

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
if (args.Length < 2)
{
    Console.Error.WriteLine("Usage: dotnet run --project tests/Gallery -- NAME IMAGE [OPTION=VALUE...]; for examples, see tests/Gallery/Program.cs");
    return 1;
}
Log.Line += static (text, _, kind) =>
{
    if (kind is not (LogKind.Info or LogKind.Debug)) Console.Error.WriteLine($"{kind}: {text}");
};
KnownTypes.Add(Assembly.Load("Kestry"), Assembly.Load("Vellox"));
FrameLoop.BecomeMainThread();
FrameLoop.WaitsForWork = true;

var options = new CommandLineOptions(args.Skip(2));
Quality.Set(Quality.Find(options.Text("level", "High")));
var size = options.Numbers("size", options.Has("film") ? "640x480" : "1280x720");
using var window = new Window((int)size[0], (int)size[1], "Gallery", isHidden: true);

Kestry.Configurations.DataServerClient.IsOffline = true;
if (options.Has("language"))
{
    var localization = new Kestry.Localization.LocalizationService([]);
    localization.SetLocale(Kestry.Localization.Locale.Parse(options.Text("language", ""))!);
    Kestry.Core.CoreServices.Set<Kestry.Localization.ILocalizationService>(localization);
    Resources.Create<Kestry.Settings.SettingsInitializer>().Initialize();     // defines the rows of the settings view
}

bool isMany = args[0].EndsWith('*');
var paths = Files.All.Where(static file => file.Kind is ".glb" or ".template.json").Select(static file => file.Path).Distinct();
string[] models = isMany ? [.. paths.Where(path => path.StartsWith(args[0][..^1], StringComparison.Ordinal))] : args[0].Split(',');
if (models.Length == 0)
{
    Console.Error.WriteLine($"There is no model or template \"{args[0]}\"");
    return 1;
}

Texture image;
if (File.Exists(args[0]) && SceneBuilder.Read(args[0]) is var screenplay && screenplay.TryGetProperty("shots", out _))
{
    var renderer = new ScreenplayRenderer(screenplay);
    if (args[1].EndsWith(".avi", StringComparison.Ordinal))
    {
        renderer.Save(args[1]);
        return 0;
    }
    image = renderer.DrawStoryboard(options);
}
else if (args[0] == "visit")
{
    if (new Visit(options, window, args[1]).Play() is not { } screenshots) return 0;
    image = screenshots;
}
else if (args[1].EndsWith('/')) return IconRenderer.Draw(models, args[1], options) ? 0 : 1;
else if (isMany) image = new ContactSheet().Draw(models);
else if (options.Has("film") && Resources.Load<SceneObject>(args[0]) is { } model) image = new AnimationStrip(options).Draw(model);
else
{
    var scene = new SceneBuilder(options);
    if (!scene.Add(args[0]))
    {
        Console.Error.WriteLine($"There is no model, template, scene or list \"{args[0]}\"");
        return 1;
    }
    for (int i = 0; i < options.Number("frames", 3); i++) FrameLoop.Step(1 / 60f);
    Painter.Current.Read(null, image = new Texture());
    Console.Out.WriteLine($"{window.Painter.Draws} draws, {window.Painter.Triangles} triangles");
}
var png = image.EncodePng();
if (args[1].EndsWith(".jpg", StringComparison.Ordinal))
{
    using var bitmap = SKBitmap.Decode(png);
    using var file = File.Create(args[1]);
    bitmap.Encode(file, SKEncodedImageFormat.Jpeg, 88);
}
else File.WriteAllBytes(args[1], png);
Console.Out.WriteLine(args[1]);
return 0;
