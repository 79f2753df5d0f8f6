// Packs pictures into an atlas, whose sprites stand in the world (KestrySprite):
//   dotnet run --project art/atlas -- content/interface Atlases/TrackIcons art/sprites/TrackIcons     a new one, of all pictures in a folder
//   dotnet run --project art/atlas -- content/interface Atlases/TrackIcons                            again, after pictures or settings have changed
// The pictures are as large as the largest resolution wants them. How the atlas is made is said in its template, by its KestrySpriteAtlasBuilder.
using System.Globalization;
using System.Reflection;
using Atlas;

CultureInfo.DefaultThreadCurrentCulture = CultureInfo.CurrentCulture = CultureInfo.InvariantCulture;
if (args.Length is not (2 or 3))
{
    Console.Error.WriteLine("which room of the content, which path in it, and for a new atlas: which folder of pictures?");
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
