using Kestry.Characters;
using Kestry.Core;
using Kestry.Theatre;
using Kestry.Vellox.Audio;

namespace Kestry.Vellox.WorldMap;

/// <summary>Shows where the child is: the face of whom they play hops there. It has a picture for each friend, by name.</summary>
public sealed class WorldMapWhereabouts : Component
{
    private const float HopHeight = 20, HopDuration = 0.8f, Rest = 1.4f;

    [Authored] private WorldMapButton[] _places = [];
    /// <summary>In the picture of a place.</summary>
    [Authored] private Vector3 _spot = default;

    private Tween? _hop;
    private float _untilHop = Rest;

    protected override void OnWake()
    {
        var here = CoreServices.Get<ITheatreService>()?.ActiveStage is Theatre.Stage stage ? Array.Find(_places, place => place.LocationID == stage.Name) : null;
        var face = CoreServices.Get<ICharactersService>()?.ActiveCharacter is { } friend ? Transform.FindBelow(friend.ID) : null;
        Object.SetActive(here is not null && face is not null);
        if (here is null || face is null) return;
        face.Object.SetActive(true);
        Transform.SetParent(here.Transform, false);
        Transform.LocalPosition = _spot;
    }

    protected override void OnDestroyed() => _hop?.Kill();

    protected override void Update()
    {
        if ((_untilHop -= Clock.Delta) > 0) return;
        _untilHop = HopDuration + Rest;
        _hop = Transform.JumpLocalTo(_spot, HopHeight, 2, HopDuration);
    }
}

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
