using Kestry.TouchInput;

namespace Kestry.Vellox.Dollhouse.UI;

/// <summary>
/// The brush that the player drags onto a wall, a floor or a piece of furniture to paint it with a pattern.
/// </summary>
public sealed class TexturePaintbrush : Component
{
    public enum PaintMode { None = 0, Painting = 1 }

    [Authored] private Image? _paintPattern = null;
    [Authored] private DollhouseKUIDropZone? _dropZone = null;
    private Transform? _cameraTarget;

    public PaintMode Mode { get; private set; }
    public Texture? ActivePattern { get; private set; }
    /// <summary>True while the brush is held over the chest. If it is released there, nothing is painted.</summary>
    public bool InDropZone { get; private set; }
    /// <summary>A point on the floor below the brush, which the camera follows.</summary>
    public Transform CameraTargetTransform => _cameraTarget ??= Objects.New("BrushTarget").Transform;

    public void SetTexture(Texture texture)
    {
        if (ReferenceEquals(ActivePattern, texture)) return;
        (ActivePattern, Mode) = (texture, PaintMode.Painting);
        _paintPattern!.Sprite = Sprite.Of(texture);
        Object.SetActive(true);
    }

    public void SetNone()
    {
        (ActivePattern, Mode) = (null, PaintMode.None);
        _paintPattern!.Sprite = null;
        Object.SetActive(false);
        SetInDropZone(false);
    }

    public void MoveTo(TouchEvent touch)
    {
        var brush = (LayoutRect)Transform;
        var camera = Object.InParents<Canvas>()!.Root.Camera;
        if (LayoutRect.ScreenToLocal(brush.ParentRect!, touch.Position, camera, out var localPoint))
            brush.LocalPosition = new(localPoint, 0);
        if (EditModeDragHandler.GetTouchWorldPosition(touch.Position) is { } floor)
            CameraTargetTransform.Position = floor;
        SetInDropZone(Mode == PaintMode.Painting && _dropZone!.IsTarget(touch));
    }

    private void SetInDropZone(bool isIn)
    {
        InDropZone = isIn;
        _dropZone!.SetAbove(this, isIn);
    }
}
