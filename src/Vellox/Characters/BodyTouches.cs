using Kestry.TouchInput;

namespace Kestry.Vellox.Characters;

/// <summary>Tells touches on a character from those on something that is visible beside it.</summary>
internal static class BodyTouches
{
    /// <summary>
    /// Returns whether a touch is on the visible body of a character, or beside it and on no other model that reacts.
    /// </summary>
    /// <remarks>
    /// The capsule around a character makes it easier to hit. It also covers what is visible behind the character, such
    /// as a seat.
    /// </remarks>
    public static bool IsMeantBy(this Component character, TouchEvent touch)
    {
        if (touch.Position == default || Camera.Main is not { } camera || TouchManager.IsInstanceNull) return true;
        if (!TouchManager.Instance.TryGetHits(touch.FingerId, out var hits)) return true;
        var ray = camera.ScreenRay(touch.Position);
        return IsOnModel(character) || !hits.Exists(hit => IsOnModel(hit.ColliderTransform));

        bool IsOnModel(Component touched) =>
            touched.Get<ModelCollider>() is { } model && Physics.Raycast(model, ray, out _);
    }
}
