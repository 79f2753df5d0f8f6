namespace Kestry.Vellox.Characters;

/// <summary>Lets code rotate a bone in addition to its animation.</summary>
/// <remarks>
/// The animation does not set every bone in every frame. Without <see cref="Restore"/>, a rotation that is added in
/// each frame would then be added to the result of the previous frame, and the bone would keep turning.
/// </remarks>
internal struct AnimatedRotation
{
    private Quaternion _animated, _shown;

    /// <summary>Resets the bone to its last pose of the animation. Call this before changing its rotation.</summary>
    public void Restore(Transform bone)
    {
        if (bone.LocalRotation != _shown) _animated = bone.LocalRotation;
        else if (_animated != _shown) bone.LocalRotation = _animated;
    }

    /// <summary>Call this after the rotation was changed.</summary>
    public void Keep(Transform bone) => _shown = bone.LocalRotation;
}
