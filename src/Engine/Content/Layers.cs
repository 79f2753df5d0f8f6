using System.Text.Json;

namespace Engine;

/// <summary>
/// The names of the 32 layers. Each object is on one layer, so that cameras and raycasts can leave out the objects on
/// some layers. Each content folder can name some layers in a file "Layers.json": {"Terrain": 8} gives layer 8 the name
/// "Terrain".
/// </summary>
public static class Layers
{
    internal const int Default = 0;
    private const int UI = 5;

    private static string?[]? s_names;

    static Layers() => Statics.Resetting += static () => (s_names, UIMask) = (null, 1 << UI);

    /// <summary>The layers on which the UI is drawn, in front of the world.</summary>
    /// <remarks>Set by the code that creates the camera for the UI.</remarks>
    public static LayerMask UIMask { get; set; } = 1 << UI;

    /// <summary>Returns -1 for an unknown name.</summary>
    public static int Find(string name) => Array.IndexOf(Names, name);

    /// <summary>Returns a message that says why <see cref="Find"/> has found nothing.</summary>
    internal static string Explain(string name) =>
        $"there is no layer \"{name}\"{Spelling.Hint(name, Names.OfType<string>())}";

    public static string NameOf(int layer) => layer is >= 0 and < 32 ? Names[layer] ?? "" : "";

    /// <summary>Unknown names are logged and ignored.</summary>
    public static int Mask(params ReadOnlySpan<string> layers)
    {
        int mask = 0;
        foreach (var name in layers)
            if (Find(name) is >= 0 and var layer) mask |= 1 << layer;
            else if (name.Length > 0) Log.WarnOnce(Explain(name));
        return mask;
    }

    private static string?[] Names => s_names ??= Read();

    private static string?[] Read()
    {
        var read = new string?[32];
        read[Default] = "Default";
        read[1] = "TransparentFX";
        read[2] = "Ignore Raycast";
        read[UI] = "UI";
        var definedIn = new ContentFile?[32];
        foreach (var file in Files.At("Layers"))
            try
            {
                using var document = JsonDocument.Parse(file.ReadBytes(), Blueprint.Options);
                foreach (var entry in document.RootElement.EnumerateObject())
                {
                    var (name, layer) = (entry.Name, entry.Value.GetInt32());
                    if (layer is < 0 or > 31)
                        Log.Error($"{file}: {name}: layer {layer} is not between 0 and 31");
                    else if (read[layer] is { } taken && taken != name)
                        Log.Error($"{file}: {name}: layer {layer} is already called \"{taken}\"{(definedIn[layer] is { } other ? $" in {other}" : "")}");
                    else if (Array.IndexOf(read, name) is >= 0 and var second && second != layer)
                        Log.Error($"{file}: {name} is already layer {second}{(definedIn[second] is { } other2 ? $" in {other2}" : "")}");
                    else
                        (read[layer], definedIn[layer]) = (name, file);
                }
            }
            catch (Exception e) when (e is JsonException or InvalidOperationException or FormatException)
            {
                Log.Error($"{file}: {Resources.Reason(e)}; the file is ignored");
            }
        return read;
    }
}

/// <summary>A set of layers. Bit 8 stands for layer 8, for example.</summary>
public readonly record struct LayerMask(int Bits)
{
    public static readonly LayerMask All = new(-1), None = new(0);

    public bool Has(int layer) => (Bits >> layer & 1) != 0;
    public static implicit operator int(LayerMask mask) => mask.Bits;
    public static implicit operator LayerMask(int bits) => new(bits);
}
