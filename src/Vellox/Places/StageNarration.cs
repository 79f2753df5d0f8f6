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
/// The narrator of an outdoor stage: names the location, asks the player to choose a friend, and says the name of the
/// chosen one.
/// </summary>
/// <remarks>
/// A player who does nothing for a while hears suggestions. The narrator is silent while the player is busy.
/// </remarks>
public sealed class StageNarration : Narration
{
    private const string FlightShow = "FLIGHT_SHOW";
    private const double SilenceAfterMission = 20;          // seconds
    /// <summary>
    /// After the narrator has asked the player to choose a friend, a touch does not repeat the question for this number
    /// of seconds.
    /// </summary>
    /// <remarks>
    /// The interval is multiplied by the number of times that a touch has triggered the question so far.
    /// </remarks>
    private const float ChooseFriendInterval = 4;

    /// <summary>
    /// Index of the next suggestion. It is kept when the player travels. Otherwise, a player who travels often would
    /// only hear the first ones.
    /// </summary>
    private static int s_nextIdeaIndex;

    [Authored] private VoiceoverResource? _chooseFriend = null;
    /// <summary>The tray in which the player chooses the player character.</summary>
    /// <remarks>The narrator calls this character a friend.</remarks>
    [Authored] private CharacterSelector? _friendTray = null;
    /// <summary>Played when an NPC has a star above its head, because it needs help.</summary>
    [Authored] private VoiceoverResource? _help = null;
    /// <summary>Played when the player has earned something for the room, but has never been there.</summary>
    [Authored] private VoiceoverResource? _goToRoom = null;
    /// <summary>Suggestions for what the player could do next.</summary>
    /// <remarks>They fit any location. The first one is to tap the props in the stage.</remarks>
    [Authored] private VoiceoverResource[] _ideas = [];
    /// <summary>For each of the <see cref="_ideas"/>, in the same order, the control that it mentions.</summary>
    /// <remarks>This control wobbles. Null for a suggestion without a control.</remarks>
    [Authored] private Transform?[] _ideaTargets = [];
    [Authored] private AnimatorParameter _beckonParameter = new("HappyDanceTrigger");

    private bool _isFirstVisit;
    private int _chooseFriendCount;
    private double _silentUntil;
    private bool _hasSuggestedProps;
    /// <summary>
    /// Number of other suggestions to play before <see cref="_goToRoom"/> or <see cref="_help"/> may be played again.
    /// </summary>
    private int _ideasUntilTask;

    static StageNarration() => Statics.Resetting += static () => s_nextIdeaIndex = 0;

    private static ICharacter? ActiveCharacter => CoreServices.Get<ICharactersService>()?.ActiveCharacter;

    /// <summary>
    /// False during the first-visit tutorial, which has its own voiceovers, and while the player is busy or has just
    /// finished a mission.
    /// </summary>
    protected override bool IsShown =>
        IsStageShown && !IsTutorialRunning && !IsPlayerBusy && Clock.Time >= _silentUntil;
    protected override bool IsFreePlay => true;

    private static bool IsStageShown =>
        StageVisibility.IsStageVisible
        && CoreServices.Get<ITheatreService>()?.ActiveStage is Stages.Stage { IsLoaded: true };
    /// <summary>
    /// True during a cutscene and while a gift is waiting to be opened, because the player cannot walk around during
    /// this time.
    /// </summary>
    private static bool IsPlayerBusy =>
        CharacterUtilities.IsControlsLocked || CoreServices.Get<IShimmerPayoffService>() is { IsPayoffRunning: true };
    private static bool IsOnMission => CoreServices.Get<IActivitiesService>() is { IsMissionActive: true };
    private static bool IsTutorialRunning => CoreServices.Get<IFtuxService>() is { IsAdventureFtuxCompleted: false };

    /// <summary>The star above an NPC that needs help and is in view. Null if there is none.</summary>
    private static Transform? Star =>
        Array.Find(Objects.FindActive<ActivityMissionNPCSpot>(), NeedsHelpInView)?.Marker!.Transform;

    private static bool NeedsHelpInView(ActivityMissionNPCSpot spot) =>
        spot is { Marker.ActiveInHierarchy: true, NpcReference: { } npc } && ScreenVisibility.IsVisible(npc.Position);

    /// <summary>Empty after the first-visit tutorial, because the player has been here for a while.</summary>
    protected override IEnumerable<VoiceoverResource?> Welcome => _isFirstVisit ? [] :
        [NameOf("PLACE", Destination), ActiveCharacter is null ? _chooseFriend : null];

    /// <summary>
    /// The name of the location that the player has travelled to. This may be the flight show, which is part of the
    /// town.
    /// </summary>
    /// <remarks>
    /// Empty when the player returns from the flight show to the town, because that does not count as a new visit to
    /// the town.
    /// </remarks>
    private static string Destination => FlowManager.Instance.CurrentView switch
    {
        { FromViewKey: FlightShow } => "",
        { FromActionKey: { } action } when OpensFlightShow(action) => ELocationID.FlightShow.Value,
        _ => CoreServices.Get<ITheatreService>()?.ActiveStage is Stages.Stage stage ? stage.Name : ""
    };

    private static bool OpensFlightShow(string flowAction) =>
        flowAction == LocationFlowActions.GetFlowAction(ELocationID.FlightShow);

    protected override void OnWake()
    {
        _isFirstVisit = IsTutorialRunning;
        // The first suggestion is to play with the props. Allow it even if it was just played in another stage, because
        // the props are different here.
        if (!VoiceoverManager.IsInstanceNull && _ideas is [{ } firstIdea, ..])
            VoiceoverManager.Instance.CancelAndForget(firstIdea);
    }

    protected override void Update()
    {
        if (IsOnMission) _silentUntil = Clock.Time + SilenceAfterMission;
        base.Update();
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.CharacterActivated += OnCharacterActivated;
        if (_friendTray != null) _friendTray.TouchedWithoutCharacter += OnTouchedWithoutCharacter;
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        if (CoreServices.Get<ICharactersService>() is { } characters)
            characters.CharacterActivated -= OnCharacterActivated;
        if (_friendTray is not null) _friendTray.TouchedWithoutCharacter -= OnTouchedWithoutCharacter;
    }

    /// <summary>Says the name of a character that the player has selected.</summary>
    /// <remarks>One that was already active when the stage was loaded is not announced.</remarks>
    private void OnCharacterActivated(ICharactersService characters, ICharacter character)
    {
        if (IsStageShown && !IsTutorialRunning) SayNow(NameOf("FRIEND", character.ID));
    }

    /// <summary>
    /// Names the location that the player has chosen on the map. Needed for a location within this stage, such as the
    /// flight show, because no stage is loaded then.
    /// </summary>
    /// <remarks>Not heard if the player travels to another stage, whose narrator names the location.</remarks>
    public void Announce(ELocationID location) => SayLater(NameOf("PLACE", location.Value));

    /// <summary>
    /// Asks the player to choose a friend when the player touches the ground. Does nothing while the narrator is
    /// speaking.
    /// </summary>
    /// <remarks>
    /// A touch is also ignored while the narrator says the name of the location, because the question follows the name
    /// anyway.
    /// </remarks>
    private void OnTouchedWithoutCharacter()
    {
        if (!IsShown || IsSpeaking || _chooseFriend == null) return;
        if (HasSaid(_chooseFriend, ChooseFriendInterval * Math.Max(1, _chooseFriendCount))) return;
        _chooseFriendCount++;
        // Ask even if this question was already asked a moment ago in another stage.
        VoiceoverManager.Instance.CancelAndForget(_chooseFriend);
        SayNow(_chooseFriend);
    }

    protected override bool Remind()
    {
        if (ActiveCharacter is not { } character)
        {
            if (_friendTray != null) _friendTray.Hop();
            return base.Remind();
        }
        if (_friendTray is { IsExpanded: true }) return true;   // the player is choosing a friend
        if (NextIdea() is not { } idea) return false;
        SayReminder(idea, target: idea == _help ? Star : _ideaTargets.ElementAtOrDefault(Array.IndexOf(_ideas, idea)));
        if (character.GetCachedComponent<ICharacterNavigator>() is { IsOnAnchor: false, Agent.HasPath: false })
            character.GetCachedComponent<ICharacterAnimator>()?.SetTrigger(_beckonParameter);
        return true;
    }

    /// <summary>
    /// Rotates a control, but scales the star above an NPC, because a rotation of such a small, round object would
    /// hardly be visible. The effect is strong, so that the star stands out from other stars.
    /// </summary>
    protected override Tween Wobble(Transform target)
    {
        if (target is LayoutRect) return base.Wobble(target);
        return target.PunchScale(new(0.7f, 0.7f, 0), 1.5f, vibrato: 3, elasticity: 0.2f);
    }

    /// <summary>Returns the next suggestion, or null if all were played recently.</summary>
    /// <remarks>The one to tap the props is returned once in each stage in any case.</remarks>
    private VoiceoverResource? NextIdea()
    {
        VoiceoverResource? task = null;
        if (_isFirstVisit && !LocationNotifications.IsVisited(ELocationID.CrystalLumenhall)) task = _goToRoom;
        else if (Star is not null) task = _help;
        if (_ideasUntilTask == 0 && task != null && !VoiceoverManager.Instance.IsOnCooldown(task))
        {
            _ideasUntilTask = 2;
            return task;
        }
        _ideasUntilTask = Math.Max(0, _ideasUntilTask - 1);
        if (!_hasSuggestedProps && _ideas is [{ } props, ..])
        {
            _hasSuggestedProps = true;
            return props;
        }
        for (int i = 0; i < _ideas.Length; i++)
        {
            var idea = _ideas[s_nextIdeaIndex];
            s_nextIdeaIndex = (s_nextIdeaIndex + 1) % _ideas.Length;
            if (!VoiceoverManager.Instance.IsOnCooldown(idea)) return idea;
        }
        return null;
    }

    private static VoiceoverResource? NameOf(string kind, string id) =>
        Resources.Load<VoiceoverResource>($"Voices/VO_{kind}_{id.ToUpperInvariant()}");
}
