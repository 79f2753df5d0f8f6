using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Theatre;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Progression;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>A line about a place or a friend.</summary>
[Known]
public sealed class NamedLine
{
    [Authored] public string Name { get; set; } = "";
    [Authored] public VoiceoverResource? Line { get; set; }
}

/// <summary>The narrator out in a place: names it, asks whom the child wants to play, and names the friend who was chosen.</summary>
public sealed class PlaceNarration : Narration
{
    [Authored] private NamedLine[] _places = [], _friends = [];
    [Authored] private VoiceoverResource? _chooseFriend = null;
    [Authored] private CharacterSelector? _friendTray = null;
    /// <summary>What one can do there, for each friend; without a name for all others.</summary>
    [Authored] private NamedLine[] _ideas = [];
    [Authored] private AnimatorParameter _beckonParameter = new("HappyDanceTrigger");

    private bool _isFirstVisit;

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    /// <summary>The first visit has a guide with words of its own.</summary>
    protected override bool IsShown =>
        !FlowManager.IsInstanceNull && FlowManager.Instance is { IsBusy: false, CurrentView: StageView } && CoreServices.Get<ITheatreService>()?.ActiveStage is Stages.Stage { IsLoaded: true }
        && !IsGuided && !IsBusy;

    /// <summary>Nobody can walk in the middle of a story, or while a gift wants to be opened.</summary>
    private static bool IsBusy => CharacterUtilities.IsControlsLocked || CoreServices.Get<IShimmerPayoffService>() is { IsPayoffRunning: true };
    private static bool IsGuided => CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false };

    /// <summary>Whoever has just been shown the place has arrived long ago.</summary>
    protected override IEnumerable<VoiceoverResource?> Welcome => _isFirstVisit ? [] :
        [Find(_places, CoreServices.Get<ITheatreService>()?.ActiveStage is Stages.Stage here ? here.Name : ""), Friend is null ? _chooseFriend : null];

    protected override void OnWake() => _isFirstVisit = IsGuided;

    protected override void OnEnabled()
    {
        if (_friendTray != null) _friendTray.ElementSelected += OnFriendChosen;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (_friendTray is not null) _friendTray.ElementSelected -= OnFriendChosen;
    }

    private void OnFriendChosen(ICharacterSelector tray, string id) => SayNow(Find(_friends, id));

    protected override void Remind(int count)
    {
        if (Friend is not { } friend)
        {
            base.Remind(count);
            if (_friendTray != null) _friendTray.Hop();
            return;
        }
        if ((Find(_ideas, friend.ID) ?? Find(_ideas, "")) is { } idea) Say(idea);
        if (friend.GetCachedComponent<ICharacterNavigator>() is { IsOnAnchor: false, Agent.HasPath: false }) friend.GetCachedComponent<ICharacterAnimator>()?.SetTrigger(_beckonParameter);
    }

    private static VoiceoverResource? Find(NamedLine[] lines, string name) => Array.Find(lines, line => line.Name == name)?.Line;
}
