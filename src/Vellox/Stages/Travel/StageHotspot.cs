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
    /// <summary>
    /// Shows or hides the exit. A hidden exit cannot be used: <see cref="AdventureStage"/> hides all of them during a
    /// mission.
    /// </summary>
    void ToggleHotspotVisibility(bool visible);
}

/// <summary>An exit of a stage.</summary>
/// <remarks>If the player sends the character into its inner area, they travel to another stage.</remarks>
public sealed class StageHotspot : Hotspot, IStageExit
{
    private const float StepBackDistance = 1.5f;            // metres
    [Authored] private string _destinationLocationID = "";
    /// <summary>Tag of the spawn point in the destination stage.</summary>
    [Authored] private Tag? _spawnPointTag = null;
    [Authored] private SceneObject?[] _hotspotGraphics = [];

    /// <summary>A template that replaces the exit if its destination is not available.</summary>
    [Authored] private SceneObject? _asleep = null;

    private string _destinationFlowKey = "";
    private bool _isHidden;

    public ELocationID DestinationLocationID => _destinationLocationID;

    protected override void OnWake()
    {
        if (!LocationFlowActions.IsOpen(DestinationLocationID))
        {
            if (_asleep != null) Objects.Copy(_asleep, Transform.LocalPosition, Quaternion.Identity, Transform.Parent);
            Object.SetActive(false);
            return;
        }
        StartCondition = () => CharacterUtilities.IsSentTo(this);
        base.OnWake();
        _destinationFlowKey = LocationFlowActions.GetFlowAction(DestinationLocationID);
    }

    public void ToggleHotspotVisibility(bool visible)
    {
        _isHidden = !visible;
        foreach (var graphic in _hotspotGraphics)
            if (graphic != null) graphic.SetActive(visible);
    }

    protected override void OnEnded()
    {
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

    protected override void OnStarted()
    {
        if (_isHidden || !Object.ActiveSelf) SendCharacterBack();
        if (_isHidden) return;
        base.OnStarted();
        // The hotspot also raises events while its object is inactive, and even while the stage is being unloaded.
        if (!Object.ActiveInHierarchy) return;
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        Journey.Begin(_destinationFlowKey, _spawnPointTag);
    }

    /// <summary>
    /// Sends the character back from a closed exit, and tells the player again what to do in the current mission.
    /// </summary>
    private static void SendCharacterBack()
    {
        if (CoreServices.Get<IActivitiesService>()?.ActiveMission is not IActivityMission mission) return;
        if (CharacterUtilities.IsControlsLocked) return;
        if (CharacterUtilities.ActiveCharacter is not { SceneObject.Transform: { } transform } character) return;
        if (character.GetCachedComponent<ICharacterNavigator>() is not { } navigator) return;
        navigator.Stop();
        var stepBack = transform.Forward.WithY(0).Normalized() * StepBackDistance;
        navigator.SetDestination(transform.Position - stepBack, overrideControlLock: true);
        mission.SayWhatToDo();
    }
}
