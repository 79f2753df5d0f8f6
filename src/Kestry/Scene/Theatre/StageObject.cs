using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>An object in a stage that can be found by its tags while it is active.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class StageObject : Component
{
    public sealed class StageObjectTag(string value) : Tag(value);

    [Authored] private bool _hasChildren = false, _isScenery = false;
    [Authored] private List<Tag>? _tags = [];

    public bool HasChildren => _hasChildren;
    public bool IsScenery => _isScenery;

    protected override void OnEnabled()
    {
        if (_tags is not null) AddToEach(_tags, Object);
    }

    protected override void OnDisabled()
    {
        if (_tags is not null) RemoveFromEach(_tags, Object);
    }

    public static void AddToEach(List<Tag> tags, SceneObject instance)
    {
        ArgumentNullException.ThrowIfNull(tags);
        ArgumentNullException.ThrowIfNull(instance);
        foreach (var tag in tags) tag?.Add(instance);
    }

    public static void RemoveFromEach(List<Tag> tags, SceneObject instance)
    {
        ArgumentNullException.ThrowIfNull(tags);
        ArgumentNullException.ThrowIfNull(instance);
        foreach (var tag in tags) tag?.Remove(instance);
    }
}
