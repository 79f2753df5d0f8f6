using Kestry.Core;
using Kestry.Hotspots;
using Kestry.Tagging;
using Kestry.Vellox.Characters;
using Kestry.Vellox.LoadingScreens;
using Kestry.Vellox.Stages;
using StageView = Kestry.Theatre.StageView;

namespace Kestry.Vellox.Minigames;

/// <summary>Starts a minigame when the player sends the character here.</summary>
/// <remarks>
/// After the minigame, the player returns to the stage. While the exits of the stage are hidden, the hotspot starts no
/// minigame.
/// </remarks>
public sealed class MinigameHotspot : Component, IStageExit
{
    [Authored] private MinigameAsset? _minigameAsset = null;
    /// <summary>The flow action that opens the stage again after the minigame.</summary>
    [Authored] private string _returnFlowKey = "";
    /// <summary>The spawn point where the player arrives after the minigame.</summary>
    [Authored] private Tag? _returnSpawnPointTag = null;
    [Authored] private Hotspot? _hotspot = null;
    /// <summary>Visible while the minigame can be started.</summary>
    [Authored] private SceneObject?[] _hotspotGraphics = [];

    private bool _isHidden;

    protected override void OnWake()
    {
        if (_hotspot == null) return;
        _hotspot.StartCondition = () => CharacterUtilities.IsSentTo(_hotspot);
        _hotspot.Started += TriggerMinigame;
    }

    protected override void OnDestroyed() => _hotspot?.Started -= TriggerMinigame;

    public void ToggleHotspotVisibility(bool visible)
    {
        _isHidden = !visible;
        foreach (var graphic in _hotspotGraphics)
            if (graphic != null) graphic.SetActive(visible);
    }

    private void TriggerMinigame()
    {
        // Hotspots also raise events while their object is inactive.
        if (_isHidden || !Object.ActiveInHierarchy) return;
        if (_minigameAsset == null || _minigameAsset.Instantiate() is not { } minigame) return;
        // The stage is unloaded with all its objects before the minigame ends, so the handler must not use this
        // component.
        var (action, spawnPoint) = (_returnFlowKey, _returnSpawnPointTag);
        minigame.MinigameReturn += () => Return(action, spawnPoint);
        if (!Journey.Begin(minigame.FlowActionKey, minigame.Load, isByExit: false)) minigame.Load();
    }

    private static void Return(string flowAction, Tag? spawnPoint)
    {
        if (!Journey.Begin(flowAction, spawnPoint))
            LoadingScreenAction.Trigger(flowAction, new() { [StageView.StartPositionTagKey] = spawnPoint });
    }
}
