using Kestry.Core;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.WorldMap;

/// <summary>A place that is closed sleeps on the map: it breathes, and now and then it snores.</summary>
public sealed class SleepingPlace : Component
{
    private const float Breath = 2.2f, Swell = 1.03f;       // seconds in or out, and how large it gets
    private const int BreathsPerSnore = 4;

    [Authored] private AudioClip? _snore = null;
    private float _asleep;
    private int _breaths;

    /// <summary>Each at another moment.</summary>
    protected override void OnEnabled() => (_asleep, _breaths) = (0, Transform.Parent?.SiblingIndex ?? 0);

    protected override void Update()
    {
        _asleep += Clock.Delta;
        Transform.LocalScale = new(Maths.Lerp(1, Swell, (1 - MathF.Cos(_asleep / Breath * MathF.PI)) / 2));
        if (_asleep < Breath * 2) return;
        _asleep -= Breath * 2;
        if (++_breaths % BreathsPerSnore == 0) CoreServices.Get<IAudioService>()?.PlaySFX(_snore, isStageSFX: false);
    }
}
