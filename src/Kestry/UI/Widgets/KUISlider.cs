namespace Kestry.UI;

public class KUISlider : Slider, IBeginDragHandler, IEndDragHandler
{
    [Authored] private Image? _background = null, _handle = null, _fill = null;

    public event Action<PointerEvent>? DragEnded;
    public event Action<PointerEvent>? DragStarted;
    public event Action<float>? ValueUpdated;

    public void SetHandleImage(Sprite? sprite) => SetSprite(sprite, _handle);
    public void SetBackgroundImage(Sprite? sprite) => SetSprite(sprite, _background);
    public void SetFillImage(Sprite? sprite) => SetSprite(sprite, _fill);

    private static void SetSprite(Sprite? sprite, Image? image)
    {
        if (sprite != null && image != null) image.Sprite = sprite;
    }

    public virtual void OnBeginDrag(PointerEvent e) => Guard.Raise(DragStarted, e);
    public virtual void OnEndDrag(PointerEvent e) => Guard.Raise(DragEnded, e);

    protected override void OnEnabled()
    {
        base.OnEnabled();
        Changed.Add(RaiseValueUpdated);
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Changed.Remove(RaiseValueUpdated);
    }

    private void RaiseValueUpdated(float value) => Guard.Raise(ValueUpdated, value);
}
