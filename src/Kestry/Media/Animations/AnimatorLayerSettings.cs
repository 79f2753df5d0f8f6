namespace Kestry.Animations;

public interface IAnimatorLayerSettings
{
    int Index { get; }
    float Weight { get; }
    void Apply(Animator animator);
}

/// <summary>Sets the weight of an animator layer.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class AnimatorLayerSettings : IAnimatorLayerSettings
{
    [Authored] private int _index = 0;
    [Authored] private float _weight = 0;

    public int Index => _index;
    public float Weight => _weight;

    public void Apply(Animator animator)
    {
        ArgumentNullException.ThrowIfNull(animator);
        animator.SetWeight(_index, _weight);
    }
}
