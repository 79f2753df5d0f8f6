namespace Engine;

/// <summary>
/// A shader with its values. A property that the shader lacks is passed over when set. Several renderers may share a material; one that
/// asks for its own gets a copy.
/// </summary>
public class Material : Asset
{
    private static readonly List<string> propertyNames = [];
    private static readonly Dictionary<string, int> propertyIds = [];

    private readonly Dictionary<string, object?> values = [];
    private readonly HashSet<string> keywords = [];
    private readonly Dictionary<string, (Vector2 Scale, Vector2 Offset)> tilings = [];
    private Shader shader = Shader.Toy;
    private int? queue;

    /// <summary>What most of the toy world is made of: all its colours are in the meshes.</summary>
    public static readonly Material Toy = new() { Name = "Toy" };

    public Material() { }
    public Material(Shader shader) => this.shader = shader;

    public Shader Shader
    {
        get => shader;
        set
        {
            shader = value;
            Version++;
        }
    }

    /// <summary>Counts the changes: for who keeps something worked out from it.</summary>
    public int Version { get; private set; }

    /// <summary>Opaque things have 2000 and are drawn first, transparent ones 3000.</summary>
    public int Queue { get => queue ?? shader.Queue; set { queue = value; Version++; } }
    public string RenderTypeTag { get; set { field = value; Version++; } } = "";

    public bool IsTransparent => Queue >= 2450 || Get<float>("_DestinationBlend") != 0;

    public Color Color { get => Get<Color>("_Color"); set => Set("_Color", value); }
    public Texture? MainTexture { get => Get<Texture>("_MainTex"); set => Set("_MainTex", value); }

    // What a settings file can say.
    [Authored] private string shaderName { get => shader.Name; set => Shader = Shader.Find(value) ?? throw new FormatException($"there is no shader \"{value}\""); }
    [Authored] private Color color { get => Color; set => Color = value; }
    [Authored] private Texture? texture { get => MainTexture; set => MainTexture = value; }
    [Authored] private Dictionary<string, float> numbers { get => Authored<float>(); set => Take(value); }
    [Authored] private Dictionary<string, Color> colors { get => Authored<Color>(); set => Take(value); }
    [Authored] private Dictionary<string, Texture> textures { get => Authored<Texture>(); set => Take(value); }

    public bool Has(string property) => shader.Properties.ContainsKey(property);

    public void Set(string property, object? value)
    {
        if (!Has(property)) return;
        values[property] = value;
        Version++;
    }

    public void Set(int propertyId, object? value) => Set(propertyNames[propertyId], value);

    public T? Get<T>(string property) =>
        (values.TryGetValue(property, out var value) || shader.Properties.TryGetValue(property, out value)) && value is T fitting ? fitting : default;

    public T? Get<T>(int propertyId) => Get<T>(propertyNames[propertyId]);

    public (Vector2 Scale, Vector2 Offset) GetTiling(string property) => tilings.GetValueOrDefault(property, (Vector2.One, Vector2.Zero));
    public void SetTiling(string property, Vector2 scale, Vector2 offset = default)
    {
        tilings[property] = (scale, offset);
        Version++;
    }

    public bool HasKeyword(string keyword) => keywords.Contains(keyword);
    public void Keyword(string keyword, bool on)
    {
        if (on ? keywords.Add(keyword) : keywords.Remove(keyword)) Version++;
    }

    /// <summary>A number for a property's name, the same for the whole run.</summary>
    public static int PropertyId(string name)
    {
        if (propertyIds.TryGetValue(name, out int id)) return id;
        propertyNames.Add(name);
        return propertyIds[name] = propertyNames.Count - 1;
    }

    public Material Copy() => (Material)MakeCopy();

    protected internal override Asset MakeCopy()
    {
        var copy = new Material(shader) { Name = Name, queue = queue, RenderTypeTag = RenderTypeTag };
        foreach (var (property, value) in values) copy.values[property] = value;
        foreach (var (property, tiling) in tilings) copy.tilings[property] = tiling;
        copy.keywords.UnionWith(keywords);
        return copy;
    }

    private Dictionary<string, T> Authored<T>() => values.Where(v => v.Value is T).ToDictionary(v => v.Key, v => (T)v.Value!);

    private void Take<T>(Dictionary<string, T> given)
    {
        foreach (var (property, value) in given)
            if (Has(property)) Set(property, value);
            else throw new FormatException($"the shader \"{shader.Name}\" has no \"{property}\"");
    }
}

/// <summary>Values that count for one renderer only, over those of its materials.</summary>
public sealed class PropertyBlock
{
    internal Dictionary<string, object?> Values { get; } = [];

    public void Set(string property, object? value) => Values[property] = value;
    public T? Get<T>(string property) => Values.GetValueOrDefault(property) is T value ? value : default;
    public void Clear() => Values.Clear();
    public bool IsEmpty => Values.Count == 0;
}
