// Packs images into an atlas for sprites in the world (KestrySprite). The first command creates an atlas of all images
// in a folder. The second one updates it after images or settings have changed.
//   dotnet run --project art/atlas -- content/interface Atlases/TrackIcons art/sprites/TrackIcons
//   dotnet run --project art/atlas -- content/interface Atlases/TrackIcons
// The images must have the size for the largest resolution. The KestrySpriteAtlasBuilder in the template of the atlas
// has the settings.
using System.Globalization;
using System.Reflection;
using Atlas;

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
if (args.Length is not (2 or 3))
{
    Console.Error.WriteLine("Usage: dotnet run --project art/atlas -- CONTENT_FOLDER ATLAS_PATH [FOLDER_OF_IMAGES]; for examples, see art/atlas/Program.cs");
    return 1;
}
Log.Line += static (text, _, kind) =>
{
    if (kind is not (LogKind.Info or LogKind.Debug)) Console.Error.WriteLine($"{kind}: {text}");
};
KnownTypes.Add(Assembly.Load("Kestry"));
FrameLoop.BecomeMainThread();
var file = new AtlasFile(args[0], args[1]);
file.Find(args.Length == 3 ? args[2] : null);
try
{
    foreach (var line in file.Build()) Console.Out.WriteLine(line);
    return 0;
}
catch (InvalidDataException e)
{
    Console.Error.WriteLine(e.Message);
    return 1;
}
