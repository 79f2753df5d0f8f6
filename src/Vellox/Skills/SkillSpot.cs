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

/// <summary>
/// Around somebody whom only one of the friends can help. That one begins as soon as it comes, or is called in; anybody else hears whose work this
/// is.
/// </summary>
public abstract class SkillSpot : Component, IApproachTarget
{
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>What can be seen on the ground while the child is welcome.</summary>
    [Authored] private SceneObject? _activationVisuals = null;
    [Authored] private SceneObject? _marker = null;
    [Authored] private Vector3 _markerOffset = default;
    /// <summary>Units on the screen for which the mark has its whole size.</summary>
    [Authored] private float _scalingReferenceValue = 110;
    /// <summary>Its text is that friend's id.</summary>
    [Authored] private Tag _designatedCharacterTag = Tag.None;
    [Authored] private string _activityId = "TansySkillActivityManager";

    private FloatingMarker _mark = null!;
    private bool _isSomebodyInside, _cameUnseen, _cameWhileHidden, _designatedCharacterPresent;

    /// <summary>With the friend who can help.</summary>
    public event Action<SceneObject>? NPCActivated;

    public SceneObject? ActivationVisuals => _activationVisuals == null ? null : _activationVisuals;
    public SceneObject? Marker => _marker == null ? null : _marker;
    public Camera? StageCamera => _mark.StageCamera;
    public Transform? Goal => Speaker ?? Transform;
    public Vector3 HotspotPosition => _hotspot != null ? _hotspot.Transform.Position : Transform.Position;
    protected bool IsHidden { get; private set; }
    /// <summary>Over whom the mark floats.</summary>
    protected abstract Transform? Speaker { get; }
    /// <summary>Metres beyond the border that still count.</summary>
    protected abstract float Margin { get; }
    /// <summary>Whoever came while it was hidden begins when it shows; otherwise only with the next coming.</summary>
    protected abstract bool RemembersWhoCame { get; }

    protected override void OnWake()
    {
        _mark = new(Marker, _markerOffset, _scalingReferenceValue);
        if (_hotspot == null) return;
        _hotspot.Entered += OnHotspotEntered;
        _hotspot.Exited += OnHotspotExited;
    }

    protected override void OnDestroyed() => Cleanup();

    /// <summary>It notices nobody any more.</summary>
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
        if (_cameWhileHidden && RemembersWhoCame) OnHotspotEntered();
    }

    public void Hide()
    {
        IsHidden = true;
        _activationVisuals?.SetActive(false);
        SetMarkerCanShow(false);
    }

    public void SetMarkerCanShow(bool canShow) => _mark.CanShow = canShow;

    protected override void Update()
    {
        _mark.Follow(Speaker ?? Transform);
        if (!_isSomebodyInside || !StageVisibility.CanPlayVoiceover) return;
        if (_cameUnseen) OnHotspotEntered();
        // Friends are exchanged on the spot, and nobody enters then.
        if (!IsDesignatedPlayed) _designatedCharacterPresent = false;
        else if (!_designatedCharacterPresent && GetDesignatedCharacterInsideHotspot() is { } friend) Welcome(friend);
    }

    // ---- Somebody comes ----

    private static ICharacter? Played => CharacterUtilities.ActiveCharacter;
    private bool IsDesignatedPlayed => Played?.ID == _designatedCharacterTag.Value;

    public SceneObject? GetDesignatedCharacterInsideHotspot() =>
        _hotspot != null && IsDesignatedPlayed && Played!.SceneObject is { } friend
        && Vector3.Distance(friend.Transform.Position, HotspotPosition) <= _hotspot.EnterVolume.Range + Margin ? friend : null;

    private void OnHotspotEntered()
    {
        _isSomebodyInside = true;
        _cameUnseen = !StageVisibility.CanPlayVoiceover;
        if (_cameUnseen) return;
        _cameWhileHidden = IsHidden;
        if (GetDesignatedCharacterInsideHotspot() is { } friend)
        {
            if (!_designatedCharacterPresent) Welcome(friend);
        }
        else if (!IsHidden && Played is not null && !IsDesignatedPlayed)       // who can help may stand at the border: she needs no advice
        {
            CharacterUtilities.StopActiveCharacterAndTouch();
            if (CoreServices.Get<IActivitiesService>()?.GetActivity(_activityId) is ITrotlingSkill skill) skill.PlayStartHintVoiceover();
        }
    }

    public void BeginApproach()
    {
        if (_isSomebodyInside) OnHotspotEntered();
    }

    /// <summary>"Tap his face!" means the one over the head as well as the one in the tray, also before anybody is chosen. Whoever is called from afar runs there.</summary>
    public bool CallCharacter()
    {
        if (IsHidden || IsDesignatedPlayed || CharacterSelector.Current is not { } tray) return false;
        tray.Call(_designatedCharacterTag.Value, SetToWork);
        return true;
    }

    /// <summary>There is no time for an introduction.</summary>
    private void SetToWork(ICharacter friend)
    {
        CoreServices.Get<IAudioService>()?.StopVoiceovers();
        if (!_isSomebodyInside) friend.GetCachedComponent<ICharacterNavigator>()?.SetDestination(HotspotPosition, overrideControlLock: false);
    }

    private void Welcome(SceneObject friend)
    {
        if (IsHidden)
        {
            _designatedCharacterPresent = !RemembersWhoCame;
            return;
        }
        _designatedCharacterPresent = true;
        CharacterUtilities.StopActiveCharacterAndTouch();
        CharacterSelector.Current?.Collapse();
        Guard.Raise(NPCActivated, friend);
    }

    private void OnHotspotExited()
    {
        _isSomebodyInside = _cameUnseen = _cameWhileHidden = false;
        if (GetDesignatedCharacterInsideHotspot() is null) _designatedCharacterPresent = false;
    }
}
