namespace Kestry.Animations;

/// <summary>Animators whose parameters are set together. The ID of a parameter is the hash of its name.</summary>
public interface IAnimatorCollection
{
    void ResetTrigger(int id);
    void SetBool(int id, bool value);
    void SetFloat(int id, float value);
    void SetInteger(int id, int value);
    void SetTrigger(int id);
}

/// <summary>A list of animators that are controlled together. Destroyed animators are skipped.</summary>
/// <remarks>Not used by this app.</remarks>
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
