using Kestry.Core;
using Kestry.Hotspots;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Vellox.Characters;
using Kestry.Vellox.LoadingScreens;
using Kestry.Vellox.Stages;
using StageView = Kestry.Theatre.StageView;

namespace Kestry.Vellox.Minigames;

/// <summary>Starts a minigame when the player character stops here, but not if it only walks through.</summary>
/// <remarks>After the minigame, the player returns to the stage. While the exits of the stage are hidden, the hotspot starts no minigame.</remarks>
public sealed class MinigameHotspot : Component, IStageExit
{
    /// <summary>
    /// After the return from a minigame, the hotspot starts no minigame for this number of seconds, even if the character walks around in it.
    /// </summary>
    private const float Cooldown = 4;

    private static bool s_isReturning;                       // true from the end of a minigame until the stage has been loaded again

    [Authored] private MinigameAsset? _minigameAsset = null;
    /// <summary>The flow action that opens the stage again after the minigame.</summary>
    [Authored] private string _returnFlowKey = "";
    /// <summary>The spawn point where the player arrives after the minigame.</summary>
    [Authored] private Tag? _returnSpawnPointTag = null;
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Visible while the minigame can be started.</summary>
    [Authored] private SceneObject?[] _hotspotGraphics = [];

    private bool _isHidden, _isStartPending, _hasStarted;
    private float _cooldown;
    private Vector3? _ignoredDestination;                    // the latest destination that the character was given in the first seconds after the return from a minigame

    static MinigameHotspot() => Statics.Resetting += static () => s_isReturning = false;

    protected override void OnWake()
    {
        (_cooldown, s_isReturning) = (s_isReturning ? Cooldown : 0, false);
        if (_hotspot == null) return;
        _hotspot.Started += OnStarted;
        _hotspot.Ended += OnEnded;
    }

    protected override void OnDestroyed()
    {
        if (_hotspot is null) return;
        _hotspot.Started -= OnStarted;
        _hotspot.Ended -= OnEnded;
    }

    /// <summary>If the character enters while the hotspot is hidden, the minigame starts when the hotspot is shown again.</summary>
    public void ToggleHotspotVisibility(bool visible)
    {
        _isHidden = !visible;
        foreach (var graphic in _hotspotGraphics)
            if (graphic != null) graphic.SetActive(visible);
    }

    private void OnEnded() => _isStartPending = false;

    private void OnStarted() => _isStartPending = _isHidden || !IsCovered;

    protected override void Update()
    {
        if (_cooldown > 0 && !IsCovered)
        {
            _cooldown -= Clock.Delta;
            _ignoredDestination = Agent?.Destination;
            return;
        }
        if (_isStartPending && !_isHidden && !IsPassingThrough) TriggerMinigame();
    }

    private static bool IsCovered => CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true };
    private static Navigator? Agent => CharacterUtilities.ActiveNavigator?.Agent;

    /// <summary>True if the character is in the hotspot without having been sent there by the player.</summary>
    /// <remarks>
    /// A character passes through if it has not been sent anywhere since it was selected or appeared, or if its destination is outside the inner area of the
    /// hotspot. Destinations from the first seconds after a minigame are ignored.
    /// </remarks>
    private bool IsPassingThrough => CharacterUtilities.HasNotMovedYet || Agent is { } agent
        && (agent.Destination == _ignoredDestination || (agent.Destination - _hotspot!.Transform.Position).WithY(0).Length() > _hotspot.StartVolume.Range);

    private void TriggerMinigame()
    {
        // Check whether the stage is still active: hotspots also raise events while their object is inactive, and while their stage is being unloaded.
        if (_hasStarted || !Object.ActiveInHierarchy || IsCovered) return;
        _isStartPending = false;                             // if the minigame can't be created, the next attempt follows when the character enters again
        if (_minigameAsset == null || _minigameAsset.Instantiate() is not { } minigame) return;
        // The stage is unloaded with all its objects before the minigame ends, so the handler must not use this component.
        var (action, spawnPoint) = (_returnFlowKey, _returnSpawnPointTag);
        minigame.MinigameReturn += () => Return(action, spawnPoint);
        _hasStarted = true;
        if (!Journey.Begin(minigame.FlowActionKey, minigame.Load, isByExit: false)) minigame.Load();
    }

    private static void Return(string flowAction, Tag? spawnPoint)
    {
        s_isReturning = true;
        if (!Journey.Begin(flowAction, spawnPoint)) LoadingScreenAction.Trigger(flowAction, new() { [StageView.StartPositionTagKey] = spawnPoint });
    }
}
