using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Dollhouse.Painting;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// Drags a brush with a pattern. The surface under the brush shows a preview, and keeps the pattern if the brush is
/// released there.
/// </summary>
public sealed class EditModeBrushDragHandler : Component
{
    private static readonly int _paintable = Layers.Mask(["Default", "Terrain", "PaintTarget", "PropTouchInteraction"]);

    [Authored] private EditModeDragHandler? _finger = null;
    [Authored] private TexturePaintbrush? _brush = null;
    [Authored] private AudioClip? _onItemPaintedSFX = null;

    private readonly Hit[] _hits = new Hit[32];
    private string _patternId = "";
    private AssetReference? _activeTextureAssetReference;
    private Handle<Texture>? _activePattern;
    private PaintableTarget? _paintableTarget;

    /// <summary>Raised when a surface has been painted, with the item ID of the pattern.</summary>
    public event Action<string, PaintableTarget>? TargetPainted;

    public bool BrushActive => _activePattern is not null;

    /// <param name="e">The event that dragged the pattern out, or null after a tap.</param>
    /// <param name="target">
    /// The point of the screen to paint after a tap. By default, the wall in the middle is painted.
    /// </param>
    public void Carry(string id, AssetReference pattern, PointerEvent? e, Vector2? target = null)
    {
        (_patternId, _activeTextureAssetReference) = (id, pattern);
        _activePattern = Content.Load<Texture>(pattern);
        if (e is null) _finger!.PointAt(target ?? Display.Main.RenderingSize * new Vector2(0.5f, 0.75f));
        else
        {
            _finger!.Follow(e);
            // A brush that is dropped by mistake paints the wrong thing.
            if (e.Dragging) Input.Hold(e.PointerId);
        }
        _brush!.MoveTo(_finger.LastTouchEvent);
        CoreServices.Get<IDollhouseService>()?.PaintingActive = true;
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemDragged(_brush.CameraTargetTransform);
    }

    protected override void OnDisabled() => Cancel();

    /// <summary>Cancels painting when edit mode ends.</summary>
    public void Cancel()
    {
        if (BrushActive) DeactivateBrush(false);
    }

    protected override void LateUpdate()
    {
        // Wait until the pattern has loaded. If the player releases the brush before that, the surface is painted as
        // soon as the pattern has loaded.
        if (_activePattern is not { IsDone: true } loaded) return;
        if (loaded.Result is not { } pattern)
        {
            Log.Warning($"Pattern \"{_patternId}\" could not be loaded, nothing was painted");
            DeactivateBrush(false);
            return;
        }
        var touch = _finger!.LastTouchEvent;
        _brush!.SetTexture(pattern);
        _brush.MoveTo(touch);
        Preview(_brush.InDropZone ? null : RaycastPaintableTarget(touch.Position), pattern);
        if (_finger.IsFollowing) return;
        bool isPainting = _paintableTarget is not null && touch.Phase != TouchPhase.Canceled;
        if (isPainting) Paint(_paintableTarget!, pattern);
        DeactivateBrush(isPainting);
    }

    private void Preview(PaintableTarget? target, Texture pattern)
    {
        if (target == _paintableTarget) return;
        if (_paintableTarget != null) _paintableTarget.ClearPreview();
        target?.PreviewPattern(pattern);
        _paintableTarget = target;
    }

    /// <summary>Returns the nearest surface under the touch that can be painted.</summary>
    /// <remarks>Other objects in front of it are ignored.</remarks>
    public PaintableTarget? RaycastPaintableTarget(Vector2 touchPosition)
    {
        if (Camera.Main is not { } camera) return null;
        int count = Physics.RaycastAll(camera.ScreenRay(touchPosition), _hits, mask: _paintable);
        PaintableTarget? nearest = null;
        float distance = float.PositiveInfinity;
        for (int i = 0; i < count; i++)
            if (_hits[i].Distance < distance && _hits[i].Collider.Object.Get<PaintableTarget>() is { } target)
                (nearest, distance) = (target, _hits[i].Distance);
        return nearest;
    }

    private void Paint(PaintableTarget target, Texture pattern)
    {
        target.SetPattern(pattern, _activeTextureAssetReference);
        Guard.Raise(TargetPainted, _patternId, target);
        CoreServices.Get<IAudioService>()?.PlaySFX(_onItemPaintedSFX, isStageSFX: false);
    }

    private void DeactivateBrush(bool paintingSuccess)
    {
        if (_paintableTarget != null) _paintableTarget.ClearPreview();
        _activePattern!.Release();
        (_activePattern, _paintableTarget) = (null, null);
        _brush!.SetNone();
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(_brush.CameraTargetTransform, false);
        CoreServices.Get<IDollhouseService>()?.ReleaseBrush(paintingSuccess);
    }
}
