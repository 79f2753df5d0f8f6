using Kestry.Hotspots;

namespace Kestry.Characters;

/// <summary>Tells touches on an exit from those beside it. Only the former lead the player character into the exit.</summary>
/// <remarks>A touch is on an exit if it hits something in it, or its gate. Everything that is visible through the gate counts as the gate.</remarks>
public sealed class ExitGate : Component
{
    private const float Margin = 0.3f;                      // metres around the ground in the exit; small children don't hit it exactly

    private static readonly List<ExitGate> s_all = [];

    /// <summary>The inner area of this hotspot is the ground in the exit.</summary>
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Boxes around the gate and the path behind it, relative to this object.</summary>
    [Authored] private Box[] _gate = [];

    static ExitGate() => Statics.Resetting += s_all.Clear;

    protected override void OnFieldsRestored() => _hotspot ??= Get<Hotspot>();
    protected override void OnEnabled() => s_all.Add(this);
    protected override void OnDisabled() => s_all.Remove(this);

    /// <summary>Returns where a touch on an exit leads, or null if the touch is on no exit.</summary>
    /// <param name="hit">What the touch hits first, or null for the sky.</param>
    public static Vector3? FindTouched(Ray touch, Hit? hit)
    {
        foreach (var exit in s_all)
        {
            var center = exit.Transform.Position;
            if (hit is { } touched && exit.HasGroundAt(touched.Point))
            {
                // The character must not stop at the edge of the exit.
                var inside = Maths.MoveTowards(touched.Point.WithY(center.Y), center, Margin * 2);
                return Navigation.Nearest(inside, Margin, Navigation.AllAreas, out var ground) ? ground.Point : center;
            }
            if (exit.IsGateTouched(touch, hit?.Distance ?? float.PositiveInfinity)) return center;
        }
        return null;
    }

    /// <summary>Returns whether a position is in an exit, in its gate or behind it.</summary>
    public static bool Contains(Vector3 position)
    {
        foreach (var exit in s_all)
        {
            if (exit.HasGroundAt(position)) return true;
            var localPosition = exit.Transform.ToLocal(position);
            foreach (var box in exit._gate)
                if (box.Contains(localPosition.WithY(box.Center.Y))) return true;
        }
        return false;
    }

    private bool HasGroundAt(Vector3 position) => _hotspot is { } hotspot && (position - Transform.Position).WithY(0).Length() < hotspot.StartVolume.Range + Margin;

    /// <param name="maxDistance">Distance from the camera to the touched object. A gate behind this object is not touched.</param>
    private bool IsGateTouched(Ray touch, float maxDistance)
    {
        var localTouch = new Ray(Transform.ToLocal(touch.Origin), Transform.DirectionToLocal(touch.Direction));
        foreach (var box in _gate)
            if (box.Intersects(localTouch, out float distance) && distance < maxDistance) return true;
        return false;
    }
}
