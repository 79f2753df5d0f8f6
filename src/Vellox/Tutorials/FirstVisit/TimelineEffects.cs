using System.Globalization;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Minigames.Bubbles;

namespace Kestry.Vellox.Ftux;

/// <summary>Plays the voiceovers of the tutorial's cutscene.</summary>
public sealed class TimelineWelcomeVOEffect : Component
{
    private FtuxService? _ftuxService;

    public void Initialize() => _ftuxService = CoreServices.Get<IFtuxService>() as FtuxService;
    public void PlayFlybyVO() => _ftuxService?.PlayFlybyVO();
    public void PlayLookTansyVO() => _ftuxService?.PlayLookTansyVO();
}

/// <summary>Makes the nearest bubble machine work while the cutscene shows it.</summary>
public sealed class TimelineBubbleMakerEffect : Component
{
    private readonly TaggedGameObjectLocator _gameObjectLocator = new();
    private BubbleMakerMachine? _bubbleMaker;

    public void Initialize()
    {
        var machine = _gameObjectLocator.GetNearest(BubbleMakerTags.BubbleMachine, Transform.Position);
        _bubbleMaker = machine?.Get<BubbleMakerMachine>();
    }

    public void StartDemoBubbling()
    {
        if (_bubbleMaker != null) _bubbleMaker.StartDemoBubbling();
    }

    public void StopDemoBubbling()
    {
        if (_bubbleMaker != null) _bubbleMaker.StopDemoBubbling();
    }
}

/// <summary>Lets a character walk during a cutscene.</summary>
public sealed class TimelineCharacterMover : Component
{
    [Authored] private Navigator? _characterNavigator = null;

    /// <param name="position">Coordinates in metres, such as "1.5,0,-2".</param>
    public void SetDestination(string position)
    {
        if (_characterNavigator != null && TryDeserialize(position, out var destination))
            _characterNavigator.Destination = destination;
    }

    public static bool TryDeserialize(string text, out Vector3 result)
    {
        ArgumentNullException.ThrowIfNull(text);
        result = default;
        var parts = text.Split(',');
        if (parts.Length != 3) return false;
        if (!Read(parts[0], out var x) || !Read(parts[1], out var y) || !Read(parts[2], out var z)) return false;
        result = new(x, y, z);
        return true;

        static bool Read(string part, out float number) =>
            float.TryParse(part, NumberStyles.Any, CultureInfo.InvariantCulture, out number);
    }
}
