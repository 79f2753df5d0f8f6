namespace Kestry.UI;

/// <summary>The two sizes of something that gives way under a finger.</summary>
public readonly struct PressedScale(Transform target, Vector3 usual, Vector3 pressed)
{
    /// <param name="factor">Of its usual size; null for a size of its own.</param>
    public static PressedScale Of(Transform target, Vector3 pressed, float? factor) =>
        new(target, target.LocalScale, factor is { } part ? target.LocalScale * part : pressed);

    public void Show(bool isPressed)
    {
        if (target != null && !EngineObject.IsMissing(target)) target.LocalScale = isPressed ? pressed : usual;
    }
}
