using Kestry.Cameras;
using Kestry.Tagging;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Markers;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Activities;

/// <summary>A marker above an NPC that wants something.</summary>
/// <remarks>It belongs to the UI, but its size depends on the distance of the NPC.</remarks>
public sealed class FloatingMarker(SceneObject? marker, Vector3 offset, float unitsOfWholeSize)
{
    private const float MaxSize = 3, MaxCloseUpSize = 1.6f, Depth = 5, SecondsToShow = 0.25f;
    private const float HalfSize = 50;                       // UI units
    /// <summary>Maximum distance by which the marker moves to the side, as a multiple of half its width.</summary>
    /// <remarks>
    /// The marker moves to the side if there is no space between the NPC's head and the upper edge of the screen.
    /// Otherwise, it would hide the NPC's face.
    /// </remarks>
    private const float SideOffsetFactor = 1.9f;

    private readonly TaggedComponentLocator _componentLocator = new();
    private float _secondsToShow = SecondsToShow;

    /// <summary>The camera that shows the stage. Null until the camera has been loaded.</summary>
    public Camera? StageCamera =>
        field != null ? field : field = _componentLocator.GetNearest<Camera>(CameraTags.StageCamera, Vector3.Zero);

    /// <summary>If set to true, the marker appears after a short delay.</summary>
    /// <remarks>If set to false, it disappears immediately.</remarks>
    public bool CanShow
    {
        get;
        set
        {
            field = value;
            if (value || marker == null) return;
            marker.SetActive(false);
            _secondsToShow = SecondsToShow;
        }
    }

    /// <summary>Updates the position and visibility of the marker. Has to be called in each frame.</summary>
    public void Follow(Transform target)
    {
        if (marker == null || StageCamera is not { } stageCamera) return;
        var worldPosition = target.Position + offset * (target.Forward + target.Up);
        var onScreen = stageCamera.WorldToScreen(worldPosition);
        if (CameraManager.IsInstanceNull || CameraManager.Instance.GUICamera is not { } gui)
        {
            marker.Transform.Position = onScreen;
            return;
        }
        // While the NPC is off the screen, another marker at the edge of the screen may point to the NPC. So this one
        // is hidden.
        bool isAllowed = CanShow && !UIService.IsAllHidden;
        if (!isAllowed || !IsOnScreen(target.Position) && !IsOnScreen(worldPosition)) marker.SetActive(false);
        else if (!marker.ActiveSelf && (_secondsToShow -= Clock.Delta) <= 0)
        {
            _secondsToShow = SecondsToShow;
            marker.SetActive(true);
        }
        var bottom = gui.ScreenToWorld(onScreen);
        var top = gui.ScreenToWorld(stageCamera.WorldToScreen(worldPosition + Vector3.UnitY));
        float maxSize = VisibilityChecks.IsCloseUp(stageCamera) ? MaxCloseUpSize : MaxSize;
        float size = Math.Min(Vector3.Distance(bottom, top) / unitsOfWholeSize, maxSize);
        marker.Transform.LocalScale = new(size, size, 1);
        var half = new Vector2(HalfSize * size);
        var position = AvoidOverlaps(bottom.XY());
        float loweredBy = bottom.Y - position.Y;
        if (loweredBy > 0)
        {
            var sideOffset = new Vector2(Math.Min(loweredBy, half.X) * SideOffsetFactor, 0);
            var loweredPosition = position;
            position = AvoidOverlaps(loweredPosition + sideOffset);
            // No space to the right of the face, so try the left.
            if (position != loweredPosition + sideOffset) position = AvoidOverlaps(loweredPosition - sideOffset);
        }
        marker.Transform.Place(new(position, Depth), Quaternion.Identity);

        Vector2 AvoidOverlaps(Vector2 point) =>
            OnScreenMarker.AvoidOccupiedAreas(OnScreenMarker.ClampToScreen(point, half, gui), half);
    }

    private bool IsOnScreen(Vector3 point) =>
        StageCamera!.WorldToViewport(point) is { Z: > 0, X: >= 0 and <= 1, Y: >= 0 and <= 1 };
}
