namespace Kestry.UI;

/// <summary>Switches an object between its normal scale and the one that it has while it is pressed.</summary>
public readonly struct PressedScale(Transform target, Vector3 normal, Vector3 pressed)
{
    /// <param name="factor">
    /// The pressed scale as a multiple of the object's current scale. If null, <paramref name="pressed"/> is used
    /// instead.
    /// </param>
    public static PressedScale Of(Transform target, Vector3 pressed, float? factor) =>
        new(target, target.LocalScale, factor is { } multiplier ? target.LocalScale * multiplier : pressed);

    public void Show(bool isPressed)
    {
        if (target != null && !EngineObject.IsMissing(target)) target.LocalScale = isPressed ? pressed : normal;
    }
}
