namespace Kestry.Tagging;

/// <summary>The tags of an object, under which it is found as long as it exists.</summary>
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

    /// <summary>It is not found until it registers again, whatever tags it gets meanwhile.</summary>
    public void UnRegister()
    {
        _isHidden = true;
        foreach (var tag in _tags) tag.Remove(Object);
    }

    /// <summary>It is never found again, though it may still exist for a while.</summary>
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

    /// <summary>Takes these in place of its own. One that nobody declares any more, as in an old file, is left out.</summary>
    public void FromStrings(IEnumerable<string> names)
    {
        ArgumentNullException.ThrowIfNull(names);
        Clear();
        foreach (var name in names)
            if (string.IsNullOrEmpty(name)) continue;
            else if (Tag.TryGetValue(name, out var tag)) Add(tag);
            else Log.WarnOnce($"{Name}: nobody declares the tag \"{name}\"; it is left out");
    }

    public List<string> ToStrings() => [.. _tags.Select(tag => tag.Value)];
}
