namespace Kestry.Animations;

/// <summary>Animators that are steered together, by the numbers of their parameters.</summary>
public interface IAnimatorCollection
{
    void ResetTrigger(int id);
    void SetBool(int id, bool value);
    void SetFloat(int id, float value);
    void SetInteger(int id, int value);
    void SetTrigger(int id);
}

/// <summary>Those that were destroyed are passed over.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class AnimatorList : List<Animator>, IAnimatorCollection
{
    public AnimatorList() { }
    public AnimatorList(IEnumerable<Animator> collection) : base(collection) { }
    public AnimatorList(int capacity) : base(capacity) { }

    public virtual bool IsReadOnly => false;

    public virtual void ResetTrigger(int id)
    {
        foreach (var animator in this)
            if (animator != null) animator.ResetTrigger(id);
    }

    public virtual void SetBool(int id, bool value)
    {
        foreach (var animator in this)
            if (animator != null) animator.SetBool(id, value);
    }

    public virtual void SetFloat(int id, float value)
    {
        foreach (var animator in this)
            if (animator != null) animator.SetFloat(id, value);
    }

    public virtual void SetInteger(int id, int value)
    {
        foreach (var animator in this)
            if (animator != null) animator.SetInt(id, value);
    }

    public virtual void SetTrigger(int id)
    {
        foreach (var animator in this)
            if (animator != null) animator.SetTrigger(id);
    }
}
