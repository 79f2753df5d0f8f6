namespace Engine;

/// <summary>Moves to the weighted centre of its members, so that a camera can follow several objects.</summary>
public sealed class TargetGroup : Component
{
    private static readonly List<TargetGroup> s_all = [];

    static TargetGroup() => Statics.Resetting += s_all.Clear;

    /// <summary>The objects to follow. Their radius has no effect.</summary>
    public List<(Transform Target, float Weight, float Radius)> Members { get; set; } = [];

    /// <summary>
    /// The group stays within this distance of its first member, so that a camera that follows it never loses sight of
    /// that member.
    /// </summary>
    [Authored] public float MaxDistance { get; set; } = float.PositiveInfinity;

    protected internal override void OnEnabled() => s_all.Add(this);
    protected internal override void OnDisabled() => s_all.Remove(this);

    internal static void StepAll()
    {
        foreach (var group in s_all) group.Step();
    }

    private void Step()
    {
        var sum = Vector3.Zero;
        float weights = 0;
        foreach (var (target, weight, _) in Members)
        {
            if (IsMissing(target) || weight <= 0) continue;
            sum += target.Position * weight;
            weights += weight;
        }
        if (weights == 0) return;
        var center = sum / weights;
        var first = Members[0].Target;
        Transform.Position = IsMissing(first) ? center : Maths.MoveTowards(first.Position, center, MaxDistance);
    }
}
