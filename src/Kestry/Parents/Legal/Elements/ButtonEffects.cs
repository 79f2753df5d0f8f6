using Kestry.Extensions;
using Kestry.UI;

namespace Kestry.Legal;

/// <summary>Shows another image while the button is pressed.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class PressedImageButtonEffect : PressedEffect
{
    [Authored] private KUIImage? _image = null;
    [Authored] private Texture? _pressedTexture = null;
    [Authored] private Sprite? _pressedSprite = null;

    private Sprite? _normalSprite;

    protected override void OnWake()
    {
        base.OnWake();
        if (_image != null) _normalSprite = _image.Sprite;
        if (_pressedTexture != null) _pressedSprite = _pressedTexture.ToSprite();
    }

    protected override void Show(bool isPressed)
    {
        if (_image != null) _image.Sprite = isPressed ? _pressedSprite : _normalSprite;
    }
}

public sealed class TelemetryEventButtonEffect : KUIButtonEffect
{
    protected override void OnButtonReleased(IKUIButton button) =>
        LegalPopupTelemetry.LogEvent("LegalPopup.ConfirmPressed");
}
