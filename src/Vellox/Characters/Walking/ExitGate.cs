using Kestry.Hotspots;

namespace Kestry.Characters;

/// <summary>
/// Tells taps on an exit from those beside it. Only the former lead the player character into the exit.
/// </summary>
/// <remarks>
/// A tap is on an exit if it hits something in it or in its gate, or if it hits something behind the gate that can't be
/// reached, such as the sea. If the character follows a finger, it only enters an exit if the finger stops or is lifted
/// on the ground there or behind the gate. Otherwise, the finger may only be passing over the exit. Minigames have no
/// gate.
/// </remarks>
public sealed class ExitGate : Component
{
    // Metres
    private const float Margin = 0.3f;                      // around the exit, because small children often miss it
    private const float EdgeWidth = 0.1f;                   // of the exit, where a finger may still lead past it
    private const float GroundTolerance = 0.05f;            // uneven ground may be slightly below the gate

    private static readonly List<ExitGate> s_all = [];

    /// <summary>The inner area of this hotspot is the ground in the exit.</summary>
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Boxes around the gate and the path behind it, relative to this object.</summary>
    [Authored] private Box[] _gate = [];

    static ExitGate() => Statics.Resetting += s_all.Clear;

    protected override void OnFieldsRestored() => _hotspot ??= Get<Hotspot>();
    protected override void OnEnabled() => s_all.Add(this);
    protected override void OnDisabled() => s_all.Remove(this);

    /// <summary>Returns where a touch leads that hits something at this position.</summary>
    /// <remarks>Null if the position is neither in an exit nor in its gate.</remarks>
    public static Vector3? FindAt(Vector3 position)
    {
        foreach (var exit in s_all)
        {
            if (!exit.HasGroundAt(position) && !exit.HasGateAt(position)) continue;
            // The character must not stop at the edge of the exit.
            var center = exit.Transform.Position;
            float distance = Math.Max(0, (exit._hotspot?.StartVolume.Range ?? 0) - Margin);
            var inside = Maths.MoveTowards(center, position.WithY(center.Y), distance);
            return Navigation.Nearest(inside, Margin, Navigation.AllAreas, out var ground) ? ground.Point : center;
        }
        return null;
    }

    /// <summary>Returns where a touch leads that hits the gate of an exit, or something behind the gate.</summary>
    /// <remarks>Null if the touch hits no gate.</remarks>
    /// <param name="maxDistance">
    /// Distance from the camera to the touched object. A gate behind this object is not touched.
    /// </param>
    public static Vector3? FindTouched(Ray touch, float maxDistance)
    {
        foreach (var exit in s_all)
            if (exit.IsTouched(touch, maxDistance)) return exit.Transform.Position;
        return null;
    }

    /// <summary>Returns where a finger leads that is not on the ground, but behind the gate of an exit.</summary>
    /// <param name="ground">The ground nearest to the finger. It has to be in the exit, not only in the gate.</param>
    public static Vector3? FindBetween(Vector3 ground, Vector3 finger)
    {
        var direction = (finger - ground).WithY(0).Normalized();
        var towardsFinger = new Ray(ground + new Vector3(0, GroundTolerance, 0), direction);
        float distance = Vector3.Distance(ground, finger);
        foreach (var exit in s_all)
            if (exit.HasGroundAt(ground) && exit.IsTouched(towardsFinger, distance)) return exit.Transform.Position;
        return null;
    }

    /// <summary>Returns the exit that the player means when a finger has stopped at this position.</summary>
    /// <remarks>
    /// In front of a gate, the edge of an exit doesn't count: the finger may lead past it, for example along the front
    /// of the palace.
    /// </remarks>
    public static Vector3? FindBelow(Vector3 finger)
    {
        foreach (var exit in s_all)
            if (exit.HasGroundAt(finger, -EdgeWidth)) return exit.Transform.Position;
        return FindBehind(finger);
    }

    /// <summary>Returns the exit to which a position on a path or on stairs behind a gate belongs.</summary>
    /// <remarks>The Z axis of an exit points out of the location.</remarks>
    public static Vector3? FindBehind(Vector3 position)
    {
        foreach (var exit in s_all)
            if (exit.Transform.ToLocal(position).Z > 0 && exit.HasGateAt(position)) return exit.Transform.Position;
        return null;
    }

    private bool IsTouched(Ray touch, float maxDistance)
    {
        var localTouch = new Ray(Transform.ToLocal(touch.Origin), Transform.DirectionToLocal(touch.Direction));
        return Array.Exists(_gate, box => box.Intersects(localTouch, out float distance) && distance < maxDistance);
    }

    private bool HasGateAt(Vector3 position)
    {
        var localPosition = Transform.ToLocal(position) + new Vector3(0, GroundTolerance, 0);
        return Array.Exists(_gate, box => box.Contains(localPosition));
    }

    private bool HasGroundAt(Vector3 position, float margin = Margin)
    {
        if (_hotspot is not { } hotspot) return false;
        return (position - Transform.Position).WithY(0).Length() < hotspot.StartVolume.Range + margin;
    }
}
