using Kestry.Cameras;
using Kestry.Tagging;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Markers;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Activities;

/// <summary>The picture over somebody who wants something: drawn on the screen, but as large as the distance makes it.</summary>
public sealed class FloatingMarker(SceneObject? picture, Vector3 offset, float unitsOfWholeSize)
{
    private const float MaxSize = 3, Depth = 5, SecondsToShow = 0.25f;
    private const float HalfSize = 50;                       // units on the screen
    private const float Aside = 1.9f;                        // halves of its width: lowered at the upper edge it would hide the face, and hangs beside it

    private readonly TaggedComponentLocator _componentLocator = new();
    private float _secondsToShow = SecondsToShow;

    /// <summary>Through which the place is seen, once there is one.</summary>
    public Camera? StageCamera => field != null ? field : field = _componentLocator.GetNearest<Camera>(CameraTags.StageCamera, Vector3.Zero);

    /// <summary>It comes after a moment, and goes at once.</summary>
    public bool CanShow
    {
        get;
        set
        {
            field = value;
            if (value || picture == null) return;
            picture.SetActive(false);
            _secondsToShow = SecondsToShow;
        }
    }

    /// <summary>In each frame.</summary>
    public void Follow(Transform target)
    {
        if (picture == null || StageCamera is not { } seenBy) return;
        var at = target.Position + offset * (target.Forward + target.Up);
        var onScreen = seenBy.WorldToScreen(at);
        if (CameraManager.IsInstanceNull || CameraManager.Instance.GUICamera is not { } gui)
        {
            picture.Transform.Position = onScreen;
            return;
        }
        if (!CanShow || UIService.IsAllHidden || !IsSeen(target.Position) && !IsSeen(at)) picture.SetActive(false);
        else if (!picture.ActiveSelf && (_secondsToShow -= Clock.Delta) <= 0)
        {
            _secondsToShow = SecondsToShow;
            picture.SetActive(true);
        }
        var (foot, head) = (gui.ScreenToWorld(onScreen), gui.ScreenToWorld(seenBy.WorldToScreen(at + Vector3.UnitY)));
        float size = Math.Min(Vector3.Distance(foot, head) / unitsOfWholeSize, MaxSize);
        picture.Transform.LocalScale = new(size, size, 1);
        var half = new Vector2(HalfSize * size);
        var place = KeepFree(foot.XY());
        float lowered = foot.Y - place.Y;
        if (lowered > 0)
        {
            var (aside, free) = (new Vector2(Math.Min(lowered, half.X) * Aside, 0), place);
            place = KeepFree(free + aside);
            if (place != free + aside) place = KeepFree(free - aside);       // on the other side of the face
        }
        picture.Transform.Place(new(place, Depth), Quaternion.Identity);

        Vector2 KeepFree(Vector2 at) => OnScreenMarker.KeepClear(OnScreenMarker.KeepWhole(at, half, gui), half);
    }

    /// <summary>Who has left the picture takes the sign along: another one may point to them from the edge.</summary>
    private bool IsSeen(Vector3 point) => StageCamera!.WorldToViewport(point) is { Z: > 0, X: >= 0 and <= 1, Y: >= 0 and <= 1 };
}
