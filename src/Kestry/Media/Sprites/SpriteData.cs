namespace Kestry.Sprites;

public enum KestrySpriteAnchor
{
    TopLeft, TopCenter, TopRight,
    MiddleLeft, MiddleCenter, MiddleRight,
    BottomLeft, BottomCenter, BottomRight,
    Custom
}

/// <summary>One sprite in one resolution: a small mesh that shows a part of an atlas page.</summary>
public sealed class SpriteData
{
    [Authored] public string Name = "";
    [Authored] public Vector3[] Vertices = [];
    [Authored] public Vector2[] Uvs = [];
    [Authored] public int[] Indices = [0, 3, 1, 2, 3, 0];
    /// <summary>Path or key of the atlas page's material.</summary>
    [Authored] public string Material = "";
    [Authored] public string SourceTextureGuid = "";
    [Authored] public KestrySpriteAnchor Anchor;
}

/// <summary>The old format of sprites, which only an authoring tool still reads.</summary>
public sealed class LegacySpriteData
{
    [Authored] public string Name = "";
    [Authored] public Vector3[] Vertices = [];
    [Authored] public Vector2[] Uvs = [];
    [Authored] public int[] Indices = [0, 3, 1, 2, 3, 0];
    [Authored] public Material? Material;
    [Authored] public string SourceTextureGuid = "";
}

/// <summary>A dictionary that is stored as a list of keys and a list of values.</summary>
public class KestrySpriteDictionary<TKey, TValue> where TKey : notnull
{
    [Authored] private List<TKey> _keys = [];
    [Authored] private List<TValue> _values = [];
    private Dictionary<TKey, TValue>? _dictionary;

    /// <summary>Created from the stored lists on first use.</summary>
    public Dictionary<TKey, TValue> KestrySpriteDictionaryData
    {
        get
        {
            if (_dictionary is null) OnAfterDeserialize();
            return _dictionary!;
        }
    }

    public List<TKey> Keys => _keys;
    public List<TValue> Values => _values;

    public TValue this[TKey key]
    {
        get => KestrySpriteDictionaryData[key];
        set => KestrySpriteDictionaryData[key] = value;
    }

    public void Add(TKey key, TValue value) => KestrySpriteDictionaryData.Add(key, value);
    public void Clear() => KestrySpriteDictionaryData.Clear();

    public void OnBeforeSerialize()
    {
        _keys = [.. KestrySpriteDictionaryData.Keys];
        _values = [.. KestrySpriteDictionaryData.Values];
    }

    public void OnAfterDeserialize()
    {
        if (_keys.Count != _values.Count)
            throw new InvalidDataException($"There are {_keys.Count} keys and {_values.Count} values after deserialization. Make sure that both key and value types are serializable.");
        _dictionary = new(_keys.Count);
        for (int i = 0; i < _keys.Count; i++) _dictionary.Add(_keys[i], _values[i]);
    }
}

public sealed class DictionaryStringSpriteData : KestrySpriteDictionary<string, SpriteData>;

/// <summary>A resolution in the settings of the atlas builder. Larger resolutions are sorted first.</summary>
public class AssetResolution : IComparable<AssetResolution>
{
    public const int DefaultTextureMaximumSize = 1024, DefaultDicingSize = 64;

    [Authored] private float _scale = 1;
    [Authored] private int _dicingSize = DefaultDicingSize;
    [Authored] public int MaxAtlasSize = DefaultTextureMaximumSize;
    [Authored] public bool IsEnabled = true;

    public float Scale { get => _scale; set => _scale = value > 0 ? value : _scale; }
    /// <summary>Edge length in pixels of the squares into which images can be cut.</summary>
    public int DicingSize { get => _dicingSize; set => _dicingSize = value > 1 ? value : _dicingSize; }

    public int CompareTo(AssetResolution? other) => other is null ? -1 : other.Scale.CompareTo(Scale);
    public static bool operator ==(AssetResolution? a, AssetResolution? b) =>
        a is null ? b is null : b is not null && a.Scale == b.Scale;
    public static bool operator !=(AssetResolution? a, AssetResolution? b) => !(a == b);
    public override bool Equals(object? other) => ReferenceEquals(this, other);
    public override int GetHashCode() => System.Runtime.CompilerServices.RuntimeHelpers.GetHashCode(this);
    public override string ToString() => $"@{Scale}x";
}

/// <summary>All sprites of an atlas in one resolution.</summary>
public sealed class AtlasDataResolution
{
    [Authored] private float _scale = 1;
    [Authored] private DictionaryStringSpriteData _spriteDataList = new();

    public AtlasDataResolution() { }
    public AtlasDataResolution(float scale) => _scale = scale;

    /// <summary>The <see cref="KestrySprite.ScreenScale"/> from which this resolution is used.</summary>
    public float Scale => _scale;
    public DictionaryStringSpriteData SpriteDataList => _spriteDataList;
    public void ClearData() => _spriteDataList.Clear();
    public override string ToString() => $"@{Scale}x";
}
