using Kestry.Voiceovers;

namespace Kestry.Vellox.Minigames.FlightShow;

public sealed class FlightShowConfig : SettingsAsset
{
    /// <summary>Figures in a show.</summary>
    public const int MoveCount = 3;

    /// <summary>Metres a second.</summary>
    [Authored] private float _speed = 0;
    /// <summary>Seconds for each drawing.</summary>
    [Authored] private float _traceDuration = 0;
    /// <summary>Seconds that the friend is applauded after the last figure.</summary>
    [Authored] private float _applauseDuration = 0;
    [Authored] private AudioClip? _applause = null;
    [Authored] private VoiceoverResource? _wellDone = null;
    [Authored] private float _amazingScoreValue = 10;
    [Authored] private float _greatScoreValue = 8;
    [Authored] private float _oopsScoreValue = 3;

    public float Speed => _speed;
    public float TraceDuration => _traceDuration;
    public float ApplauseDuration => _applauseDuration;
    public AudioClip? Applause => _applause;
    /// <summary>The narrator's last word.</summary>
    public VoiceoverResource? WellDone => _wellDone;
    /// <summary>For a figure drawn without a slip.</summary>
    public float AmazingScoreValue => _amazingScoreValue;
    /// <summary>For one drawn to its end.</summary>
    public float GreatScoreValue => _greatScoreValue;
    /// <summary>For one that the clock has ended.</summary>
    public float OopsScoreValue => _oopsScoreValue;

    public int GetMoveCount() => MoveCount;

    /// <summary>Which of three things belongs to a score.</summary>
    public T Choose<T>(float score, T amazing, T great, T oops) => score >= _amazingScoreValue ? amazing : score >= _greatScoreValue ? great : oops;
}
