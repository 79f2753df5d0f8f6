namespace Engine;

/// <summary>
/// A shader and the values of its properties. Setting a property that the shader doesn't have does nothing.
/// </summary>
/// <remarks>
/// Several renderers can share a material. <see cref="Renderer.Material"/> gives a renderer its own copy.
/// </remarks>
public class Material : Asset
{
    internal struct Value
    {
        /// <summary>
        /// Contains a number in X, a colour, or the tiling of a texture: scale in X and Y, offset in Z and W.
        /// </summary>
        public Vector4 Number;
        public Texture? Texture;
    }

    private static readonly int s_mainTexture = PropertyId("_MainTex"), s_color = PropertyId("_Color");

    /// <summary>Default material of models whose colours are stored in their meshes.</summary>
    public static readonly Material Toy = new() { Name = "Toy" };

    private Shader _shader;
    private Value[] _values;
    /// <summary>Values that were set for earlier shaders.</summary>
    /// <remarks>They are used again if a later shader has the same property.</remarks>
    private Dictionary<int, Value>? _previousValues;
    private SortedSet<string>? _keywords;
    private int? _queue;

    public Material() : this(Shader.Toy) { }

    public Material(Shader shader)
    {
        _shader = shader;
        _values = DefaultValues(shader);
    }

    public Shader Shader
    {
        get => _shader;
        set
        {
            if (ReferenceEquals(_shader, value)) return;
            _previousValues ??= [];
            for (int i = 0; i < _values.Length; i++) _previousValues[_shader.Properties[i].Id] = _values[i];
            _values = DefaultValues(value);
            // Blend factors are not kept, because the new shader determines whether the material is transparent.
            for (int i = 0; i < _values.Length; i++)
            {
                var property = value.Properties[i];
                if (property.Name.EndsWith("Blend", StringComparison.Ordinal)) continue;
                if (_previousValues.TryGetValue(property.Id, out var kept)) _values[i] = kept;
            }
            _shader = value;
            Version++;
        }
    }

    /// <summary>Increases with every change, so that caches can detect it.</summary>
    public int Version { get; private set; }

    /// <summary>The place in the drawing order: materials with lower values are drawn first.</summary>
    /// <remarks>Opaque ones usually have 2000, transparent ones 3000.</remarks>
    public int Queue { get => _queue ?? _shader.Queue; set { _queue = value; Version++; } }
    /// <summary>"Opaque" or "Transparent". Has no effect on how the material is drawn.</summary>
    public string RenderTypeTag { get; set { field = value; Version++; } } = "";

    /// <summary>True if the background shows through the material.</summary>
    /// <remarks>Transparent materials are drawn after all others, the farthest first.</remarks>
    public bool IsTransparent => Queue > 2500 || _values[3].Number.X != 0;      // "_DestinationBlend"

    public Color Color { get => Get<Color>(s_color); set => Set(s_color, value); }
    public Texture? MainTexture { get => Get<Texture>(s_mainTexture); set => Set(s_mainTexture, value); }

    internal Value[] Values => _values;
    /// <summary>The enabled keywords, separated by spaces. Each is a #define in the shader's source code.</summary>
    internal string Keywords { get; private set; } = "";

    // ---- Fields of content files ----

    [Authored] private string shaderName
    {
        get => _shader.Name;
        set => Shader = Shader.Find(value) ?? throw new FormatException($"there is no shader \"{value}\"");
    }

    [Authored] private Dictionary<string, float> numbers
    {
        get => ValuesOf<float>(PropertyKind.Number);
        set => SetAll(value, Set);
    }

    [Authored] private Dictionary<string, Color> colors
    {
        get => ValuesOf<Color>(PropertyKind.Color);
        set => SetAll(value, Set);
    }

    [Authored] private Dictionary<string, Texture> textures
    {
        get => ValuesOf<Texture>(PropertyKind.Texture);
        set => SetAll(value, Set);
    }
    [Authored] private Texture? texture { get => MainTexture; set => MainTexture = value; }
    [Authored] private Color tint { get => Color; set => Color = value; }

    // ---- Properties ----

    /// <summary>Returns the ID of a property name. It stays the same until the program ends.</summary>
    public static int PropertyId(string name) => PropertyNames.GetId(name);

    public bool Has(string property) => Has(PropertyId(property));
    public bool Has(int propertyId) => _shader.IndexOf(propertyId) >= 0;

    public void Set(string property, float value) => Set(PropertyId(property), value);
    public void Set(string property, Color value) => Set(PropertyId(property), value);
    public void Set(string property, Vector4 value) => Set(PropertyId(property), value);
    public void Set(string property, Texture? value) => Set(PropertyId(property), value);
    public void Set(int propertyId, float value) => Set(propertyId, new Vector4(value, 0, 0, 0));
    public void Set(int propertyId, Color value) => Set(propertyId, value.AsVector);

    public void Set(int propertyId, Vector4 value)
    {
        int index = _shader.IndexOf(propertyId);
        if (index < 0 || _values[index].Number == value) return;
        _values[index].Number = value;
        Version++;
    }

    public void Set(int propertyId, Texture? value)
    {
        int index = _shader.IndexOf(propertyId);
        if (index < 0 || ReferenceEquals(_values[index].Texture, value)) return;
        _values[index].Texture = value;
        Version++;
    }

    /// <summary>Returns a float, colour, vector or texture.</summary>
    /// <remarks>If the shader doesn't have the property, the result is null or 0.</remarks>
    public T? Get<T>(string property) => Get<T>(PropertyId(property));
    public T? Get<T>(int propertyId)
    {
        int index = _shader.IndexOf(propertyId);
        return index >= 0 ? Read<T>(_values[index]) : default;
    }

    public (Vector2 Scale, Vector2 Offset) GetTiling(string property)
    {
        if (!Has(property)) return (Vector2.One, Vector2.Zero);
        var tiling = Get<Vector4>(property);
        return (new(tiling.X, tiling.Y), new(tiling.Z, tiling.W));
    }

    public void SetTiling(string property, Vector2 scale, Vector2 offset = default) =>
        Set(property, new Vector4(scale, offset.X, offset.Y));

    public void SetKeyword(string keyword, bool on)
    {
        if (!(on ? (_keywords ??= []).Add(keyword) : _keywords?.Remove(keyword) ?? false)) return;
        Keywords = string.Join(' ', _keywords);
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
        var copy = new Material(_shader) { Name = Name, _queue = _queue, RenderTypeTag = RenderTypeTag };
        _values.CopyTo(copy._values, 0);
        if (_previousValues is not null) copy._previousValues = new(_previousValues);
        if (_keywords is not null) (copy._keywords, copy.Keywords) = ([.. _keywords], Keywords);
        return copy;
    }

    private static Value[] DefaultValues(Shader shader)
    {
        var defaults = new Value[shader.Properties.Length];
        for (int i = 0; i < defaults.Length; i++) defaults[i].Number = shader.Properties[i].DefaultValue;
        return defaults;
    }

    private Dictionary<string, T> ValuesOf<T>(PropertyKind kind)
    {
        var set = _shader.Properties.Where(property => property.Kind == kind && Get<T>(property.Id) is not null);
        return set.ToDictionary(static property => property.Name, property => Get<T>(property.Id)!);
    }

    private void SetAll<T>(Dictionary<string, T> newValues, Action<string, T> set)
    {
        foreach (var (property, value) in newValues)
            if (Has(property)) set(property, value);
            else throw new FormatException($"the shader \"{_shader.Name}\" has no property \"{property}\"");
    }
}

/// <summary>Property values for a single renderer, which override those of its materials.</summary>
public sealed class PropertyBlock
{
    private readonly List<(int Id, Material.Value Value)> _values = [];

    public bool IsEmpty => _values.Count == 0;

    public void Set(string property, float value) => Set(property, new Vector4(value, 0, 0, 0));
    public void Set(string property, Color value) => Set(property, value.AsVector);

    public void Set(string property, Vector4 value) =>
        Set(Material.PropertyId(property), new Material.Value { Number = value });

    public void Set(string property, Texture? value) =>
        Set(Material.PropertyId(property), new Material.Value { Number = new(1, 1, 0, 0), Texture = value });

    public T? Get<T>(string property) =>
        Find(Material.PropertyId(property), out var value) ? Material.Read<T>(value) : default;

    public void Clear() => _values.Clear();

    internal bool Find(int propertyId, out Material.Value value)
    {
        for (int i = 0; i < _values.Count; i++)
            if (_values[i].Id == propertyId)
            {
                value = _values[i].Value;
                return true;
            }
        value = default;
        return false;
    }

    internal void CopyFrom(PropertyBlock? from)
    {
        _values.Clear();
        if (from is not null) _values.AddRange(from._values);
    }

    private void Set(int propertyId, Material.Value value)
    {
        int index = _values.FindIndex(other => other.Id == propertyId);
        if (index < 0) _values.Add((propertyId, value));
        else _values[index] = (propertyId, value);
    }
}

internal static class PropertyNames
{
    private static readonly Dictionary<string, int> s_numbers = [];

    public static int GetId(string name)
    {
        if (!s_numbers.TryGetValue(name, out int number)) s_numbers[name] = number = s_numbers.Count;
        return number;
    }
}
