namespace Engine;

/// <summary>
/// A shader with its values. A property that the shader lacks is passed over when set. Several renderers may share a material; one that
/// asks for its own gets a copy.
/// </summary>
public class Material : Asset
{
    internal struct Value
    {
        /// <summary>A number in its first part, a colour, or how often and from where a texture is laid on.</summary>
        public Vector4 Number;
        public Texture? Texture;
    }

    private static readonly int mainTexture = PropertyId("_MainTex"), color = PropertyId("_Color");

    /// <summary>What most of the toy world is made of: all its colours are in the meshes.</summary>
    public static readonly Material Toy = new() { Name = "Toy" };

    private Shader shader;
    private Value[] values;
    private Dictionary<int, Value>? others;                 // of earlier shaders: one of them may come back
    private SortedSet<string>? keywords;
    private int? queue;

    public Material() : this(Shader.Toy) { }

    public Material(Shader shader)
    {
        this.shader = shader;
        values = FirstValues(shader);
    }

    public Shader Shader
    {
        get => shader;
        set
        {
            if (ReferenceEquals(shader, value)) return;
            others ??= [];
            for (int i = 0; i < values.Length; i++) others[shader.Properties[i].Id] = values[i];
            values = FirstValues(value);
            for (int i = 0; i < values.Length; i++)
                if (value.Properties[i] is var property && !property.Name.EndsWith("Blend", StringComparison.Ordinal) && others.TryGetValue(property.Id, out var kept)) values[i] = kept;
            shader = value;
            Version++;
        }
    }

    /// <summary>Counts the changes: for who keeps something worked out from it.</summary>
    public int Version { get; private set; }

    /// <summary>Opaque things have 2000 and are drawn first, transparent ones 3000.</summary>
    public int Queue { get => queue ?? shader.Queue; set { queue = value; Version++; } }
    public string RenderTypeTag { get; set { field = value; Version++; } } = "";

    /// <summary>What lies behind it shines through: it is drawn after all others, the farthest first.</summary>
    public bool IsTransparent => Queue > 2500 || values[3].Number.X != 0;

    public Color Color { get => Get<Color>(color); set => Set(color, value); }
    public Texture? MainTexture { get => Get<Texture>(mainTexture); set => Set(mainTexture, value); }

    internal Value[] Values => values;
    /// <summary>Those that are on, with spaces between: what its shader does besides.</summary>
    internal string Keywords { get; private set; } = "";

    // ---- What a settings file can say ----

    [Authored] private string shaderName { get => shader.Name; set => Shader = Shader.Find(value) ?? throw new FormatException($"there is no shader \"{value}\""); }
    [Authored] private Dictionary<string, float> numbers { get => Authored<float>(PropertyKind.Number); set => Take(value, Set); }
    [Authored] private Dictionary<string, Color> colors { get => Authored<Color>(PropertyKind.Color); set => Take(value, Set); }
    [Authored] private Dictionary<string, Texture> textures { get => Authored<Texture>(PropertyKind.Texture); set => Take(value, Set); }
    [Authored] private Texture? texture { get => MainTexture; set => MainTexture = value; }
    [Authored] private Color tint { get => Color; set => Color = value; }

    // ---- Properties ----

    /// <summary>A number for a property's name, the same for the whole run.</summary>
    public static int PropertyId(string name) => PropertyNames.Number(name);

    public bool Has(string property) => Has(PropertyId(property));
    public bool Has(int propertyId) => shader.IndexOf(propertyId) >= 0;

    public void Set(string property, float value) => Set(PropertyId(property), value);
    public void Set(string property, Color value) => Set(PropertyId(property), value);
    public void Set(string property, Vector4 value) => Set(PropertyId(property), value);
    public void Set(string property, Texture? value) => Set(PropertyId(property), value);
    public void Set(int propertyId, float value) => Set(propertyId, new Vector4(value, 0, 0, 0));
    public void Set(int propertyId, Color value) => Set(propertyId, value.AsVector);

    public void Set(int propertyId, Vector4 value)
    {
        int place = shader.IndexOf(propertyId);
        if (place < 0 || values[place].Number == value) return;
        values[place].Number = value;
        Version++;
    }

    public void Set(int propertyId, Texture? value)
    {
        int place = shader.IndexOf(propertyId);
        if (place < 0 || ReferenceEquals(values[place].Texture, value)) return;
        values[place].Texture = value;
        Version++;
    }

    /// <summary>A float, colour, vector or texture; nothing or 0 where the shader has no such property.</summary>
    public T? Get<T>(string property) => Get<T>(PropertyId(property));
    public T? Get<T>(int propertyId) => shader.IndexOf(propertyId) is >= 0 and var place ? Read<T>(values[place]) : default;

    public (Vector2 Scale, Vector2 Offset) GetTiling(string property) =>
        Get<Vector4>(property) is var v && Has(property) ? (new(v.X, v.Y), new(v.Z, v.W)) : (Vector2.One, Vector2.Zero);
    public void SetTiling(string property, Vector2 scale, Vector2 offset = default) => Set(property, new Vector4(scale, offset.X, offset.Y));

    public void Keyword(string keyword, bool on)
    {
        if (!(on ? (keywords ??= []).Add(keyword) : keywords?.Remove(keyword) ?? false)) return;
        Keywords = string.Join(' ', keywords);
        Version++;
    }

    internal static T? Read<T>(in Value value)
    {
        if (typeof(T) == typeof(float)) return (T)(object)value.Number.X;
        if (typeof(T) == typeof(Color)) return (T)(object)Color.From(value.Number);
        if (typeof(T) == typeof(Vector4)) return (T)(object)value.Number;
        return value.Texture is T texture ? texture : default;
    }

    // ---- Copies ----

    public Material Copy() => (Material)MakeCopy();

    protected internal override Asset MakeCopy()
    {
        var copy = new Material(shader) { Name = Name, queue = queue, RenderTypeTag = RenderTypeTag };
        values.CopyTo(copy.values, 0);
        if (others is not null) copy.others = new(others);
        if (keywords is not null) (copy.keywords, copy.Keywords) = ([.. keywords], Keywords);
        return copy;
    }

    private static Value[] FirstValues(Shader of)
    {
        var first = new Value[of.Properties.Length];
        for (int i = 0; i < first.Length; i++) first[i].Number = of.Properties[i].First;
        return first;
    }

    private Dictionary<string, T> Authored<T>(PropertyKind kind) =>
        shader.Properties.Where(property => property.Kind == kind && Get<T>(property.Id) is not null).ToDictionary(property => property.Name, property => Get<T>(property.Id)!);

    private void Take<T>(Dictionary<string, T> given, Action<string, T> set)
    {
        foreach (var (property, value) in given)
            if (Has(property)) set(property, value);
            else throw new FormatException($"the shader \"{shader.Name}\" has no \"{property}\"");
    }
}

/// <summary>Values that count for one renderer only, over those of its materials.</summary>
public sealed class PropertyBlock
{
    private readonly List<(int Id, Material.Value Value)> values = [];

    public bool IsEmpty => values.Count == 0;

    public void Set(string property, float value) => Set(Material.PropertyId(property), new Material.Value { Number = new(value, 0, 0, 0) });
    public void Set(string property, Color value) => Set(Material.PropertyId(property), new Material.Value { Number = value.AsVector });
    public void Set(string property, Vector4 value) => Set(Material.PropertyId(property), new Material.Value { Number = value });
    public void Set(string property, Texture? value) => Set(Material.PropertyId(property), new Material.Value { Number = new(1, 1, 0, 0), Texture = value });

    public T? Get<T>(string property) => Find(Material.PropertyId(property), out var value) ? Material.Read<T>(value) : default;

    public void Clear() => values.Clear();

    internal bool Find(int propertyId, out Material.Value value)
    {
        for (int i = 0; i < values.Count; i++)
            if (values[i].Id == propertyId)
            {
                value = values[i].Value;
                return true;
            }
        value = default;
        return false;
    }

    internal void CopyFrom(PropertyBlock? from)
    {
        values.Clear();
        if (from is not null) values.AddRange(from.values);
    }

    private void Set(int propertyId, Material.Value value)
    {
        int place = values.FindIndex(other => other.Id == propertyId);
        if (place < 0) values.Add((propertyId, value));
        else values[place] = (propertyId, value);
    }
}

internal static class PropertyNames
{
    private static readonly Dictionary<string, int> numbers = [];

    public static int Number(string name)
    {
        if (!numbers.TryGetValue(name, out int number)) numbers[name] = number = numbers.Count;
        return number;
    }
}
