// Renders anything of the content to an image, with the lighting of the game. Start it with "--help" for examples and
// options.
using System.Globalization;
using System.Reflection;
using Desktop;
using Gallery;
using Kestry.Localization;
using SkiaSharp;

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
const string usage = """
    Arguments: what to draw, the image file, and any options. Without a display, put "xvfb-run -a" before the command. Examples:
      Models/tansy tansy.png                      a model or template, with Tansy beside it for scale
      SaltmereBayScenery town.png --at 0,-1       a scene
      art/places/beach.json beach.png             a list of placed models
      'Models/Saltmere/*' sheet.png               a contact sheet of all models whose path starts like this; '*' for all
      'Models/Room/*' content/items/Room/Icons/   an icon of 256 pixels for each model, with a transparent background; fails if two look the same
      art/film/intro.json intro.avi               a video from a screenplay; with a .png file, some frames of each shot
      visit town.jpg --does "go=SaltmereBay 3 photo"   plays the game and takes screenshots; tests/Gallery/Visit.cs lists all steps
      visit sound.wav --does "go=Beach record play=60" plays the game and records its sound
    A .jpg file is a tenth of the size of a .png file: use it for images in a README.
    Options:
    """;
const string text = CommandLineOption.Text;
const string number = CommandLineOption.Number;
const string positive = CommandLineOption.PositiveNumber;
const string step = $"[a-z]+(={number})?(@{number})?";
var options = new CommandLine(args,
    new("--size 1280x720", "sets the size of the image", "[1-9][0-9]{1,3}x[1-9][0-9]{1,3}"),
    new("--quality High", "sets the quality of the graphics: Low, Medium or High", string.Join('|', Quality.Names)),
    new("--language de", "translates the texts of a view", "[a-z]{2}(-[a-z]+)*"),
    new("--frames 3", "runs this number of frames first", positive),
    new("--at 0,-1", "looks at this position on the ground, in metres", $"{number},{number}"),
    new("--far 16", "sets the distance of the camera in metres", positive),
    new("--heading 90", "turns the camera to the east", number),
    new("--pitch 30", "lets the camera look down by 30 degrees", number),
    new("--turn 20", "rotates the model by 20 degrees", number),
    new("--clip Walk", "poses the model as in this animation", text),
    new("--time 0.3", "sets the time within the animation in seconds", number),
    new("--dye C9D8E8,7C4A6B,FFFFFF", "sets the colours of coat, mane and clothes", "[0-9a-f]{6}(,[0-9a-f]{6}){0,2}"),
    new("--with Models/Crowd/mare-coils", "attaches parts to the model, separated by commas", text),
    new("--as Character_", "begins the file names of icons with this text", text),
    new("--shot 2", "draws only this shot of a screenplay; the first one is 0", "[0-9]{1,3}"),
    new("--film \"RunSpeed=0.4@0.5 HoofBrakeTrigger@2\"", "draws a strip of frames while these parameters are set, each at its time in seconds", $"{step}( {step})*"),
    new("--controller Animation/Trotling", "sets the controller of the animated model", text),
    new("--length 4", "sets the duration of the strip in seconds", positive),
    new("--pictures 24", "sets the number of frames in the strip", positive),
    new("--columns 6", "sets the number of frames in a row", positive),
    new("--still", "keeps the camera in place while the animated model moves"),
    new("--does \"go=SaltmereBay 3 photo\"", "sets the steps of a visit", text),
    new("--new", "starts the visit as a new player, with the tutorials"),
    new("--intro", "starts the visit with the intro video"),
    new("--chance 1", "sets the seed of the random numbers of a visit", number),
    new("--rate 20", "sets the number of screenshots per second while a visit films", positive),
    new("--shrink 2", "halves the size of the screenshots if there are several", positive));
if (options.Check(usage, options.Words.Count == 2 ? null : "Write what to draw and the name of the image file, such as \"Models/tansy tansy.png\".") is var (message, exitCode))
{
    (exitCode == 0 ? Console.Out : Console.Error).WriteLine(message);
    return exitCode;
}
var (name, output) = (options.Words[0], options.Words[1]);
Log.Line += static (text, _, kind) =>
{
    if (kind is not (LogKind.Info or LogKind.Debug)) Console.Error.WriteLine($"{kind}: {text}");
};
KnownTypes.Add(Assembly.Load("Kestry"), Assembly.Load("Vellox"));
FrameLoop.BecomeMainThread();
FrameLoop.WaitsForWork = true;

Quality.Set(Quality.Find(options.Text("--quality", "High")));
ScreenplayRenderer? renderer = null;
if (File.Exists(name))
{
    var screenplay = SceneBuilder.Read(name);
    if (screenplay.TryGetProperty("shots", out _)) renderer = new(screenplay);
}
bool isVideo = renderer is not null && output.EndsWith(".avi", StringComparison.Ordinal);
var size = options.Numbers("--size", isVideo ? renderer!.RenderingSize : options.Has("--film") ? "640x480" : "1280x720");
using var window = new Window((int)size[0], (int)size[1], "Gallery", isHidden: true);

Kestry.Configurations.DataServerClient.IsOffline = true;
if (options.Find("--language") is { } language)
{
    if (Locale.Parse(language) is not { } locale)
    {
        Console.Error.WriteLine($"There is no language \"{language}\"");
        return 1;
    }
    var localization = new LocalizationService([]);
    localization.SetLocale(locale);
    Kestry.Core.CoreServices.Set<ILocalizationService>(localization);
    Resources.Create<Kestry.Settings.SettingsInitializer>().Initialize();     // defines the rows of the settings view
}

bool isMany = name.EndsWith('*');
var paths = Files.All.Where(static file => file.Kind is ".glb" or ".template.json").Select(static file => file.Path).Distinct();
string[] models = isMany
    ? [.. paths.Where(path => path.StartsWith(name[..^1], StringComparison.Ordinal))]
    : name.Split(',');
if (models.Length == 0)
{
    Console.Error.WriteLine($"There is no model or template \"{name}\"");
    return 1;
}

Texture image;
if (renderer is not null)
{
    if (isVideo)
    {
        renderer.Save(output);
        return 0;
    }
    image = renderer.DrawStoryboard(options);
}
else if (name == "visit")
{
    try
    {
        if (new Visit(options, window, output).Play() is not { } screenshots) return 0;
        image = screenshots;
    }
    catch (Exception e) when (e is StepException or TimeoutException)
    {
        Console.Error.WriteLine(e.Message);
        return 1;
    }
}
else if (output.EndsWith('/'))
    return IconRenderer.Draw(models, output, options) ? 0 : 1;
else if (isMany)
    image = new ContactSheet().Draw(models);
else if (options.Has("--film") && Resources.Load<SceneObject>(name) is { } model)
    image = new AnimationStrip(options).Draw(model);
else
{
    var scene = new SceneBuilder(options);
    if (!scene.Add(name))
    {
        Console.Error.WriteLine($"There is no model, template, scene or list \"{name}\"");
        return 1;
    }
    for (int i = 0; i < options.Number("--frames", 3); i++) FrameLoop.Step(1 / 60f);
    Painter.Current.Read(null, image = new Texture());
    Console.Out.WriteLine($"{window.Painter.Draws} draws, {window.Painter.Triangles} triangles");
}
var png = image.EncodePng();
if (output.EndsWith(".jpg", StringComparison.Ordinal))
{
    using var bitmap = SKBitmap.Decode(png);
    using var file = File.Create(output);
    bitmap.Encode(file, SKEncodedImageFormat.Jpeg, 88);
}
else File.WriteAllBytes(output, png);
Console.Out.WriteLine(output);
return 0;
