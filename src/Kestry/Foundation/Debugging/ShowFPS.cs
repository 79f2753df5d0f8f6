namespace Kestry.Debugging;

/// <summary>Shows developers the current and the average frame rate.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class ShowFPS : Component
{
    private const float UpdateInterval = 0.5f;

    [Authored] private bool _showFPS = false;
    private double _rateSum, _totalRateSum;
    private float _timeLeft;
    private int _frames, _totalFrames;
    private string _outputText = "";

    protected override void OnStart() => _timeLeft = UpdateInterval;
    protected override void OnEnabled() => Gui.Drawing += Draw;
    protected override void OnDisabled() => Gui.Drawing -= Draw;

    protected override void Update()
    {
        if (Clock.Delta <= 0) return;                       // the game is paused
        float rate = Clock.TimeScale / Clock.Delta;
        _timeLeft -= Clock.Delta;
        _rateSum += rate;
        _totalRateSum += rate;
        _frames++;
        _totalFrames++;
        if (_timeLeft > 0) return;
        _outputText = $"{_rateSum / _frames:F2} fps {_totalRateSum / _totalFrames:F2} avg fps";
        _rateSum = 0;
        _timeLeft = UpdateInterval;
        _frames = 0;
    }

    private void Draw()
    {
        if (!_showFPS || _outputText.Length == 0) return;
        Gui.BeginHorizontal(Gui.Skin.Box);
        Gui.Label(_outputText);
        Gui.EndHorizontal();
    }
}

/// <summary>
/// Settings for debug buttons: their position and size as fractions of the screen, and whether they are shown.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class DisplayDebugButtons : Component
{
    public const string SaveKey = "ShowDebug";

    [Authored] public Vector2 ScreenSpacePosition = new(0.75f, 0);
    [Authored] public Vector2 ScreenPercentageSize = new(0.25f, 0.1f);
    [Authored] public float FontSize = 0.02f;

    public static bool DisplayDebugButton
    {
        get => Preferences.GetInt(SaveKey, 1) == 1;
        set => Preferences.Set(SaveKey, value ? 1 : 0);
    }
}

/// <summary>
/// Only marks an object in a scene. An app can use the object to display the frame rate in its own way.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class FPSDisplay : Component;
