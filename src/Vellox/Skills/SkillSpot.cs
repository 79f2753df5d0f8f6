using Kestry.Characters;
using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Tagging;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Characters.UI;
using Kestry.Vellox.Markers;
using Kestry.Vellox.TrotlingSkills;

namespace Kestry.Vellox.Skills;

/// <summary>Detects characters near an NPC that only one particular character can help.</summary>
/// <remarks>
/// The mission starts when the right character arrives, or when the player switches to that character near the NPC.
/// If another character arrives, a voiceover tells the player which one is needed.
/// </remarks>
public abstract class SkillSpot : Component, IApproachTarget
{
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Visible on the ground while the mission can be started here.</summary>
    [Authored] private SceneObject? _activationVisuals = null;
    [Authored] private SceneObject? _marker = null;
    [Authored] private Vector3 _markerOffset = default;
    /// <summary>
    /// The marker above the NPC has its normal size where this many UI units cover one metre of the stage.
    /// </summary>
    /// <remarks>
    /// The marker gets smaller when the NPC is further away from the camera. A larger value makes the marker smaller at
    /// every distance.
    /// </remarks>
    [Authored] private float _scalingReferenceValue = 110;
    /// <summary>A tag whose text is the ID of the only character that can do the mission of this NPC.</summary>
    [Authored] private Tag _designatedCharacterTag = Tag.None;
    /// <summary>ID of the NPC's mission, which plays the voiceover if the wrong character arrives.</summary>
    [Authored] private string _activityId = "TansySkillActivityManager";

    private FloatingMarker _floatingMarker = null!;
    private bool _isCharacterInside, _isEntryPending, _hasEnteredWhileHidden, _designatedCharacterPresent;

    /// <summary>Raised when the character that can help has arrived. Passes this character.</summary>
    public event Action<SceneObject>? NPCActivated;

    public SceneObject? ActivationVisuals => _activationVisuals.OrNull();
    public SceneObject? Marker => _marker.OrNull();
    public Camera? StageCamera => _floatingMarker.StageCamera;
    public Transform? Goal => Speaker ?? Transform;
    public Vector3 HotspotPosition => _hotspot != null ? _hotspot.Transform.Position : Transform.Position;
    protected bool IsHidden { get; private set; }
    /// <summary>The NPC that the marker floats above. Null until it has been loaded.</summary>
    protected abstract Transform? Speaker { get; }
    /// <summary>
    /// A character outside the hotspot still counts as being inside up to this distance from the edge, in metres.
    /// </summary>
    protected abstract float Margin { get; }
    /// <summary>
    /// Decides what happens when this spot appears and the character is already there. If true, the character is
    /// detected. If false, it has to leave and return.
    /// </summary>
    protected abstract bool DetectsEarlyArrivals { get; }

    protected override void OnWake()
    {
        _floatingMarker = new(Marker, _markerOffset, _scalingReferenceValue);
        if (_hotspot == null) return;
        _hotspot.Entered += OnHotspotEntered;
        _hotspot.Exited += OnHotspotExited;
    }

    protected override void OnDestroyed() => Cleanup();

    /// <summary>Permanently stops detecting characters near the NPC.</summary>
    public void Cleanup()
    {
        if (_hotspot is null) return;
        _hotspot.Entered -= OnHotspotEntered;
        _hotspot.Exited -= OnHotspotExited;
    }

    public virtual void Show()
    {
        IsHidden = false;
        _activationVisuals?.SetActive(true);
        SetMarkerCanShow(true);
        if (_hasEnteredWhileHidden && DetectsEarlyArrivals) OnHotspotEntered();
    }

    public void Hide()
    {
        IsHidden = true;
        _activationVisuals?.SetActive(false);
        SetMarkerCanShow(false);
    }

    public void SetMarkerCanShow(bool canShow) => _floatingMarker.CanShow = canShow;

    protected override void Update()
    {
        _floatingMarker.Follow(Speaker ?? Transform);
        if (!_isCharacterInside || !StageVisibility.CanPlayVoiceover) return;
        if (_isEntryPending) OnHotspotEntered();
        // The hotspot raises no event if the player switches characters inside it, so check the active character in
        // each frame.
        if (!IsDesignatedCharacterActive)
            _designatedCharacterPresent = false;
        else if (!_designatedCharacterPresent && GetDesignatedCharacterInsideHotspot() is { } character)
            OnDesignatedCharacterArrived(character);
    }

    // ---- Arrival ----

    private static ICharacter? ActiveCharacter => CharacterUtilities.ActiveCharacter;
    private bool IsDesignatedCharacterActive => ActiveCharacter?.ID == _designatedCharacterTag.Value;

    public SceneObject? GetDesignatedCharacterInsideHotspot()
    {
        if (_hotspot == null || !IsDesignatedCharacterActive) return null;
        if (ActiveCharacter!.SceneObject is not { } character) return null;
        float distance = Vector3.Distance(character.Transform.Position, HotspotPosition);
        return distance <= _hotspot.EnterVolume.Range + Margin ? character : null;
    }

    private void OnHotspotEntered()
    {
        _isCharacterInside = true;
        _isEntryPending = !StageVisibility.CanPlayVoiceover;
        if (_isEntryPending) return;
        _hasEnteredWhileHidden = IsHidden;
        if (GetDesignatedCharacterInsideHotspot() is { } character)
        {
            if (!_designatedCharacterPresent) OnDesignatedCharacterArrived(character);
        }
        // The character that can help needs no hint. At the edge of the hotspot, it may not count as inside yet.
        else if (!IsHidden && ActiveCharacter is not null && !IsDesignatedCharacterActive)
        {
            CharacterUtilities.StopActiveCharacterAndTouch();
            if (CoreServices.Get<IActivitiesService>()?.GetActivity(_activityId) is ITrotlingSkill skill)
                skill.PlayStartHintVoiceover();
        }
    }

    /// <remarks>During another mission, this spot is hidden. The player hears what to do instead.</remarks>
    public void BeginApproach()
    {
        if (IsHidden) (CoreServices.Get<IActivitiesService>()?.ActiveMission as IActivityMission)?.SayWhatToDo();
        else if (_isCharacterInside) OnHotspotEntered();
    }

    /// <summary>
    /// Activates the character that can help the NPC, and sends it there. Called when the player taps the marker above
    /// the NPC.
    /// </summary>
    /// <remarks>
    /// A voiceover asks the player to tap the character's face. The marker shows this face, and so does the tray with
    /// the buttons of all characters, so both have to react to a tap.
    /// </remarks>
    public bool CallCharacter()
    {
        if (IsHidden || IsDesignatedCharacterActive || CharacterSelector.Current is not { } tray) return false;
        tray.ActivateCharacter(_designatedCharacterTag.Value, SendToNpc);
        return true;
    }

    /// <summary>
    /// Skips the voiceover with which a chosen character introduces itself, and sends the character to the NPC.
    /// </summary>
    private void SendToNpc(ICharacter character)
    {
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        if (_isCharacterInside) return;
        var navigator = character.GetCachedComponent<ICharacterNavigator>();
        navigator?.SetDestination(HotspotPosition, overrideControlLock: false);
    }

    private void OnDesignatedCharacterArrived(SceneObject character)
    {
        if (IsHidden)
        {
            _designatedCharacterPresent = !DetectsEarlyArrivals;
            return;
        }
        _designatedCharacterPresent = true;
        CharacterUtilities.StopActiveCharacterAndTouch();
        CharacterSelector.Current?.Collapse();
        Guard.Raise(NPCActivated, character);
    }

    private void OnHotspotExited()
    {
        _isCharacterInside = _isEntryPending = _hasEnteredWhileHidden = false;
        if (GetDesignatedCharacterInsideHotspot() is null) _designatedCharacterPresent = false;
    }
}
