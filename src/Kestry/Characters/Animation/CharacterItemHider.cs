namespace Kestry.Characters;

/// <summary>Hides items of a character while its animator is in the waiting state.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class CharacterItemHider : Component
{
    [Authored] private Animator? _animator = null;
    [Authored] private string _waitingStateName = "Waiting";
    [Authored] private SceneObject[] _renderObjects = [];

    protected override void Update()
    {
        if (_animator == null) return;
        bool isVisible = !_animator.Current(0).Is(_waitingStateName);
        foreach (var item in _renderObjects)
            if (item != null) item.SetActive(isVisible);
    }
}
