using Kestry.Commands;

namespace Kestry.Animations;

/// <summary>
/// Temporarily replaces the controller of an animator. <see cref="PopOverrides"/> reverts the last call of
/// <see cref="PushOverrides"/>.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AnimatorControllerOverrides : Component
{
    [Authored] private Animator? _animator = null;

    private readonly OverrideHistory<Controller> _history;

    public AnimatorControllerOverrides() => _history = new(CreateCommand);

    protected override void OnDestroyed() => _history.Dispose();

    private SetRuntimeAnimatorControllerCommand? CreateCommand(Controller controller) =>
        _animator == null ? null : new(_animator, controller);

    public void PushOverrides(RuntimeAnimatorControllerReference reference)
    {
        ArgumentNullException.ThrowIfNull(reference);
        _history.Push(reference);
    }

    public RuntimeAnimatorControllerReference? PopOverrides() => (RuntimeAnimatorControllerReference?)_history.Pop();
    public void Clear() => _history.Clear();
}
