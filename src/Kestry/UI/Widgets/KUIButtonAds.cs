namespace Kestry.UI;

/// <summary>A button in front of an advertisement. The advertisement handles touches itself.</summary>
/// <remarks>
/// Not used by this app. The button ignores a touch that began on the advertisement before the button appeared.
/// </remarks>
public class KUIButtonAds : KUIButton
{
    private bool _wasButtonPressed;

    private static bool IsPressBeginning(PointerEvent e) =>
        Input.FindTouch(e.PointerId) is { } touch ? touch.Phase == TouchPhase.Began : Input.MousePressed(0);

    public override void OnPointerDown(PointerEvent e)
    {
        _wasButtonPressed = IsPressBeginning(e);
        if (_wasButtonPressed) base.OnPointerDown(e);
    }

    public override void OnPointerUp(PointerEvent e)
    {
        if (_wasButtonPressed) base.OnPointerUp(e);
    }

    public override void OnPointerClick(PointerEvent e)
    {
        if (_wasButtonPressed) base.OnPointerClick(e);
    }

    public override void OnPointerEnter(PointerEvent e)
    {
        if (_wasButtonPressed || IsPressBeginning(e)) base.OnPointerEnter(e);
    }

    public override void OnPointerExit(PointerEvent e)
    {
        if (_wasButtonPressed) base.OnPointerExit(e);
    }
}
