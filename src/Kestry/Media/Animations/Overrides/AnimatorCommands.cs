using Kestry.Animations;

namespace Kestry.Commands;

/// <summary>Replaces the clips of an override controller. Reverting the command restores the previous clips.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class SetAnimationClipBindingsCommand(OverrideController receiver, AnimationClipBindingList value)
    : SetValueCommand<OverrideController, AnimationClipBindingList>(receiver, value)
{
    protected override AnimationClipBindingList GetValue(OverrideController? receiver)
    {
        ArgumentNullException.ThrowIfNull(receiver);
        var bindings = new AnimationClipBindingList(receiver.Count);
        bindings.AddRange(receiver.GetAll());
        return bindings;
    }

    protected override void SetValue(OverrideController? receiver, AnimationClipBindingList? value)
    {
        ArgumentNullException.ThrowIfNull(receiver);
        receiver.Apply(value ?? []);
    }
}

/// <summary>Replaces the controller of an animator. Reverting the command restores the previous controller.</summary>
public sealed class SetRuntimeAnimatorControllerCommand(Animator receiver, Controller value)
    : SetValueCommand<Animator, Controller>(receiver, value)
{
    protected override Controller? GetValue(Animator? receiver)
    {
        ArgumentNullException.ThrowIfNull(receiver);
        return receiver.Controller;
    }

    protected override void SetValue(Animator? receiver, Controller? value)
    {
        ArgumentNullException.ThrowIfNull(receiver);
        receiver.Controller = value;
    }
}
