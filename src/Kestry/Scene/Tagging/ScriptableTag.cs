namespace Kestry.Tagging;

/// <summary>A set that is stored as an asset. Code can change it while the app is running.</summary>
public abstract class SetAsset<T> : SettingsAsset, ISet<T>, IReadOnlyCollection<T> where T : class
{
    [Authored] protected List<T> List = [];
    [Authored] private bool _isReadOnly = false;

    private readonly HashSet<T> _set = [];

    public int Count => _set.Count;
    /// <summary>If true, changes through <see cref="ICollection{T}"/> throw an exception.</summary>
    /// <remarks>The set can still be changed through <see cref="ISet{T}"/>.</remarks>
    public bool IsReadOnly => _isReadOnly;

    protected override void OnFieldsRestored() => _set.UnionWith(List);

    public bool Add(T item)
    {
        ArgumentNullException.ThrowIfNull(item);
        if (!List.Contains(item)) List.Add(item);
        return _set.Add(item);
    }

    void ICollection<T>.Add(T item)
    {
        ThrowIfReadOnly();
        Add(item);
    }

    public bool Remove(T item)
    {
        ThrowIfReadOnly();
        List.Remove(item);
        return _set.Remove(item);
    }

    public void Clear()
    {
        ThrowIfReadOnly();
        List.Clear();
        _set.Clear();
    }

    public bool Contains(T item) => _set.Contains(item);
    public void CopyTo(T[] array, int arrayIndex) => Tag.CopyTo(_set, array, arrayIndex);
    public IEnumerator<T> GetEnumerator() => _set.GetEnumerator();
    IEnumerator IEnumerable.GetEnumerator() => GetEnumerator();

    public void UnionWith(IEnumerable<T> other) => Change(other, _set.UnionWith);
    public void IntersectWith(IEnumerable<T> other) => Change(other, _set.IntersectWith);
    public void ExceptWith(IEnumerable<T> other) => Change(other, _set.ExceptWith);
    public void SymmetricExceptWith(IEnumerable<T> other) => Change(other, _set.SymmetricExceptWith);
    public bool IsSubsetOf(IEnumerable<T> other) => _set.IsSubsetOf(other);
    public bool IsSupersetOf(IEnumerable<T> other) => _set.IsSupersetOf(other);
    public bool IsProperSubsetOf(IEnumerable<T> other) => _set.IsProperSubsetOf(other);
    public bool IsProperSupersetOf(IEnumerable<T> other) => _set.IsProperSupersetOf(other);
    public bool Overlaps(IEnumerable<T> other) => _set.Overlaps(other);
    public bool SetEquals(IEnumerable<T> other) => _set.SetEquals(other);

    private void Change(IEnumerable<T> other, Action<IEnumerable<T>> operation)
    {
        ArgumentNullException.ThrowIfNull(other);
        operation(other);
        List.Clear();
        List.AddRange(_set);
    }

    private void ThrowIfReadOnly()
    {
        if (_isReadOnly) throw new NotSupportedException($"\"{Name}\" is read-only.");
    }
}

/// <summary>A tag that is stored as an asset and found by its name.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ScriptableTag : SetAsset<EngineObject>
{
    private static readonly Dictionary<string, ScriptableTag> s_tagsByName = [];

    static ScriptableTag() => Statics.Resetting += s_tagsByName.Clear;

    public static IReadOnlyDictionary<string, ScriptableTag> All => s_tagsByName;
    /// <summary>Path of an optional file in the app package with a list of all tags.</summary>
    public static string SaveFilePath => Path.Combine(App.PackagedFolder, "Tagging", "ScriptableTagList");

    public static ScriptableTag GetOrCreate(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        if (s_tagsByName.TryGetValue(name, out var existing) && existing != null) return existing;
        var tag = Resources.Create<ScriptableTag>();
        tag.Name = name;
        return s_tagsByName[name] = tag;
    }

    public void GetElements<T>(ICollection<T> output) where T : class => Tag.Select(List, output, null);

    public void GetElements<T>(ICollection<T> output, Predicate<T> predicate) where T : class
    {
        ArgumentNullException.ThrowIfNull(output);
        ArgumentNullException.ThrowIfNull(predicate);
        Tag.Select(List, output, predicate);
    }
}
