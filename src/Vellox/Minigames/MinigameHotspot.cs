using Kestry.Core;
using Kestry.Hotspots;
using Kestry.LoadingScreens;
using Kestry.Tagging;
using Kestry.Vellox.Characters;
using Kestry.Vellox.LoadingScreens;
using Kestry.Vellox.Stages;
using StageView = Kestry.Theatre.StageView;

namespace Kestry.Vellox.Minigames;

/// <summary>
/// Whoever steps here plays a minigame, and comes back afterwards; whoever only passes by goes on. It sleeps while the ways out of its place do.
/// </summary>
public sealed class MinigameHotspot : Component, IStageExit
{
    /// <summary>Seconds in which whoever has just played only walks about, also in here.</summary>
    private const float Rest = 4;

    private static bool s_isPlayerBack;                     // from a minigame into the place that comes

    [Authored] private MinigameAsset? _minigameAsset = null;
    [Authored] private string _returnFlowKey = "";
    /// <summary>What the child comes back to.</summary>
    [Authored] private Tag? _returnSpawnPointTag = null;
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Shown while one can step here.</summary>
    [Authored] private SceneObject?[] _hotspotGraphics = [];

    private bool _isHidden, _isWaitedFor, _hasLed;
    private float _rest;
    private Vector3? _ignored;                               // where she was sent meanwhile

    static MinigameHotspot() => Statics.Resetting += static () => s_isPlayerBack = false;

    protected override void OnWake()
    {
        (_rest, s_isPlayerBack) = (s_isPlayerBack ? Rest : 0, false);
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

    /// <summary>Who stands there already begins once it is back.</summary>
    public void ToggleHotspotVisibility(bool visible)
    {
        _isHidden = !visible;
        foreach (var graphic in _hotspotGraphics)
            if (graphic != null) graphic.SetActive(visible);
    }

    private void OnEnded() => _isWaitedFor = false;

    private void OnStarted() => _isWaitedFor = _isHidden || !IsCovered;

    protected override void Update()
    {
        if (_rest > 0 && !IsCovered)
        {
            _rest -= Clock.Delta;
            _ignored = Agent?.Destination;
            return;
        }
        if (_isWaitedFor && !_isHidden && !IsPassedBy) TriggerMinigame();
    }

    private static bool IsCovered => CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true };
    private static Navigator? Agent => CharacterUtilities.ActiveNavigator?.Agent;

    /// <summary>The friend goes somewhere else, or stands beside it.</summary>
    private bool IsPassedBy => CharacterUtilities.HasNotMovedYet || Agent is { } agent
        && (agent.Destination == _ignored || (agent.Destination - _hotspot!.Transform.Position).WithY(0).Length() > _hotspot.StartVolume.Range);

    private void TriggerMinigame()
    {
        // Hotspots go on watching while their object is off, and even while their place is taken down.
        if (_hasLed || !Object.ActiveInHierarchy || IsCovered) return;
        _isWaitedFor = false;                                // if it cannot be made, it is tried again when she comes again
        if (_minigameAsset == null || _minigameAsset.Instantiate() is not { } minigame) return;
        // The place goes with all that stands in it: the way back belongs to the minigame.
        var (action, entry) = (_returnFlowKey, _returnSpawnPointTag);
        minigame.MinigameReturn += () => Return(action, entry);
        _hasLed = true;
        if (!Journey.Begin(minigame.FlowActionKey, minigame.Load, isByExit: false)) minigame.Load();
    }

    private static void Return(string flowAction, Tag? entry)
    {
        s_isPlayerBack = true;
        if (!Journey.Begin(flowAction, entry)) LoadingScreenAction.Trigger(flowAction, new() { [StageView.StartPositionTagKey] = entry });
    }
}
