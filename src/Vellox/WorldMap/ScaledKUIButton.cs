using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>Gives way a little under the finger.</summary>
public sealed class ScaledKUIButton : KUIButton
{
    [Authored] private float _normalScale = 1;
    [Authored] private float _pressedScale = 0.85f;

    public override void OnPointerDown(PointerEvent e)
    {
        base.OnPointerDown(e);
        Scale(_pressedScale);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        base.OnPointerUp(e);
        Scale(_normalScale);
    }

    public override void OnPointerClick(PointerEvent e)
    {
        base.OnPointerClick(e);
        Scale(_normalScale);
    }

    public override void OnSubmit(EventData e)
    {
        base.OnSubmit(e);
        Scale(_normalScale);
    }

    private void Scale(float size)
    {
        if (!IsMissing(this)) Transform.LocalScale = new(size, size, 1);   // flattened, no finger would find it
    }
}
