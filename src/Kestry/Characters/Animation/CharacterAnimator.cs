using Kestry.Animations;

namespace Kestry.Characters;

/// <summary>Animates a character's body, its body parts and the items that it holds.</summary>
public interface ICharacterAnimator
{
    Animator? MainAnimator { get; }
    float GetFloat(AnimatorParameter parameter, float defaultValue);
    void SetBodyPartsAnimators(List<Animator> animators);
    void SetTrigger(AnimatorParameter parameter);
}

/// <summary>Base class for components that set the animator parameters for one kind of movement.</summary>
public abstract class CharacterAnimation : Component
{
    [Authored] private Animator? _mainBodyAnimator = null;

    public Animator? MainBodyAnimator
    {
        get => _mainBodyAnimator.OrNull();
        set => _mainBodyAnimator = value;
    }

    public List<Animator>? BodyPartsAnimators { get; set; }

    protected override void OnFieldsRestored() => _mainBodyAnimator ??= Get<Animator>();
}

public sealed class CharacterAnimator : Component, ICharacterAnimator
{
    [Authored] private Animator? _mainAnimator = null;
    [Authored] private List<Animator> _itemAnimators = [];
    [Authored] private List<CharacterAnimation> _drivers = [];
    private readonly List<Animator> _bodyPartsAnimators = [];

    /// <summary>If not authored, the first animator below this object is used.</summary>
    public Animator? MainAnimator => _mainAnimator.OrNull();

    protected override void OnFieldsRestored() => _mainAnimator ??= Object.InChildren<Animator>(inactive: true);

    protected override void OnWake()
    {
        if (MainAnimator is not { } main) return;
        foreach (var driver in _drivers)
            if (driver != null) driver.MainBodyAnimator = main;
    }

    public float GetFloat(AnimatorParameter parameter, float defaultValue)
    {
        ArgumentNullException.ThrowIfNull(parameter);
        return MainAnimator?.GetFloat(parameter.Hash) ?? defaultValue;
    }

    public void SetBodyPartsAnimators(List<Animator> animators)
    {
        ArgumentNullException.ThrowIfNull(animators);
        if (!ReferenceEquals(animators, _bodyPartsAnimators))
        {
            _bodyPartsAnimators.Clear();
            _bodyPartsAnimators.AddRange(animators);
        }
        foreach (var driver in _drivers)
            if (driver != null) driver.BodyPartsAnimators = animators;
        if (MainAnimator is { } main) main.Enabled = true;
        foreach (var animator in _bodyPartsAnimators.Concat(_itemAnimators))
            if (animator != null) animator.Enabled = true;
    }

    /// <summary>Sets the trigger for the body and for held items.</summary>
    public void SetTrigger(AnimatorParameter parameter)
    {
        ArgumentNullException.ThrowIfNull(parameter);
        MainAnimator?.SetTrigger(parameter.Hash);
        foreach (var item in _itemAnimators)
            if (item != null) item.SetTrigger(parameter.Hash);
    }
}
