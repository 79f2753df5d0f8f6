namespace Kestry.Vellox.Props;

// This file finds out when the prop jumps, so that its visible parts can follow smoothly.
public partial class EditModeProp
{
    /// <summary>
    /// A held prop has jumped if it has moved by more than this distance in metres, plus <see cref="MaxSlope"/> times
    /// the distance of the finger.
    /// </summary>
    /// <remarks>
    /// The camera looks at the floor from a low angle. So a small movement of the finger moves a prop far across the
    /// floor.
    /// </remarks>
    private const float MinJump = 0.1f, MaxSlope = 3;

    private Glide? _glide;                                   // null if the prop has no model of its own
    private Vector2 _finger;
    /// <summary>
    /// The state in the last frame of the current touch. The position is a point on the screen and its distance from
    /// the camera, because the camera may move.
    /// </summary>
    private (Vector3 Position, Quaternion Rotation, Vector2 Finger, bool IsHeld) _last;

    private void Remember() =>
        _last = (Camera.Main?.WorldToScreen(Transform.Position) ?? default, Transform.Rotation, _finger, IsHeld);

    /// <summary>Lets the model glide if the held prop has not moved along with the finger, but has jumped.</summary>
    private void SmoothJump()
    {
        if (Camera.Main is not { } camera) return;
        var before = camera.ScreenToWorld(_last.Position);
        var expected = camera.ScreenToWorld(_last.Position + new Vector3(_finger - _last.Finger, 0));
        // A prop that was just picked up catches up with the finger.
        bool mustGlide = _last.IsHeld ? HasJumped(before, expected) : !_isFromTray;
        if (mustGlide) GlideFrom(expected);
    }

    private bool HasJumped(Vector3 before, Vector3 expected)
    {
        float maxDistance = MinJump + MaxSlope * Vector3.Distance(before, expected);
        return Vector3.Distance(expected, Transform.Position) > maxDistance
            || Maths.Angle(_last.Rotation, Transform.Rotation) > 1;
    }

    /// <summary>
    /// Lets the models of the prop, and of everything on it, glide from a position to the current one.
    /// </summary>
    internal void GlideFrom(Vector3 position)
    {
        var rotation = Quaternion.Conjugate(Transform.Rotation) * _last.Rotation;
        foreach (var prop in GetStack())
            prop._glide?.Start(position - Transform.Position, prop == this ? rotation : Quaternion.Identity);
    }
}
