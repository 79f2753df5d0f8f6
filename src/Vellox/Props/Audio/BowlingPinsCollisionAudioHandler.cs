using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.Props.Audio;

/// <summary>On each pin. Those that are hit within a moment sound together, as one or as a whole heap.</summary>
public sealed class BowlingPinsCollisionAudioHandler : Component
{
    private const float CollisionTime = 0.15f, RelativeVelocityThreshold = 1.5f, ToppleMinThreshold = 50, ToppleMaxThreshold = 310;
    private const int CollisionThreshold = 3;

    private static readonly List<BowlingPinsCollisionAudioHandler> s_pins = [];
    private static int s_count;
    private static bool s_isLoud;
    private static double s_end;

    [Authored] private LayerMask _excludedCollisionLayers = LayerMask.None;
    [Authored] private AudioClip[] _onHitClipsSingle = [], _onHitClipsGroup = [];

    static BowlingPinsCollisionAudioHandler() => Statics.Resetting += static () =>
    {
        s_pins.Clear();
        s_count = 0;
    };

    /// <summary>In the moment that is being collected.</summary>
    public bool IsHit { get; private set; }

    private bool IsToppled => IsLying(Transform.LocalEuler.X) || IsLying(Transform.LocalEuler.Z);

    private static bool IsLying(float angle) => (angle < 0 ? angle + 360 : angle) is > ToppleMinThreshold and < ToppleMaxThreshold;

    protected override void OnEnabled() => s_pins.Add(this);

    protected override void OnDisabled()
    {
        s_pins.Remove(this);
        IsHit = false;
        if (s_pins.Count == 0) s_count = 0;
    }

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        if (IsToppled || IsHit || _excludedCollisionLayers.Has(other.Layer)) return;
        if (s_count++ == 0) (s_end, s_isLoud) = (Clock.Time + CollisionTime, false);
        s_isLoud |= velocity.Length() > RelativeVelocityThreshold;
        IsHit = true;
    }

    /// <summary>The first of those that still stand in the list speaks for all.</summary>
    protected override void Update()
    {
        if (s_count == 0 || Clock.Time < s_end || !ReferenceEquals(s_pins[0], this)) return;
        if (s_isLoud) CoreServices.Get<IAudioService>()?.PlayRandomSFX(s_count < CollisionThreshold ? _onHitClipsSingle : _onHitClipsGroup, maxClipCount: -1, isStageSFX: true);
        foreach (var pin in s_pins) pin.IsHit = false;
        s_count = 0;
    }
}
