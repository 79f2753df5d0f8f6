using Kestry.Voiceovers;

namespace Kestry.Vellox.Minigames.FlightShow;

public sealed class FlightShowConfig : SettingsAsset
{
    /// <summary>Number of aerobatic figures in a show.</summary>
    /// <remarks>The template with the slots for the chosen figures must have the same number of slots.</remarks>
    public const int MoveCount = 3;

    /// <summary>Flight speed in metres per second.</summary>
    [Authored] private float _speed = 0;
    /// <summary>The time limit for drawing a figure, in seconds.</summary>
    [Authored] private float _traceDuration = 0;
    /// <summary>Seconds of applause after the player has drawn the last aerobatic figure.</summary>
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
    /// <summary>The narrator's praise after the player has drawn the last aerobatic figure.</summary>
    public VoiceoverResource? WellDone => _wellDone;
    /// <summary>Score of an aerobatic figure that the player has drawn without a mistake.</summary>
    public float AmazingScoreValue => _amazingScoreValue;
    /// <summary>Score of an aerobatic figure that the player has completed with mistakes.</summary>
    public float GreatScoreValue => _greatScoreValue;
    /// <summary>Score of an aerobatic figure that the player has not completed in time.</summary>
    public float OopsScoreValue => _oopsScoreValue;

    public int GetMoveCount() => MoveCount;

    /// <summary>Returns one of the last three arguments, depending on the score.</summary>
    public T Choose<T>(float score, T amazing, T great, T oops) =>
        score >= _amazingScoreValue ? amazing : score >= _greatScoreValue ? great : oops;
}
