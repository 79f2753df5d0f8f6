using Kestry.Core;
using Kestry.LoadingScreens;
using Kestry.Rewards;
using Kestry.UI;
using Kestry.Utilities;
using Kestry.Vellox.Activities;
using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Progression;

/// <summary>
/// Shows what was earned as soon as the child can see it: not under a loading screen or the map, not in the middle of a quest, and not while another
/// gift is being opened. What has to wait is shown after that.
/// </summary>
public sealed class ShimmerPayoffService : IShimmerPayoffService, IDisposable
{
    private static readonly AssetReference s_template = new("516dd8f036fcf4ac99522092531f8a78");

    private readonly UpdateDelegate _showWhenPossible;
    private IRewardsService? _rewardsService;
    private Handle<SceneObject>? _loading;
    private ShimmerPayoffController? _payoff;
    private bool _payoffPaused;

    public event Action? PayoffCompleted;
    public event Action<IShimmerPayoffService>? PayoffStarted;

    public bool IsPayoffRunning { get; private set; }

    public ShimmerPayoffService() => _showWhenPossible = ShowWhenPossible;

    // ---- When ----

    public void OnAdventureStageEntered()
    {
        _rewardsService = CoreServices.Get<IRewardsService>();
        if (_rewardsService is null) return;
        _rewardsService.RewardEarned += OnRewardEarned;
        Await();
    }

    private void OnRewardEarned(IReward reward) => Await();

    public void PausePayoffs(bool pauseActive)
    {
        _payoffPaused = pauseActive;
        if (!pauseActive) Await();
    }

    public bool ShouldShowPayoff() => !_payoffPaused && _rewardsService is { HasEarnedRewards: true };

    private void Await()
    {
        UpdateRunner.UpdateCallback -= _showWhenPossible;
        if (ShouldShowPayoff()) UpdateRunner.UpdateCallback += _showWhenPossible;
    }

    private void ShowWhenPossible()
    {
        if (!ShouldShowPayoff()) UpdateRunner.UpdateCallback -= _showWhenPossible;
        else if (_payoff == null) LoadPayoff();
        else if (!IsPayoffRunning && StageVisibility.IsStageVisible && CoreServices.Get<ILoadingScreensService>() is not { IsScreenUp: true } && CoreServices.Get<IActivitiesService>() is not { IsMissionActive: true })
            ActivatePayoff(_payoff);
    }

    // ---- One payoff ----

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
        // The gifts stay earned: the next one that is earned, or the next place, tries again.
        if (loading.Error is { } error) Log.Exception(error);
        UpdateRunner.UpdateCallback -= _showWhenPossible;
        UnloadPayoff();
        CoreServices.Get<IShimmerService>()?.SetShimmerBarVisibility(true);
    }

    private void ActivatePayoff(ShimmerPayoffController controller)
    {
        IsPayoffRunning = true;
        controller.Completed += OnPayoffCompleted;
        if (CoreServices.Get<IUIService>()?.Get(WorldMapPanel.ElementID) is WorldMapPanel map) map.DisableButton();       // until it comes back after the gift
        controller.Object.SetActive(true);
        controller.ShowPayoff();
        Guard.Raise(PayoffStarted, this);
    }

    private void OnPayoffCompleted()
    {
        UnloadPayoff();
        Await();
    }

    /// <remarks>One that has only been made ready waits on: it would be over before anybody has seen it, and the next gift would never come.</remarks>
    public void CompletePayoff()
    {
        if (IsPayoffRunning && _payoff != null) _payoff.Complete();
    }

    /// <summary>Each that has started ends for those who wait for that.</summary>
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
