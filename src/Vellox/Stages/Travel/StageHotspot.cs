using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Tagging;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Locations;

namespace Kestry.Vellox.Stages;

/// <summary>An exit of a stage, which leads to another stage or to a minigame.</summary>
public interface IStageExit
{
    /// <summary>Shows or hides the exit. A hidden exit cannot be used: <see cref="AdventureStage"/> hides all of them during a mission.</summary>
    void ToggleHotspotVisibility(bool visible);
}

/// <summary>An exit of a stage. When the player character walks into its inner area, <c>StartVolume</c>, the player travels to another stage.</summary>
public sealed class StageHotspot : Hotspot, IStageExit
{
    [Authored] private string _destinationLocationID = "";
    /// <summary>Tag of the spawn point in the destination stage.</summary>
    [Authored] private Tag? _spawnPointTag = null;
    [Authored] private SceneObject?[] _hotspotGraphics = [];

    /// <summary>A template that replaces the exit if its destination is not available.</summary>
    [Authored] private SceneObject? _asleep = null;

    private const float StepBackDistance = 1.5f;            // metres
    /// <summary>
    /// In seconds. A held touch may lead the character through this exit to something behind it. So the journey only starts when the touch has pointed at the
    /// exit for this long.
    /// </summary>
    private const float MinPointingSeconds = 0.5f;

    private string _destinationFlowKey = "";
    private bool _isHidden, _isCharacterWaiting;
    private bool _isCharacterIgnored;                       // the character is in the area of this exit, but the player has not sent it there
    private bool _isCharacterLed;                           // a held touch has led the character into this exit, and may lead it out again
    private float _pointingSeconds;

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

    /// <remarks>If a character is already waiting inside this exit when the exit is shown again, the journey starts.</remarks>
    public void ToggleHotspotVisibility(bool visible)
    {
        _isHidden = !visible;
        foreach (var graphic in _hotspotGraphics)
            if (graphic != null) graphic.SetActive(visible);
        if (visible && _isCharacterWaiting) OnStarted();
    }

    protected override void OnEnded()
    {
        _isCharacterWaiting = _isCharacterIgnored = _isCharacterLed = false;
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

    private static bool IsHeldTouchLeading => CharacterUtilities.ActiveNavigator is { Target.IsMoving: true };

    /// <summary>True if the character only walks through the exit, on its way to a destination that the player has tapped.</summary>
    private bool IsPassingThrough => CharacterUtilities.ActiveNavigator?.Agent is { } agent && Get<ExitGate>() is { } gate && !gate.Covers(agent.Destination);

    /// <summary>
    /// If the character is already inside this exit, starts the journey when the player taps the exit or points at it with a held touch.
    /// </summary>
    /// <remarks>The character may have entered the exit without starting a journey, for example because the player had just opened the map.</remarks>
    protected override void Update()
    {
        if (_isCharacterLed) StartIfPointedAt();
        else if (_isCharacterIgnored && StageVisibility.IsStageVisible && CharacterUtilities.ActiveNavigator?.Agent is { HasPath: true } agent
            && Vector3.Distance(agent.Destination, Transform.Position) < StartVolume.Range) OnStarted();
    }

    private void StartIfPointedAt()
    {
        if (!StageVisibility.IsStageVisible || CharacterUtilities.IsControlsLocked || CharacterUtilities.ActiveNavigator?.Agent is not { } agent)
        {
            (_isCharacterLed, _isCharacterIgnored) = (false, true);
            return;
        }
        _pointingSeconds = IsAtExit(agent.HasPath ? agent.Destination : agent.Transform.Position) ? _pointingSeconds + Clock.Delta : 0;
        if (_pointingSeconds < MinPointingSeconds) return;
        _isCharacterLed = false;
        BeginJourney();
    }

    /// <summary>
    /// Returns whether a position is in this exit, or behind it as seen from the camera: a held touch on the gate of the exit may hit the ground there.
    /// </summary>
    /// <remarks>Only for held touches, which ignore gates. For taps, see <see cref="ExitGate"/>.</remarks>
    private bool IsAtExit(Vector3 position)
    {
        var offset = (position - Transform.Position).WithY(0);
        if (Camera.Main is { } camera)
        {
            var away = camera.Transform.Forward.WithY(0).Normalized();
            offset -= away * Math.Clamp(Vector3.Dot(offset, away), 0, EnterVolume.Range);
        }
        return offset.Length() < StartVolume.Range;
    }

    protected override void OnStarted()
    {
        // Also ignore the character while the stage is not visible: it may take its last step into the exit when the player has already opened the map.
        _isCharacterIgnored = !StageVisibility.IsStageVisible || !IsHeldTouchLeading && IsPassingThrough || CharacterUtilities.HasNotMovedYet;
        if (_isCharacterIgnored) return;
        (_isCharacterLed, _pointingSeconds) = (IsHeldTouchLeading, 0);
        if (!_isCharacterLed) BeginJourney();
    }

    private void BeginJourney()
    {
        _isCharacterWaiting = _isHidden;
        if (_isHidden || !Object.ActiveSelf) SendCharacterBack();
        if (_isHidden) return;
        base.OnStarted();
        // The hotspot also raises events while its object is inactive, and even while the stage is being unloaded.
        if (!Object.ActiveInHierarchy) return;
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        Journey.Begin(_destinationFlowKey, _spawnPointTag);
    }

    /// <summary>Sends the character back from a closed exit, and tells the player again what to do in the current mission.</summary>
    private static void SendCharacterBack()
    {
        if (CoreServices.Get<IActivitiesService>()?.ActiveMission is not IActivityMission mission || CharacterUtilities.IsControlsLocked
            || CharacterUtilities.ActiveCharacter is not { SceneObject.Transform: { } transform } character || character.GetCachedComponent<ICharacterNavigator>() is not { } navigator) return;
        navigator.Stop();
        navigator.SetDestination(transform.Position - transform.Forward.WithY(0).Normalized() * StepBackDistance, overrideControlLock: false);
        mission.SayWhatToDo();
    }
}
