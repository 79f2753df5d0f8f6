namespace Kestry.Animations;

/// <summary>Clips with those that take their place.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class AnimationClipBindingList : List<(Clip Base, Clip? Override)>
{
    public AnimationClipBindingList() { }
    public AnimationClipBindingList(int capacity) : base(capacity) { }

    public Clip? GetValue(Clip key)
    {
        ArgumentNullException.ThrowIfNull(key);
        return Find(pair => ReferenceEquals(pair.Base, key)).Override;
    }
}
