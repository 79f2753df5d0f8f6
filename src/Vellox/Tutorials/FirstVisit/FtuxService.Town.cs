using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Tagging;
using Kestry.Theatre;
using Kestry.UI;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Layouts;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Minigames.Posters;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Ftux;

/// <summary>Hides parts of the town while the tutorial runs, and shows them again afterwards.</summary>
/// <remarks>Also controls the camera.</remarks>
public sealed partial class FtuxService
{
    private static readonly string[] s_controls =
    [
        CharacterSelector.ElementID,
        WorldMap.WorldMapPanel.ElementID,
        ShimmerMeter.ElementID
    ];

    private readonly TaggedGameObjectLocator _gameObjectLocator = new();
    private readonly TaggedComponentLocator _componentLocator = new();
    private readonly List<IUIElement> _controls = [];
    private readonly List<SceneObject> _draggableProps = [], _stageHotspots = [];
    private IUIElement? _shimmerMeter;
    private bool? _areDraggablePropsActive;
    private (ViewNode View, bool ExitedOnBack)? _changedView;

    private static IActivitiesService? Activities => CoreServices.Get<IActivitiesService>();
    private static ICharacter? GetActiveCharacter() =>
        Characters?.ActiveCharacter is { SceneObject: not null } active ? active : null;
    private SceneObject? Find(Tag? tag) => tag is null ? null : _gameObjectLocator.GetNearest(tag, Vector3.Zero);

    private void CompleteStageSetup()
    {
        _controls.Clear();
        if (CoreServices.Get<IUIService>() is { } elements)
        {
            _controls.AddRange(s_controls.Select(elements.Get).OfType<IUIElement>());
            _shimmerMeter = elements.Get(ShimmerMeter.ElementID);
        }
        SetUIRegistration(false, _controls);
        foreach (var control in _controls) control.Hide();
        CoreServices.Get<IShimmerService>()?.RevealGroundShimmer(false);
        SetActivitiesVisibility(false);
        SetStageHotspotsEnabled(false);
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: false);
    }

    private void RestoreStage()
    {
        SetUIRegistration(true, _controls);
        foreach (var control in _controls) control.Show();
        SpawnNonPlayableCharacters();
        SetDraggablePropsActive(true);
        CoreServices.Get<IShimmerService>()?.RevealGroundShimmer(true);
        SetActivitiesVisibility(true);
        SetStageHotspotsEnabled(true);
        SetBackButtonExitEnabled(false);
    }

    /// <summary>Registers or unregisters UI elements. Other code can only show those that are registered.</summary>
    private static void SetUIRegistration(bool registered, IReadOnlyList<IUIElement> controls)
    {
        if (CoreServices.Get<IUIService>() is not { } elements) return;
        foreach (var control in controls)
            if (!registered) elements.Remove(control);
            else if (elements.Get(control.ID) is null) elements.Add(control);
    }

    /// <summary>Shows or hides the activities of the town.</summary>
    /// <remarks>
    /// The hoofprint trail is disabled instead of hidden, because the tutorial needs it later: its NPC is visible, but
    /// does not call the player yet.
    /// </remarks>
    private static void SetActivitiesVisibility(bool shown)
    {
        if (Activities is not { } activities) return;
        if (activities.GetActivity(TansySkillActivityManager.ActivityID) is { } trail)
        {
            if (shown) trail.SetActivityVisibility(true);
            else trail.DisableActivity();
        }
        activities.GetActivity("CritterRescueActivityManager")?.SetActivityVisibility(shown);
        activities.GetActivity(nameof(PosterActivityManager))?.SetActivityVisibility(shown);
        CoreServices.Get<ITreasureHuntService>()?.SetActivityVisibility(shown);
        foreach (var machine in activities.GetActivities(nameof(BubbleMakerMachine)))
            if (shown) machine.EnableActivity();
            else machine.DisableActivity();
        // Also applies to machines that have not been loaded yet.
        CoreServices.Get<IBubbleMakerService>()?.IsEnabled = shown;
    }

    private void SetStageHotspotsEnabled(bool isEnabled)
    {
        if (!isEnabled) Data?.StageHotspotTag?.GetElements(_stageHotspots, static hotspot => hotspot.ActiveSelf);
        foreach (var hotspot in _stageHotspots)
            if (hotspot != null) hotspot.SetActive(isEnabled);
    }

    /// <remarks>
    /// Can be called before the data of the tutorial has been loaded. The props are then activated or deactivated after
    /// loading, because the data contains the tag by which they are found.
    /// </remarks>
    public void SetDraggablePropsActive(bool isActive)
    {
        _areDraggablePropsActive = isActive;
        if (Data?.DraggablePropsTag is not { } tag) return;
        if (_draggableProps.Count == 0) tag.GetElements(_draggableProps);
        foreach (var prop in _draggableProps)
            if (prop != null) prop.SetActive(isActive);
    }

    public void SpawnNonPlayableCharacters() => Find(Data?.NpcSpawnerTag)?.Get<LayoutSpawner>()?.Spawn();

    /// <summary>Makes the back button of the current view ask whether to quit the game.</summary>
    /// <remarks>If false, restores the previous function of the button.</remarks>
    public void SetBackButtonExitEnabled(bool isEnabled)
    {
        if (!isEnabled)
        {
            if (_changedView is { } changed) changed.View.ExitsOnBack = changed.ExitedOnBack;
            _changedView = null;
        }
        else if (!FlowManager.IsInstanceNull && FlowManager.Instance.CurrentViewNode is { } view)
        {
            _changedView ??= (view, view.ExitsOnBack);
            view.ExitsOnBack = true;
        }
    }

    // ---- Camera ----

    /// <summary>Moves the probes of the stage to a new parent.</summary>
    /// <remarks>Probes load the objects of the stage that are near them.</remarks>
    internal static void AttachProbes(Transform parent)
    {
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Theatre.Stage;
        foreach (var composition in stage?.Compositions ?? [])
        {
            if (composition.Probe is not { } probe) continue;
            probe.Transform.SetParent(parent);
            probe.Transform.LocalPosition = Vector3.Zero;
            probe.Object.SetActive(true);
        }
    }

    private VirtualCamera? SwitchCameraTarget(SceneObject target, Tag cameraTag) =>
        SwitchCameraTarget(target, _componentLocator.GetNearest<VirtualCamera>(cameraTag, Vector3.Zero));

    private static VirtualCamera? SwitchCameraTarget(SceneObject target, VirtualCamera? camera)
    {
        if (camera == null || CoreServices.Get<ICameraService>() is not { IsBrainNull: false } cameras) return null;
        camera.Follow = target.Transform;
        cameras.SetZonesCanGrabControl(false);
        cameras.SwitchTo(camera);
        return camera;
    }

    private static void RestoreCamera()
    {
        if (CoreServices.Get<ICameraService>() is not { IsBrainNull: false } cameras) return;
        cameras.SetZonesCanGrabControl(true);
        if (GetActiveCharacter() is { } character)
            cameras.EnableZoneContainingTarget(character.SceneObject!.Transform, snap: true);
    }
}
