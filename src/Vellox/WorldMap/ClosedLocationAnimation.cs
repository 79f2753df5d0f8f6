using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.WorldMap;

/// <summary>
/// Makes a closed location on the map look asleep: it grows and shrinks as if it were breathing, and snores now and
/// then.
/// </summary>
public sealed class ClosedLocationAnimation : Component
{
    // Seconds to breathe in or out, and the scale after breathing in.
    private const float BreathDuration = 2.2f, MaxScale = 1.03f;
    private const int BreathsPerSnore = 4;

    [Authored] private AudioClip? _snore = null;
    private float _breathTime;
    private int _breaths;

    /// <summary>
    /// Each closed location starts with a different number of breaths, so that they do not all snore at the same time.
    /// </summary>
    protected override void OnEnabled() => (_breathTime, _breaths) = (0, Transform.Parent?.SiblingIndex ?? 0);

    protected override void Update()
    {
        _breathTime += Clock.Delta;
        float breath = (1 - MathF.Cos(_breathTime / BreathDuration * MathF.PI)) / 2;
        Transform.LocalScale = new(Maths.Lerp(1, MaxScale, breath));
        if (_breathTime < BreathDuration * 2) return;
        _breathTime -= BreathDuration * 2;
        if (++_breaths % BreathsPerSnore == 0) CoreServices.Get<IAudioService>()?.PlaySFX(_snore, isStageSFX: false);
    }
}
