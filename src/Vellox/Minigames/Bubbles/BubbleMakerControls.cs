namespace Kestry.Vellox.Minigames.Bubbles;

/// <summary>Settings for the bubbles of a machine.</summary>
/// <remarks>Lengths are in metres, times in seconds and angles in degrees.</remarks>
public sealed class BubbleMakerControls : Component
{
    [Authored] private float _bubbleMaxScale = 1, _bubbleMinScale = 0.4f, _bubbleInitialScale = 0.1f, _bubbleScaleTime = 1;
    /// <summary>
    /// The spawn rate is the time from one bubble to the next, and the expiry is the lifetime of a bubble.
    /// </summary>
    [Authored] private float _bubbleSpawnRate = 0.3f, _bubbleExpiry = 3.5f, _bubbleSpeed = 1;
    /// <summary>
    /// Maximum distance of a bubble from its launch position. If <see cref="_approachBubbleBounds"/> is true, the
    /// bubble slows down as it approaches this distance.
    /// </summary>
    [Authored] private float _bubbleBounds = 3;
    [Authored] private bool _approachBubbleBounds = true;
    /// <summary>
    /// Each bubble flies at a random angle. The launch angle is the middle of the possible angles, and the launch range
    /// is the difference between the smallest and the largest one. 0 is to the left, and 90 upwards.
    /// </summary>
    [Authored] private float _launchAngle = 45, _launchRange = 60, _launchZoneHeight = 0.5f, _launchZoneWidth = 2;
    [Authored] private float _sineAmplitudeInitial = 0.2f, _sineAmplitudeTarget = 0.5f, _sineAmplitudeTime = 0.5f, _sinePeriod = 3;

    public float BubbleMaxScale => _bubbleMaxScale;
    public float BubbleMinScale => _bubbleMinScale;
    public float BubbleInitialScale => _bubbleInitialScale;
    public float BubbleScaleTime => _bubbleScaleTime;
    public float BubbleSpawnRate => _bubbleSpawnRate;
    public float BubbleExpiry => _bubbleExpiry;
    public float BubbleSpeed => _bubbleSpeed;
    public float BubbleBounds => _bubbleBounds;
    public bool ApproachBubbleBounds => _approachBubbleBounds;
    public float LaunchAngle => _launchAngle;
    public float LaunchRange => _launchRange;
    public float LaunchZoneHeight => _launchZoneHeight;
    public float LaunchZoneWidth => _launchZoneWidth;
    public float SineAmplitudeInitial => _sineAmplitudeInitial;
    public float SineAmplitudeTarget => _sineAmplitudeTarget;
    public float SineAmplitudeTime => _sineAmplitudeTime;
    public float SinePeriod => _sinePeriod;
}
