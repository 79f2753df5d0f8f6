using System.Text.Json;

namespace Engine;

/// <summary>
/// The 32 layers by name. Each room may add some in a file "Layers.json" of its own: {"Terrain": 8}.
/// </summary>
public static class Layers
{
    private static string?[]? names;

    static Layers() => Statics.Resetting += () => names = null;

    /// <summary>-1 for an unknown name.</summary>
    public static int Find(string name) => Array.IndexOf(Names, name);

    public static string NameOf(int layer) => layer is >= 0 and < 32 ? Names[layer] ?? "" : "";

    /// <summary>Unknown names give no bit.</summary>
    public static int Mask(params ReadOnlySpan<string> of)
    {
        int mask = 0;
        foreach (var name in of)
            if (Find(name) is >= 0 and var layer) mask |= 1 << layer;
        return mask;
    }

    private static string?[] Names => names ??= Read();

    private static string?[] Read()
    {
        var read = new string?[32];
        read[0] = "Default";
        read[1] = "TransparentFX";
        read[2] = "Ignore Raycast";
        read[5] = "UI";
        foreach (var part in Resources.LoadParts<TextAsset>("Layers"))
            foreach (var (name, layer) in JsonSerializer.Deserialize<Dictionary<string, int>>(part.Text) ?? [])
                if (layer is < 0 or > 31 || read[layer] is { } taken && taken != name) Log.Error($"layer {layer} cannot be \"{name}\": it is {(layer is < 0 or > 31 ? "not from 0 to 31" : $"\"{read[layer]}\"")}");
                else read[layer] = name;
        return read;
    }
}

/// <summary>A set of layers.</summary>
public readonly record struct LayerMask(int Bits)
{
    public static readonly LayerMask All = new(-1), None = new(0);

    public bool Has(int layer) => (Bits >> layer & 1) != 0;
    public static implicit operator int(LayerMask mask) => mask.Bits;
    public static implicit operator LayerMask(int bits) => new(bits);
}
