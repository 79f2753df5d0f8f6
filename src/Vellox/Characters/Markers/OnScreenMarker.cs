using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.Markers;

/// <summary>Floats over what it belongs to.</summary>
public class OnScreenMarker : Marker
{
    private const float MoveSpeed = 10;

    /// <summary>Otherwise it stands in the world itself.</summary>
    [Authored] private bool _useGUICamera = true;
    /// <summary>It stays upright.</summary>
    [Authored] private bool _isFixated = true;
    [Authored] private bool _lerpPosition = false;

    public override void UpdatePosition()
    {
        if (MarkerTarget == null) return;
        var goal = FindPlace(MarkerTarget);
        Transform.Position = _lerpPosition && MarkerActive ? Vector3.Lerp(Transform.Position, goal, Math.Clamp(Clock.Delta * MoveSpeed, 0, 1)) : goal;
        if (_isFixated) Transform.Rotation = Quaternion.Identity;
    }

    private Vector3 FindPlace(MarkerTarget target)
    {
        if (!_useGUICamera) return target.Transform.Position + new Vector3(0, UIOffset.Y, 0);
        if (target.Camera is not { } camera) return Vector3.Zero;
        var onScreen = camera.WorldToScreen(target.Transform.Position);
        if (GUICamera is not { } gui) return onScreen;
        var at = gui.ScreenToWorld(onScreen);
        return new(KeepClear(KeepWhole(new(at.X, at.Y + UIOffset.Y), UIOffset.XY(), gui), UIOffset.XY()), ZOffset);
    }

    /// <summary>Whoever stands at the edge of the picture has a whole sign, also when only their feet are seen.</summary>
    /// <param name="half">Of its size.</param>
    internal static Vector2 KeepWhole(Vector2 at, Vector2 half, Camera gui)
    {
        var inside = new Vector2(gui.OrthographicSize * gui.Aspect, gui.OrthographicSize) - half;
        return Vector2.Clamp(at, -inside, inside);
    }

    /// <summary>Under the controls, or a sign at the edge, nobody would see it: it comes out towards the middle of the screen, by the shorter way.</summary>
    /// <param name="half">Of its size.</param>
    internal static Vector2 KeepClear(Vector2 at, Vector2 half)
    {
        at = LeaveSigns(at, half);
        if (CoreServices.Get<IUIService>() is not UI.UIService service) return at;
        var beside = at;
        foreach (var taken in service.OccupiedSpaces) at = ComeOut(at, half, taken);
        // The controls may have driven it back under a sign, which it leaves by the other way then.
        return at == beside ? at : LeaveSigns(at, half, upOrDown: at.Y == beside.Y);
    }

    private static Vector2 LeaveSigns(Vector2 at, Vector2 half, bool? upOrDown = null)
    {
        foreach (var sign in OffScreenMarker.All)
            if (sign.MarkerActive) at = ComeOut(at, half, sign.Space, upOrDown);
        return at;
    }

    private static Vector2 ComeOut(Vector2 at, Vector2 half, Rect taken, bool? upOrDown = null)
    {
        if (!taken.Overlaps(Rect.Between(at - half, at + half))) return at;
        var free = new Vector2(taken.Center.X > 0 ? taken.Min.X - half.X : taken.Max.X + half.X, taken.Center.Y > 0 ? taken.Min.Y - half.Y : taken.Max.Y + half.Y);
        // In a corner of the screen both ways are as long: by a hair it would jump to and fro.
        return upOrDown ?? Math.Abs(free.Y - at.Y) < Math.Abs(free.X - at.X) - 1 ? at with { Y = free.Y } : at with { X = free.X };
    }
}
