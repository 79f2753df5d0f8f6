using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.Rewards;
using Kestry.UI;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Progression;

/// <summary>Shows earned gifts as soon as the player can see them.</summary>
/// <remarks>
/// Gifts have to wait while a loading screen or the map is shown, during a mission, and while another gift is being
/// opened.
/// </remarks>
public sealed class ShimmerPayoffService : IShimmerPayoffService, IDisposable
{
    private static readonly AssetReference s_template = new("516dd8f036fcf4ac99522092531f8a78");

    private readonly UpdateDelegate _showWhenPossible;
    private IRewardsService? _rewardsService;
    private Handle<SceneObject>? _loading;
    private ShimmerPayoffController? _payoff;
    private bool _payoffPaused;

    public ShimmerPayoffService() => _showWhenPossible = ShowWhenPossible;

    public event Action? PayoffCompleted;
    public event Action<IShimmerPayoffService>? PayoffStarted;

    public bool IsPayoffRunning { get; private set; }

    // ---- Waiting ----

    public void OnAdventureStageEntered()
    {
        _rewardsService = CoreServices.Get<IRewardsService>();
        if (_rewardsService is null) return;
        _rewardsService.RewardEarned += OnRewardEarned;
        StartWaiting();
    }

    private void OnRewardEarned(IReward reward) => StartWaiting();

    public void PausePayoffs(bool pauseActive)
    {
        _payoffPaused = pauseActive;
        if (!pauseActive) StartWaiting();
    }

    public bool ShouldShowPayoff() => !_payoffPaused && _rewardsService is { HasEarnedRewards: true };

    private void StartWaiting()
    {
        UpdateRunner.UpdateCallback -= _showWhenPossible;
        if (ShouldShowPayoff()) UpdateRunner.UpdateCallback += _showWhenPossible;
    }

    private void ShowWhenPossible()
    {
        if (!ShouldShowPayoff()) UpdateRunner.UpdateCallback -= _showWhenPossible;
        else if (_payoff == null) LoadPayoff();
        else if (CanActivatePayoff()) ActivatePayoff(_payoff);
    }

    private bool CanActivatePayoff()
    {
        if (IsPayoffRunning || !StageVisibility.IsStageVisible) return false;
        if (CoreServices.Get<ILoadingScreensService>() is { IsScreenUp: true }) return false;
        return CoreServices.Get<IActivitiesService>() is not { IsMissionActive: true };
    }

    // ---- Payoff ----

    private void LoadPayoff()
    {
        if (_loading is not null) return;
        _loading = s_template.Instantiate();
        _loading.Completed += OnPayoffLoaded;
    }

    private void OnPayoffLoaded(Handle<SceneObject> loading)
    {
        _payoff = loading.Result?.Get<ShimmerPayoffController>();
        if (_payoff != null) return;
        // Loading has failed, but the gifts stay earned. The next attempt is made when another gift is earned, or in
        // the next stage.
        if (loading.Error is { } error) Log.Exception(error);
        UpdateRunner.UpdateCallback -= _showWhenPossible;
        UnloadPayoff();
        CoreServices.Get<IShimmerService>()?.SetShimmerBarVisibility(true);
    }

    private void ActivatePayoff(ShimmerPayoffController controller)
    {
        IsPayoffRunning = true;
        controller.Completed += OnPayoffCompleted;
        // The button is enabled again when the player has got the gift.
        if (CoreServices.Get<IUIService>()?.Get(WorldMapPanel.ElementID) is WorldMapPanel map) map.DisableButton();
        controller.Object.SetActive(true);
        controller.ShowPayoff();
        Guard.Raise(PayoffStarted, this);
    }

    private void OnPayoffCompleted()
    {
        UnloadPayoff();
        StartWaiting();
    }

    /// <remarks>
    /// Does nothing before the presentation of the gift has started. If this method ended the presentation earlier, the
    /// service would not notice it, and would never show another gift.
    /// </remarks>
    public void CompletePayoff()
    {
        if (IsPayoffRunning && _payoff != null) _payoff.Complete();
    }

    /// <summary>
    /// Raises <see cref="PayoffCompleted"/> for each payoff that has started, even if it was interrupted.
    /// </summary>
    private void UnloadPayoff()
    {
        bool wasRunning = IsPayoffRunning;
        IsPayoffRunning = false;
        _payoff = null;
        _loading?.Release();
        _loading = null;
        if (wasRunning) Guard.Raise(PayoffCompleted);
    }

    public void Dispose()
    {
        UpdateRunner.UpdateCallback -= _showWhenPossible;
        if (_rewardsService is not null) _rewardsService.RewardEarned -= OnRewardEarned;
        _rewardsService = null;
        UnloadPayoff();
    }
}
