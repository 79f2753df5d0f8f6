using Kestry.Commands;

namespace Kestry.Animations;

/// <summary>
/// Temporarily replaces clips of an animator. <see cref="PopOverrides"/> reverts the last call of
/// <see cref="PushOverrides"/>.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AnimatorClipOverrides : Component
{
    [Authored] private Animator? _animator = null;

    private readonly OverrideHistory<AnimatorClipOverridesAsset> _history;
    private OverrideController? _overrideController;

    public AnimatorClipOverrides() => _history = new(CreateCommand);

    protected override void OnWake() => GetOverrideController();

    /// <summary>
    /// Creates the controller on first use: overrides can be pushed before <see cref="OnWake"/>, while the object is
    /// still inactive.
    /// </summary>
    private OverrideController? GetOverrideController()
    {
        if (_overrideController == null && _animator != null && _animator.Controller is { } controller)
        {
            _overrideController = new OverrideController { Name = controller.Name, Base = controller };
            _animator.Controller = _overrideController;
        }
        return _overrideController;
    }

    private SetAnimationClipBindingsCommand? CreateCommand(AnimatorClipOverridesAsset asset) =>
        GetOverrideController() is { } controller ? new(controller, CreateBindings(controller, asset)) : null;

    protected override void OnDestroyed() => _history.Dispose();

    public void PushOverrides(AnimatorClipOverridesAssetReference reference)
    {
        ArgumentNullException.ThrowIfNull(reference);
        _history.Push(reference);
    }

    public AnimatorClipOverridesAssetReference? PopOverrides() => (AnimatorClipOverridesAssetReference?)_history.Pop();
    public void Clear() => _history.Clear();

    private static AnimationClipBindingList CreateBindings(
        OverrideController controller, AnimatorClipOverridesAsset asset)
    {
        var bindings = new AnimationClipBindingList(controller.Count);
        foreach (var (clip, _) in controller.GetAll())
        {
            var replacement = asset.Controller?[clip.Name];
            bindings.Add((clip, replacement ?? (asset.IsAdditive ? controller[clip] : null)));
        }
        return bindings;
    }
}
