using Kestry.Core;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Dollhouse.Painting;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>A brush with a pattern. Whatever it is held over shows how it would look, and keeps the pattern when the finger is lifted there.</summary>
public sealed class EditModeBrushDragHandler : Component
{
    private static readonly int _floor = Layers.Mask(["Terrain"]), _paintable = Layers.Mask(["Default", "Terrain", "PaintTarget", "PropTouchInteraction"]);

    [Authored] private EditModeDragHandler? _finger = null;
    [Authored] private DollhouseKUIDropZone? _dropZone = null;
    [Authored] private LayoutRect? _brush = null;
    [Authored] private Image? _paintPattern = null;
    [Authored] private AudioClip? _onItemPaintedSFX = null;

    private readonly Hit[] _hits = new Hit[32];
    private string _patternId = "";
    private AssetReference? _activeTextureAssetReference;
    private Handle<Texture>? _activePattern;
    private PaintableTarget? _paintableTarget;
    private Transform? _cameraTarget;

    /// <summary>With the id of the paint.</summary>
    public event Action<string>? TargetPainted;

    public bool BrushActive => _activePattern is not null;

    public void Carry(string id, AssetReference pattern, PointerEvent e)
    {
        (_patternId, _activeTextureAssetReference) = (id, pattern);
        _activePattern = Content.Load<Texture>(pattern);
        _finger!.Follow(e);
        _cameraTarget ??= Objects.New("BrushTarget").Transform;
        PlaceBrush();
        CoreServices.Get<IDollhouseService>()!.PaintingActive = true;
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemDragged(_cameraTarget);
    }

    protected override void OnDisabled() => GiveUp();

    /// <summary>Nobody furnishes any more.</summary>
    public void GiveUp()
    {
        if (BrushActive) DeactivateBrush(false);
    }

    protected override void OnDestroyed() => Objects.Destroy(_cameraTarget?.Object);

    protected override void LateUpdate()
    {
        if (_activePattern is not { IsDone: true } loaded) return;                              // it may be let go before, and still paints
        if (loaded.Result is not { } pattern)
        {
            Log.Warning($"{_patternId} has no pattern; nothing is painted");
            DeactivateBrush(false);
            return;
        }
        PlaceBrush();
        _paintPattern!.Sprite ??= Sprite.Of(pattern);
        _brush!.Object.SetActive(true);
        SelectPaintableTarget(pattern);
        if (_finger!.IsFollowing) return;
        if (_paintableTarget is { } target) Paint(target, pattern);
        DeactivateBrush(_paintableTarget is not null);
    }

    /// <summary>Under the finger, and on the floor below for the view to follow.</summary>
    private void PlaceBrush()
    {
        var point = _finger!.LastTouchEvent.Position;
        if (LayoutRect.ScreenToLocal(_brush!.ParentRect!, point, Object.InParents<Canvas>()!.Root.Camera, out var at)) _brush.LocalPosition = new(at, 0);
        if (Physics.Raycast(Camera.Main!.ScreenRay(point), out var hit, mask: _floor)) _cameraTarget!.Position = hit.Point;
    }

    private void SelectPaintableTarget(Texture pattern)
    {
        bool isOverZone = _dropZone!.Contains(_finger!.LastTouchEvent.Position);
        _dropZone.SetOpen(isOverZone);
        var target = isOverZone ? null : FindPaintableTarget();
        if (target == _paintableTarget) return;
        if (_paintableTarget != null) _paintableTarget.ClearPreview();
        target?.PreviewPattern(pattern);
        _paintableTarget = target;
    }

    /// <summary>The first that can be painted, whatever stands before it.</summary>
    private PaintableTarget? FindPaintableTarget()
    {
        int count = Physics.RaycastAll(Camera.Main!.ScreenRay(_finger!.LastTouchEvent.Position), _hits, mask: _paintable);
        PaintableTarget? nearest = null;
        float distance = float.PositiveInfinity;
        for (int i = 0; i < count; i++)
            if (_hits[i].Distance < distance && _hits[i].Collider.Object.Get<PaintableTarget>() is { } target) (nearest, distance) = (target, _hits[i].Distance);
        return nearest;
    }

    private void Paint(PaintableTarget target, Texture pattern)
    {
        target.SetPattern(pattern, _activeTextureAssetReference!);
        TargetPainted?.Invoke(_patternId);
        CoreServices.Get<IAudioService>()?.PlaySFX(_onItemPaintedSFX, isStageSFX: false);
    }

    private void DeactivateBrush(bool paintingSuccess)
    {
        if (_paintableTarget != null) _paintableTarget.ClearPreview();
        _activePattern!.Release();
        (_activePattern, _paintableTarget) = (null, null);
        _brush!.Object.SetActive(false);
        _paintPattern!.Sprite = null;
        _dropZone!.SetOpen(false);
        CoreServices.Get<IDollhouseCameraService>()?.OnDollhouseItemReleased(_cameraTarget!, false);
        CoreServices.Get<IDollhouseService>()?.ReleaseBrush(paintingSuccess);
    }
}
