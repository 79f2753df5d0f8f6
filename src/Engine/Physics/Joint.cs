using Jitter2.Dynamics.Constraints;

namespace Engine;

/// <summary>
/// Connects the <see cref="Rigidbody"/> of its object at one point to another body or to a fixed position. The object
/// can swing and rotate around that point, like a lantern on its hook.
/// </summary>
public sealed class Joint : Component
{
    private BallSocket? _constraint;

    /// <summary>The point at which this object is connected, in its local space.</summary>
    [Authored] public Vector3 Anchor { get; set { field = value; Disconnect(); } }
    /// <summary>The other body. Null connects the joint to a fixed position in the world.</summary>
    [Authored] public Rigidbody? To { get; set { field = value; Disconnect(); } }
    /// <summary>
    /// In newtons. A stronger pull disables the joint and calls <see cref="Component.OnJointBroke"/> on all components
    /// of its object.
    /// </summary>
    [Authored] public float BreakForce { get; set; } = float.PositiveInfinity;

    protected internal override void OnEnabled() => Simulation.Add(this);

    protected internal override void OnStart()
    {
        if (Get<Rigidbody>() is null)
            Log.Warning($"{Name}: a {nameof(Joint)} needs a {nameof(Rigidbody)} on the same object, or it has no effect", this);
    }

    protected internal override void OnDisabled()
    {
        Simulation.Remove(this);
        Disconnect();
    }

    /// <summary>
    /// Connects the bodies if necessary. Called before each step, because the bodies may have been created or replaced
    /// since the last one.
    /// </summary>
    internal void Connect()
    {
        if (_constraint is { IsValid: true }) return;
        _constraint = null;
        if (Get<Rigidbody>()?.Body is not { } own || To is not null && To.Body is null) return;
        var other = To?.Body!.Solver ?? Simulation.World.NullBody;
        _constraint = Simulation.World.CreateConstraint<BallSocket>(own.Solver, other);
        _constraint.Initialize(Transform.ToWorld(Anchor));
    }

    /// <summary>Called after each step. Breaks the joint if the pull was too strong.</summary>
    internal void CheckBreakForce(float seconds)
    {
        if (_constraint is not { IsValid: true }) return;
        float force = ((Vector3)_constraint.Impulse).Length() / seconds;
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

    private void Disconnect()
    {
        if (_constraint is { IsValid: true }) Simulation.World.Remove(_constraint);
        _constraint = null;
    }
}
