namespace Kestry.Characters;

/// <summary>Conditions that are shared by several character animations.</summary>
public static class MovementChecks
{
    /// <param name="arc">
    /// Size of the area behind the object, from 0 to 180. 180 covers everything that is not in front of it. Not an
    /// exact angle: 90 covers 120 degrees.
    /// </param>
    public static bool IsBehind(Transform transform, Vector3 point, float arc) =>
        Vector3.Dot((point - transform.Position).Normalized(), transform.Forward) < Math.Clamp(arc / 180, 0, 1) - 1;

    public static bool IsInOrEntering(Animator animator, string state, int layer = 0)
    {
        if (EngineObject.IsMissing(animator)) throw new ArgumentNullException(nameof(animator));
        return animator.Current(layer).Is(state) || animator.InTransition(layer) && animator.Next(layer).Is(state);
    }
}
