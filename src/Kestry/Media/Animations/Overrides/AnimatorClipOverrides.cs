using Kestry.Commands;

namespace Kestry.Animations;

/// <summary>Has an animator play other clips, for as long as they lie on its stack. They are loaded when they are wanted.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class AnimatorClipOverrides : Component
{
    [Authored] private Animator? _animator = null;

    private readonly OverrideHistory<AnimatorClipOverridesAsset> _history;
    private OverrideController? _overrideController;

    public AnimatorClipOverrides() => _history = new(asset => Cover() is { } controller ? new SetAnimationClipBindingsCommand(controller, CreateBindings(controller, asset)) : null);

    protected override void OnWake() => Cover();

    /// <summary>Clips may be laid over a thing that is still hidden, too.</summary>
    private OverrideController? Cover()
    {
        if (_overrideController == null && _animator != null && _animator.Controller is { } controller)
            _animator.Controller = _overrideController = new OverrideController { Name = controller.Name, Base = controller };
        return _overrideController;
    }

    protected override void OnDestroyed() => _history.Dispose();

    public void PushOverrides(AnimatorClipOverridesAssetReference reference)
    {
        ArgumentNullException.ThrowIfNull(reference);
        _history.Push(reference);
    }

    public AnimatorClipOverridesAssetReference? PopOverrides() => (AnimatorClipOverridesAssetReference?)_history.Pop();
    public void Clear() => _history.Clear();

    private static AnimationClipBindingList CreateBindings(OverrideController controller, AnimatorClipOverridesAsset asset)
    {
        var bindings = new AnimationClipBindingList(controller.Count);
        foreach (var (clip, _) in controller.GetAll())
        {
            var own = asset.Controller?[clip.Name];
            bindings.Add((clip, own ?? (asset.IsAdditive ? controller[clip] : null)));
        }
        return bindings;
    }
}
