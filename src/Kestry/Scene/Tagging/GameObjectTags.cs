namespace Kestry.Tagging;

/// <summary>The tags of an object. Other code can use them to find the object until it is destroyed.</summary>
public sealed class GameObjectTags : Component
{
    [Authored] private List<Tag> _tags = [];

    private bool _isHidden, _isRetired;

    public event Action<GameObjectTags, Tag>? TagAdded;
    public event Action<GameObjectTags, Tag>? TagRemoved;

    public IReadOnlyList<Tag> Tags => _tags;

    protected override void OnWake() => Register();
    protected override void OnDestroyed() => UnRegister();

    public void Register()
    {
        if (_isRetired) return;
        _isHidden = false;
        foreach (var tag in _tags) tag.Add(Object);
    }

    /// <summary>
    /// Hides the object from searches until <see cref="Register"/> is called, even if new tags are added before that.
    /// </summary>
    public void UnRegister()
    {
        _isHidden = true;
        foreach (var tag in _tags) tag.Remove(Object);
    }

    /// <summary>Hides the object from searches for good, even if it continues to exist for a while.</summary>
    public void Retire()
    {
        UnRegister();
        _isRetired = true;
    }

    public void Add(Tag tag)
    {
        ArgumentNullException.ThrowIfNull(tag);
        if (_tags.Contains(tag)) return;
        _tags.Add(tag);
        if (!_isHidden) tag.Add(Object);
        Guard.Raise(TagAdded, this, tag);
    }

    public void Add(IEnumerable<Tag?> tags)
    {
        ArgumentNullException.ThrowIfNull(tags);
        foreach (var tag in tags)
            if (tag is not null) Add(tag);
    }

    public void Remove(Tag tag)
    {
        ArgumentNullException.ThrowIfNull(tag);
        if (!_tags.Remove(tag)) return;
        tag.Remove(Object);
        Guard.Raise(TagRemoved, this, tag);
    }

    public void Remove(IEnumerable<Tag?> tags)
    {
        ArgumentNullException.ThrowIfNull(tags);
        foreach (var tag in tags.ToArray())
            if (tag is not null) Remove(tag);
    }

    public void Clear() => Remove(_tags);

    public bool Contains(Tag tag)
    {
        ArgumentNullException.ThrowIfNull(tag);
        return _tags.Contains(tag);
    }

    /// <summary>Replaces all tags. Ignores tags that are not declared any more, which may occur in old files.</summary>
    public void FromStrings(IEnumerable<string> names)
    {
        ArgumentNullException.ThrowIfNull(names);
        Clear();
        foreach (var name in names)
            if (string.IsNullOrEmpty(name)) continue;
            else if (Tag.TryGetValue(name, out var tag)) Add(tag);
            else Log.WarnOnce($"{Name}: no tag \"{name}\" is declared, so it is ignored");
    }

    public List<string> ToStrings() => [.. _tags.Select(tag => tag.Value)];
}
