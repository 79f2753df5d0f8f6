using Jitter2.Dynamics.Constraints;

namespace Engine;

/// <summary>
/// Ties the <see cref="Rigidbody"/> of its object by one point to another one, or to the place where it hangs. It may swing and turn about
/// that point, as a lantern on its hook does.
/// </summary>
public sealed class Joint : Component
{
    private BallSocket? tie;

    /// <summary>The point, as its own object sees it.</summary>
    [Authored] public Vector3 Anchor { get; set { field = value; Untie(); } }
    /// <summary>What it is tied to; nothing is the world.</summary>
    [Authored] public Rigidbody? To { get; set { field = value; Untie(); } }
    /// <summary>In newtons. A stronger pull breaks it: it is disabled, and <see cref="Component.OnJointBroke"/> tells its neighbours.</summary>
    [Authored] public float BreakForce { get; set; } = float.PositiveInfinity;

    protected internal override void OnEnabled() => Simulation.Add(this);

    protected internal override void OnStart()
    {
        if (Get<Rigidbody>() is null) Log.Warning($"{Name}: a {nameof(Joint)} ties the {nameof(Rigidbody)} beside it, and there is none", this);
    }

    protected internal override void OnDisabled()
    {
        Simulation.Remove(this);
        Untie();
    }

    /// <summary>Before each step, since the bodies may have come later, or anew.</summary>
    internal void Connect()
    {
        if (tie is { IsValid: true }) return;
        tie = null;
        if (Get<Rigidbody>()?.Body is not { } own || To is not null && To.Body is null) return;
        tie = Simulation.World.CreateConstraint<BallSocket>(own.Solver, To?.Body!.Solver ?? Simulation.World.NullBody);
        tie.Initialize(Transform.ToWorld(Anchor));
    }

    /// <summary>After each step: gives way if that was too much.</summary>
    internal void CheckBreakForce(float seconds)
    {
        if (tie is not { IsValid: true }) return;
        float force = ((Vector3)tie.Impulse).Length() / seconds;
        if (force <= BreakForce) return;
        Enabled = false;
        for (int i = 0; i < Object.Components.Count; i++)
        {
            try
            {
                Object.Components[i].OnJointBroke(force);
            }
            catch (Exception e)
            {
                Log.Exception(e, Object.Components[i]);
            }
        }
    }

    private void Untie()
    {
        if (tie is { IsValid: true }) Simulation.World.Remove(tie);
        tie = null;
    }
}
