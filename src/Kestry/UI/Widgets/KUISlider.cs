namespace Kestry.UI;

public class KUISlider : Slider, IBeginDragHandler, IEndDragHandler
{
    [Authored] private Image? _background = null, _handle = null, _fill = null;

    public event Action<PointerEvent>? DragEnded;
    public event Action<PointerEvent>? DragStarted;
    public event Action<float>? ValueUpdated;

    public void SetHandleImage(Sprite? sprite) => Show(sprite, _handle);
    public void SetBackgroundImage(Sprite? sprite) => Show(sprite, _background);
    public void SetFillImage(Sprite? sprite) => Show(sprite, _fill);

    private static void Show(Sprite? sprite, Image? on)
    {
        if (sprite != null && on != null) on.Sprite = sprite;
    }

    public virtual void OnBeginDrag(PointerEvent e) => Guard.Raise(DragStarted, e);
    public virtual void OnEndDrag(PointerEvent e) => Guard.Raise(DragEnded, e);

    protected override void OnEnabled()
    {
        base.OnEnabled();
        Changed.Add(Tell);
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        Changed.Remove(Tell);
    }

    private void Tell(float value) => Guard.Raise(ValueUpdated, value);
}
