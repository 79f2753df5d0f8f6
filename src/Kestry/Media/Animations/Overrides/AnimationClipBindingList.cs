namespace Kestry.Animations;

/// <summary>Pairs of an animation clip and the clip that replaces it.</summary>
/// <remarks>Not used by this app.</remarks>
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
