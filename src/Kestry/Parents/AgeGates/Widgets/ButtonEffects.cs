using Kestry.UI;

namespace Kestry.AgeGates;

/// <summary>
/// Makes a black image lighter while its button is pressed, because making it darker would have no visible effect.
/// </summary>
public sealed class PressedButtonEffect : PressedEffect
{
    private const float MaxDistanceSquared = 1e-10f;

    [Authored] private KUIImage? _image = null;
    [Authored] private Color32 _highlightedColor = new(53, 53, 53, 255);
    private bool _isLighter;

    protected override void Show(bool isPressed)
    {
        if (_image == null || isPressed == _isLighter || isPressed && !IsBlack(_image.Color)) return;
        _isLighter = isPressed;
        _image.Color = isPressed ? _highlightedColor : Color.Black;
    }

    private static bool IsBlack(Color color) =>
        Vector4.DistanceSquared(color.AsVector, Color.Black.AsVector) < MaxDistanceSquared;
}

/// <summary>
/// Shakes the button while it is the selected UI element. Disables itself when it is created, so code has to enable it.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ShakeButtonEffect : KUIButtonEffect
{
    // The multipliers are speeds, in radians per second.
    [Authored] public float HorizontalShakeDistance = 2, HorizontalShakeMultiplier = 15, VerticalShakeDistance = 2, VerticalShakeMultiplier = 15;
    [Authored] public Vector3 InitialPosition;
    private bool _isShaking;

    public Vector3 CurrentPosition { get; private set; }
    public float HorizontalShakeTimer { get; private set; }
    public float VerticalShakeTimer { get; private set; }

    protected override void OnWake()
    {
        base.OnWake();
        Enabled = false;
    }

    /// <summary>Stops shaking the button.</summary>
    /// <remarks>If it is hidden while it is selected, there is no deselect event that would stop the shaking.</remarks>
    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (_isShaking) StopShaking();
    }

    protected override void OnButtonSelected(IKUIButton button)
    {
        base.OnButtonSelected(button);
        _isShaking = true;
    }

    protected override void OnButtonDeselected(IKUIButton button)
    {
        base.OnButtonDeselected(button);
        StopShaking();
    }

    private void StopShaking()
    {
        _isShaking = false;
        HorizontalShakeTimer = VerticalShakeTimer = 0;
        Transform.LocalPosition = CurrentPosition = InitialPosition;
    }

    protected override void Update()
    {
        if (!_isShaking) return;
        HorizontalShakeTimer += Clock.Delta * HorizontalShakeMultiplier % MathF.Tau;
        VerticalShakeTimer += Clock.Delta * VerticalShakeMultiplier % MathF.Tau;
        float x = MathF.Cos(HorizontalShakeTimer) * HorizontalShakeDistance;
        float y = MathF.Sin(VerticalShakeTimer) * VerticalShakeDistance;
        CurrentPosition = InitialPosition + new Vector3(x, y, 0);
        Transform.LocalPosition = CurrentPosition;
    }
}
