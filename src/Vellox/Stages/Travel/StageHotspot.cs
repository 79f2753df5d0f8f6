using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Tagging;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Stages;

/// <summary>A spot that leads away from a place.</summary>
public interface IStageExit
{
    /// <summary>While it is hidden, nobody can leave here: <see cref="AdventureStage"/> hides all of them as long as a quest runs.</summary>
    void ToggleHotspotVisibility(bool visible);
}

/// <summary>A way out of a place: who walks into it is taken to another one.</summary>
public sealed class StageHotspot : Hotspot, IStageExit
{
    [Authored] private string _destinationLocationID = "";
    /// <summary>What the child arrives at.</summary>
    [Authored] private Tag? _spawnPointTag = null;
    [Authored] private SceneObject?[] _hotspotGraphics = [];

    /// <summary>Stands there while nothing lies behind.</summary>
    [Authored] private SceneObject? _asleep = null;

    private const float Back = 1.5f;                        // metres

    private string _destinationFlowKey = "";
    private bool _isHidden, _isWaitedFor;
    private bool _isPassed;                                 // by somebody who is there without having asked to leave

    public ELocationID DestinationLocationID => _destinationLocationID;

    protected override void OnWake()
    {
        if (!LocationFlowActions.IsOpen(DestinationLocationID))
        {
            if (_asleep != null) Objects.Copy(_asleep, Transform.LocalPosition, Quaternion.Identity, Transform.Parent);
            Object.SetActive(false);
            return;
        }
        base.OnWake();
        _destinationFlowKey = LocationFlowActions.GetFlowAction(DestinationLocationID);
    }

    /// <summary>Who stands there already leaves once it is back.</summary>
    public void ToggleHotspotVisibility(bool visible)
    {
        _isHidden = !visible;
        foreach (var graphic in _hotspotGraphics)
            if (graphic != null) graphic.SetActive(visible);
        if (visible && _isWaitedFor) OnStarted();
    }

    protected override void OnEnded()
    {
        _isWaitedFor = _isPassed = false;
        if (!_isHidden) base.OnEnded();
    }

    protected override void OnEntered()
    {
        if (!_isHidden) base.OnEntered();
    }

    protected override void OnExited()
    {
        if (!_isHidden) base.OnExited();
    }

    /// <summary>
    /// A tap has sent her to where the road is no longer near: one on its gate may meet the ground behind. A finger that leads means the way that it
    /// shows.
    /// </summary>
    private bool IsOnlyOnHerWay => CharacterUtilities.ActiveNavigator is { Target: not { IsMoving: true }, Agent: { HasPath: true } legs }
        && legs.RemainingDistance > StartVolume.Range + EnterVolume.Range;

    /// <summary>Whoever was passing by may be sent to the road itself, and so may whom the map or a scene has stopped there.</summary>
    protected override void Update()
    {
        if (_isPassed && StageVisibility.IsStageVisible && CharacterUtilities.ActiveNavigator?.Agent is { HasPath: true } legs
            && Vector3.Distance(legs.Destination, Transform.Position) < StartVolume.Range) OnStarted();
    }

    protected override void OnStarted()
    {
        _isPassed = !StageVisibility.IsStageVisible || IsOnlyOnHerWay || CharacterUtilities.HasNotMovedYet;       // her last step may end there while the map opens
        if (_isPassed) return;
        _isWaitedFor = _isHidden;
        if (_isHidden || !Object.ActiveSelf) TurnBack();
        if (_isHidden) return;
        base.OnStarted();
        // It goes on watching while its object is off, and even while its place is taken down.
        if (!Object.ActiveInHierarchy) return;
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        Journey.Begin(_destinationFlowKey, _spawnPointTag);
    }

    /// <summary>Nobody stands before a closed way without a word.</summary>
    private static void TurnBack()
    {
        if (CoreServices.Get<IActivitiesService>()?.ActiveMission is not IActivityMission mission || CharacterUtilities.IsControlsLocked
            || CharacterUtilities.ActiveCharacter is not { SceneObject.Transform: { } friend } character || character.GetCachedComponent<ICharacterNavigator>() is not { } feet) return;
        feet.Stop();
        feet.SetDestination(friend.Position - friend.Forward.WithY(0).Normalized() * Back, overrideControlLock: false);
        mission.SayWhatToDo();
    }
}
