using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Theatre;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Locations;
using Kestry.Vellox.Progression;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Audio;

/// <summary>
/// The narrator out in a place: names it, asks whom the child wants to play, and names the friend who was chosen. Who does nothing for a while hears
/// what one could do there. Whoever has something to do is left in peace.
/// </summary>
public sealed class StageNarration : Narration
{
    private const string FlightShow = "FLIGHT_SHOW";
    private const double Peace = 20;                        // seconds after a mission
    private const float SecondsBetweenCalls = 4;            // at first, and then more each time

    [Authored] private VoiceoverResource? _chooseFriend = null;
    [Authored] private CharacterSelector? _friendTray = null;
    /// <summary>Somebody has a star over the head.</summary>
    [Authored] private VoiceoverResource? _help = null;
    /// <summary>The child has won something for her room, and has never been there.</summary>
    [Authored] private VoiceoverResource? _firstWay = null;
    /// <summary>What one can do anywhere, first with what is there.</summary>
    [Authored] private VoiceoverResource[] _ideas = [];
    [Authored] private AnimatorParameter _beckonParameter = new("HappyDanceTrigger");

    private bool _isFirstVisit;
    private int _calls;                                     // for a friend
    private double _busyUntil;
    private int _turn;                                      // 0 is that of the way to her room, or of those who need help

    private static ICharacter? Friend => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    /// <summary>The first visit has a guide with words of its own.</summary>
    protected override bool IsShown => IsPlaceSeen && !IsGuided && !IsBusy && Clock.Time >= _busyUntil;
    protected override bool IsFreePlay => true;

    private static bool IsPlaceSeen => StageVisibility.IsStageVisible && CoreServices.Get<ITheatreService>()?.ActiveStage is Stages.Stage { IsLoaded: true };
    /// <summary>Nobody can walk in the middle of a story, or while a gift wants to be opened.</summary>
    private static bool IsBusy => CharacterUtilities.IsControlsLocked || CoreServices.Get<IShimmerPayoffService>() is { IsPayoffRunning: true };
    private static bool IsOnMission => CoreServices.Get<IActivitiesService>() is { IsMissionActive: true };
    /// <summary>Over somebody who needs help, and is seen.</summary>
    private static Transform? Star =>
        Array.Find(Objects.FindActive<ActivityMissionNPCSpot>(), static spot => spot is { Marker.ActiveInHierarchy: true, NpcReference: { } asking } && ScreenVisibility.IsVisible(asking.Position))?.Marker!.Transform;
    private static bool IsGuided => CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false };

    /// <summary>Whoever has just been shown the place has arrived long ago.</summary>
    protected override IEnumerable<VoiceoverResource?> Welcome => _isFirstVisit ? [] :
        [NameOf("PLACE", Destination), Friend is null ? _chooseFriend : null];

    /// <summary>Where the child wanted to go: the flight show lies in the town. Whoever comes back from it has only been away for a moment.</summary>
    private static string Destination => FlowManager.Instance.CurrentView switch
    {
        { FromViewKey: FlightShow } => "",
        { FromActionKey: { } action } when action == LocationFlowActions.GetFlowAction(ELocationID.FlightShow) => ELocationID.FlightShow.Value,
        _ => CoreServices.Get<ITheatreService>()?.ActiveStage is Stages.Stage here ? here.Name : ""
    };

    protected override void OnWake()
    {
        _isFirstVisit = IsGuided;
        if (!VoiceoverManager.IsInstanceNull && _ideas is [{ } toys, ..]) VoiceoverManager.Instance.CancelAndForget(toys);       // there are others here
    }

    protected override void Update()
    {
        if (IsOnMission) _busyUntil = Clock.Time + Peace;
        base.Update();
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.CharacterActivated += OnFriendTaken;
        if (_friendTray != null) _friendTray.TouchedWithoutCharacter += OnFriendMissed;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (CoreServices.Get<ICharactersService>() is { } characters) characters.CharacterActivated -= OnFriendTaken;
        if (_friendTray is not null) _friendTray.TouchedWithoutCharacter -= OnFriendMissed;
    }

    /// <summary>Out of the tray, or by a tap on her. Who has come along from another place needs no introduction.</summary>
    private void OnFriendTaken(ICharactersService characters, ICharacter friend)
    {
        if (IsPlaceSeen && !IsGuided) SayNow(NameOf("FRIEND", friend.ID));
    }

    /// <summary>However lately it was said elsewhere: whoever touches the ground wants to go there. After the name of the place it comes anyway.</summary>
    private void OnFriendMissed()
    {
        if (!IsShown || IsSpeaking || _chooseFriend == null || HasSaid(_chooseFriend, SecondsBetweenCalls * Math.Max(1, _calls))) return;
        _calls++;
        VoiceoverManager.Instance.CancelAndForget(_chooseFriend);
        SayNow(_chooseFriend);
    }

    protected override bool Remind()
    {
        if (Friend is not { } friend)
        {
            if (_friendTray != null) _friendTray.Hop();
            return base.Remind();
        }
        if (_friendTray is { IsExpanded: true }) return true;                // who chooses a friend needs no other idea
        if (NextIdea() is not { } idea) return false;
        Say(idea, target: idea == _help ? Star : null);
        if (friend.GetCachedComponent<ICharacterNavigator>() is { IsOnAnchor: false, Agent.HasPath: false }) friend.GetCachedComponent<ICharacterAnimator>()?.SetTrigger(_beckonParameter);
        return true;
    }

    /// <summary>A star is small and round, and there may be others.</summary>
    protected override Tween Wobble(Transform star) => star.PunchScale(new(0.7f, 0.7f, 0), 1.5f, vibrato: 3, elasticity: 0.2f);

    /// <summary>What was said lately is passed over: silence helps nobody.</summary>
    private VoiceoverResource? NextIdea()
    {
        for (int i = 0; i <= _ideas.Length; i++)
            if (TakeTurn() is { } idea && !VoiceoverManager.Instance.IsOnCooldown(idea)) return idea;
        return null;
    }

    private VoiceoverResource? TakeTurn()
    {
        var first = _isFirstVisit && !LocationNotifications.IsVisited(ELocationID.CrystalLumenhall) ? _firstWay : Star is not null ? _help : null;
        if (_turn == 0 && first is null) _turn = 1;
        var idea = _turn == 0 ? first : _ideas.ElementAtOrDefault(_turn - 1);
        _turn = (_turn + 1) % (_ideas.Length + 1);
        return idea;
    }

    private static VoiceoverResource? NameOf(string kind, string id) => Resources.Load<VoiceoverResource>($"Voices/VO_{kind}_{id.ToUpperInvariant()}");
}
