namespace Kestry.Proxies;

/// <summary>
/// The saved data of an <see cref="ObjectProxy"/>, such as the position to which the player has moved its object.
/// </summary>
[Known]
public class ObjectProxyData
{
    private const string FileExtension = ".object";

    [Authored] public AssetReference? AssetReference { get; set; }
    /// <summary>Bounds of the object, relative to the position of the proxy.</summary>
    [Authored] public Box Bounds { get; set; } = new(Vector3.Zero, Vector3.One);
    [Authored] public SerializableGuid? ID { get; set; } = SerializableGuid.NewGuid();
    [Authored] public string? Name { get; set; }
    [Authored] public Vector3 Position { get; set; }
    /// <summary>Euler angles in degrees.</summary>
    [Authored] public Vector3 Rotation { get; set; }
    [Authored] public Vector3 Scale { get; set; } = Vector3.One;
    /// <summary>
    /// If false, this data is neither saved nor loaded, and the object always has its authored state.
    /// </summary>
    [Authored] public bool SerializeData { get; set; } = true;
    [Authored] public IList<string>? Tags { get; set; } = new List<string>();

    /// <summary>Returns false for values that can only come from a damaged file.</summary>
    /// <remarks>
    /// A single object of infinite size would stop the physics of the whole stage, and an object without size would be
    /// invisible.
    /// </remarks>
    /// <param name="authoredScale">
    /// Null for objects that were created at runtime: their size is only known from the saved data.
    /// </param>
    internal bool IsPlausible(Vector3? authoredScale) => IsBelow(Position, 1e5f) && IsBelow(Rotation, 1e5f)
        && IsSize(Scale.X, authoredScale?.X) && IsSize(Scale.Y, authoredScale?.Y) && IsSize(Scale.Z, authoredScale?.Z);

    // The saved scale may differ from the authored one by a factor of up to 10. If the authored scale is unknown, or 0
    // because the object grows during the game, the saved scale must be from 0.01 to 100.
    private static bool IsSize(float scale, float? authored)
    {
        if (scale == authored) return true;
        if (authored is null or 0) return Math.Abs(scale) is >= 0.01f and <= 100;
        return scale / authored is >= 0.1f and <= 10;
    }

    private static bool IsBelow(Vector3 value, float limit)
    {
        var size = Vector3.Abs(value);
        return size.X < limit && size.Y < limit && size.Z < limit;
    }

    private static string Folder => Path.Combine(App.PersistentFolder, "Proxies");

    public static string GetFilePath(SerializableGuid id) => Path.Combine(Folder, id + FileExtension);
    /// <summary>Returns the paths of the save files of all proxies, including those in other stages.</summary>
    public static string[] GetFiles() =>
        Directory.Exists(Folder) ? Directory.GetFiles(Folder, "*" + FileExtension) : [];
}
