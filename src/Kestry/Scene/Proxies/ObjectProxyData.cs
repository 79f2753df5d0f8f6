namespace Kestry.Proxies;

/// <summary>What is stored of an object that the child may move or that comes and goes with the view.</summary>
[Known]
public class ObjectProxyData
{
    private const string Ending = ".object";

    [Authored] public AssetReference? AssetReference { get; set; }
    /// <summary>Around the object, as seen from the proxy's place.</summary>
    [Authored] public Box Bounds { get; set; } = new(Vector3.Zero, Vector3.One);
    [Authored] public SerializableGuid? ID { get; set; } = SerializableGuid.NewGuid();
    [Authored] public string? Name { get; set; }
    [Authored] public Vector3 Position { get; set; }
    /// <summary>Degrees.</summary>
    [Authored] public Vector3 Rotation { get; set; }
    [Authored] public Vector3 Scale { get; set; } = Vector3.One;
    /// <summary>Off, it is neither written nor read: the object always is as it was authored.</summary>
    [Authored] public bool SerializeData { get; set; } = true;
    [Authored] public IList<string>? Tags { get; set; } = new List<string>();

    /// <summary>A damaged file may hold any number. A single thing of infinite size stops the physics of its whole place, and one without any is as good as gone.</summary>
    /// <param name="authoredScale">None has what was made while playing: only its record knows how large it is.</param>
    internal bool IsPlausible(Vector3? authoredScale) => IsBelow(Position, 1e5f) && IsBelow(Rotation, 1e5f)
        && IsSize(Scale.X, authoredScale?.X) && IsSize(Scale.Y, authoredScale?.Y) && IsSize(Scale.Z, authoredScale?.Z);

    // What is authored without any size grows while playing.
    private static bool IsSize(float scale, float? authored) => scale == authored || (authored is { } own and not 0 ? scale / own is >= 0.1f and <= 10 : Math.Abs(scale) is >= 0.01f and <= 100);

    private static bool IsBelow(Vector3 value, float limit) => Vector3.Abs(value) is var size && size.X < limit && size.Y < limit && size.Z < limit;

    private static string Folder => Path.Combine(App.PersistentFolder, "Proxies");

    public static string GetFilePath(SerializableGuid id) => Path.Combine(Folder, id + Ending);
    /// <summary>Of all there are, of whatever kind.</summary>
    public static string[] GetFiles() => Directory.Exists(Folder) ? Directory.GetFiles(Folder, "*" + Ending) : [];
}
