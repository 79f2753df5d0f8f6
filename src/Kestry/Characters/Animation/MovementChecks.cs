namespace Kestry.Characters;

/// <summary>What the movements of characters ask of their place and of their animators.</summary>
public static class MovementChecks
{
    /// <param name="arc">Degrees behind the object that count; 180 is all that isn't in front.</param>
    public static bool IsBehind(Transform transform, Vector3 point, float arc) =>
        Vector3.Dot((point - transform.Position).Normalized(), transform.Forward) < Math.Clamp(arc / 180, 0, 1) - 1;

    public static bool IsInOrEntering(Animator animator, string state, int layer = 0)
    {
        if (EngineObject.IsMissing(animator)) throw new ArgumentNullException(nameof(animator));
        return animator.Current(layer).Is(state) || animator.InTransition(layer) && animator.Next(layer).Is(state);
    }
}
