using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>Plays a sound when bowling pins are hit.</summary>
/// <remarks>Each pin has this component, but pins that are hit at almost the same time share one sound.</remarks>
public sealed class BowlingPinsCollisionAudioHandler : Component
{
    private const float CollisionTime = 0.15f;               // seconds
    private const float RelativeVelocityThreshold = 1.5f;    // metres per second
    // Degrees. A pin that is tilted by more than 50 degrees has toppled; 310 degrees are the same as -50.
    private const float ToppleMinThreshold = 50, ToppleMaxThreshold = 310;
    /// <summary>If at least this many pins are hit, the sound for a group of pins is played.</summary>
    private const int CollisionThreshold = 3;

    private static readonly List<BowlingPinsCollisionAudioHandler> s_pins = [];
    private static int s_hitCount;
    private static bool s_isLoud;
    private static double s_soundTime;

    [Authored] private LayerMask _excludedCollisionLayers = LayerMask.None;
    [Authored] private AudioClip[] _onHitClipsSingle = [], _onHitClipsGroup = [];

    static BowlingPinsCollisionAudioHandler() => Statics.Resetting += static () =>
    {
        s_pins.Clear();
        s_hitCount = 0;
    };

    /// <summary>True from a hit until its sound is played.</summary>
    public bool IsHit { get; private set; }

    private bool IsToppled => IsTipped(Transform.LocalEuler.X) || IsTipped(Transform.LocalEuler.Z);

    private static bool IsTipped(float angle) =>
        (angle < 0 ? angle + 360 : angle) is > ToppleMinThreshold and < ToppleMaxThreshold;

    protected override void OnEnabled() => s_pins.Add(this);

    protected override void OnDisabled()
    {
        s_pins.Remove(this);
        IsHit = false;
        if (s_pins.Count == 0) s_hitCount = 0;
    }

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (IsToppled || IsHit || _excludedCollisionLayers.Has(other.Layer)) return;
        if (s_hitCount++ == 0) (s_soundTime, s_isLoud) = (Clock.Time + CollisionTime, false);
        s_isLoud |= velocity.Length() > RelativeVelocityThreshold;
        IsHit = true;
    }

    /// <summary>Plays one sound for all pins that were hit. Only the first pin in the list does this.</summary>
    protected override void Update()
    {
        if (s_hitCount == 0 || Clock.Time < s_soundTime || !ReferenceEquals(s_pins[0], this)) return;
        if (s_isLoud)
        {
            var clips = s_hitCount < CollisionThreshold ? _onHitClipsSingle : _onHitClipsGroup;
            CoreServices.Get<IAudioService>()?.PlayRandomSFX(clips, maxClipCount: -1, isStageSFX: true);
        }
        foreach (var pin in s_pins) pin.IsHit = false;
        s_hitCount = 0;
    }
}
