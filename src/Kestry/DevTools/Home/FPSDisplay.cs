namespace Kestry.Debugging.Dashboard;

/// <summary>Shows the duration of the last frame and the frame rate, also while the dashboard is closed.</summary>
public sealed class FPSDisplay : Component
{
    [Authored] private Text? _fpsText = null;
    [Authored] private Image? _fpsBackground = null;

    public Image? FPSBackground => _fpsBackground;

    protected override void Update()
    {
        if (_fpsText != null && Clock.UnscaledDelta is > 0 and var seconds)
            _fpsText.Value = $"{seconds * 1000:0.0}ms {1 / seconds:0.}fps";
    }
}
