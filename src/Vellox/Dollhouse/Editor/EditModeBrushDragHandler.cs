using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Dollhouse.Painting;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// Drags brushes with patterns. The surface under a brush shows a preview, and keeps the pattern if the brush is
/// released there.
/// </summary>
public sealed class EditModeBrushDragHandler : Component
{
    /// <summary>A brush on its way from the tray to a surface.</summary>
    private sealed class CarriedBrush(
        string patternId, AssetReference reference, CarryingTouch touch, TexturePaintbrush brush)
    {
        public readonly string PatternId = patternId;
        public readonly AssetReference Reference = reference;
        public readonly Handle<Texture> Pattern = Content.Load<Texture>(reference);
        public readonly CarryingTouch Touch = touch;
        public readonly TexturePaintbrush Brush = brush;
        public PaintableTarget? Target;                      // the surface that shows a preview
    }

    private static readonly int s_paintable = Layers.Mask(["Default", "Terrain", "PaintTarget", "PropTouchInteraction"]);

    [Authored] private EditModeDragHandler? _finger = null;
    /// <summary>Copied for each finger that takes out a pattern.</summary>
    [Authored] private TexturePaintbrush? _brush = null;
    [Authored] private AudioClip? _onItemPaintedSFX = null;

    private readonly Hit[] _hits = new Hit[32];
    private readonly List<CarriedBrush> _carriedBrushes = [];

    /// <summary>Raised when a surface has been painted, with the item ID of the pattern.</summary>
    public event Action<string, PaintableTarget>? TargetPainted;

    public bool BrushActive => _carriedBrushes.Count > 0;

    /// <param name="e">The event that dragged the pattern out, or null after a tap.</param>
    /// <param name="target">
    /// The point of the screen to paint after a tap. By default, the wall in the middle is painted.
    /// </param>
    public void Carry(string id, AssetReference pattern, PointerEvent? e, Vector2? target = null)
    {
        var tapped = target ?? Display.Main.RenderingSize * new Vector2(0.5f, 0.75f);
        var touch = e is null ? CreateTap(tapped) : _finger!.Follow(e);
        var brush = Objects.Copy(_brush!, _brush!.Transform.Parent);
        brush.MoveTo(touch.LastEvent);
        _carriedBrushes.Add(new(id, pattern, touch, brush));
        CoreServices.Get<IDollhouseService>()?.PaintingActive = true;
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemDragged(brush.CameraTargetTransform);
    }

    private static CarryingTouch CreateTap(Vector2 position) =>
        new() { LastEvent = new(0, position, default, Clock.Delta, 1, TouchPhase.Ended), HasEnded = true };

    protected override void OnDisabled() => Cancel();

    /// <summary>Cancels painting when edit mode ends.</summary>
    public void Cancel()
    {
        while (BrushActive) End(_carriedBrushes[^1], paintingSuccess: false);
    }

    protected override void LateUpdate()
    {
        for (int i = _carriedBrushes.Count - 1; i >= 0; i--) Continue(_carriedBrushes[i]);
    }

    private void Continue(CarriedBrush carried)
    {
        // Wait until the pattern has loaded. If the player releases the brush before that, the surface is painted as
        // soon as the pattern has loaded.
        if (!carried.Pattern.IsDone) return;
        if (carried.Pattern.Result is not { } pattern)
        {
            Log.Warning($"Pattern \"{carried.PatternId}\" could not be loaded, nothing was painted");
            End(carried, paintingSuccess: false);
            return;
        }
        var (touch, brush) = (carried.Touch.LastEvent, carried.Brush);
        brush.SetTexture(pattern);
        brush.MoveTo(touch);
        Preview(carried, brush.InDropZone ? null : RaycastPaintableTarget(touch.Position), pattern);
        if (!carried.Touch.HasEnded) return;
        bool isPainting = carried.Target is not null && touch.Phase != TouchPhase.Canceled;
        if (isPainting) Paint(carried, carried.Target!, pattern);
        End(carried, isPainting);
    }

    /// <summary>Has to be called in each frame: another brush may have ended its preview on the same surface.</summary>
    private static void Preview(CarriedBrush carried, PaintableTarget? target, Texture pattern)
    {
        if (target != carried.Target && carried.Target != null) carried.Target.ClearPreview();
        target?.PreviewPattern(pattern);
        carried.Target = target;
    }

    /// <summary>Returns the nearest surface under the touch that can be painted.</summary>
    /// <remarks>Other objects in front of it are ignored.</remarks>
    public PaintableTarget? RaycastPaintableTarget(Vector2 touchPosition)
    {
        if (Camera.Main is not { } camera) return null;
        int count = Physics.RaycastAll(camera.ScreenRay(touchPosition), _hits, mask: s_paintable);
        PaintableTarget? nearest = null;
        float distance = float.PositiveInfinity;
        for (int i = 0; i < count; i++)
            if (_hits[i].Distance < distance && _hits[i].Collider.Object.Get<PaintableTarget>() is { } target)
                (nearest, distance) = (target, _hits[i].Distance);
        return nearest;
    }

    private void Paint(CarriedBrush carried, PaintableTarget target, Texture pattern)
    {
        target.SetPattern(pattern, carried.Reference);
        Guard.Raise(TargetPainted, carried.PatternId, target);
        CoreServices.Get<IAudioService>()?.PlaySFX(_onItemPaintedSFX, isStageSFX: false);
    }

    private void End(CarriedBrush carried, bool paintingSuccess)
    {
        _carriedBrushes.Remove(carried);
        if (carried.Target != null) carried.Target.ClearPreview();
        carried.Pattern.Release();
        var brush = carried.Brush;
        brush.SetNone();
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(brush.CameraTargetTransform, false);
        // The brush can't do this in OnDestroyed, which is not called if its pattern has not loaded: until then, the
        // brush is inactive.
        Objects.Destroy(brush.CameraTargetTransform.Object);
        Objects.Destroy(brush.Object);
        if (CoreServices.Get<IDollhouseService>() is not { } room) return;
        room.ReleaseBrush(paintingSuccess);
        room.PaintingActive = BrushActive;
    }
}
