using Kestry.Core;
using Kestry.Inventory;
using Kestry.KestryNetwork;
using Kestry.Rewards;
using Kestry.Theatre;
using Kestry.UI;
using Kestry.UI.Components;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Advertisements;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Rewards.Items;
using Kestry.Vellox.Telemetry;

namespace Kestry.Vellox.Progression;

/// <summary>Controls the presentation of gifts. Each instance is used only once.</summary>
/// <remarks>
/// This is the root of a template that contains the dimmed background, the gift with the rays behind it, and the icon
/// that the items fly into.
/// </remarks>
public sealed class ShimmerPayoffController : Component
{
    public const string GiftPayoffAdvertisementLocation = "GiftPayoff";

    private const string HubButtonLocation = "Adventure";
    /// <summary>Seconds.</summary>
    private const float BarShrinkDuration = 0.25f;

    [Authored] private TapToOpenInteraction? _payoffInteraction = null;
    [Authored] private Transform? _giftTransform = null;
    [Authored] private PayoffBackgroundFader? _overlay = null;
    [Authored] private SceneObject? _godRays = null;
    /// <summary>Contains the player character, which slides into view beside the gifts.</summary>
    [Authored] private UIPanel? _characterPanel = null;

    private ShimmerPayoff? _currentPayoff;
    private bool _isAdLoaded, _hasEnded;

    /// <summary>
    /// Raised when the payoff, the sequence in which the player gets a gift, has ended and the stage is no longer
    /// dimmed.
    /// </summary>
    public event Action? Completed;

    private static IUIElement? Control(string id) => CoreServices.Get<IUIService>()?.Get(id);

    // ---- Start ----

    public void ShowPayoff()
    {
        KestryNetworkHubButtonManager.Instance.RemoveKestryNetworkHubButton(true);
        CharacterUtilities.StopActiveCharacterAndTouch();
        // From now on, this object receives all touches, so that none can make the character walk behind the gift.
        _payoffInteraction!.Object.SetActive(true);
        if (Control(ShimmerMeter.ElementID) is ShimmerMeter meter)
            meter.PlayShrinkTween(BarShrinkDuration, DisplayPayoff);
        else
            DisplayPayoff();
        InterstitialsHelper.PreloadAd(OnAdPreloaded, GiftPayoffAdvertisementLocation);
    }

    private void OnAdPreloaded(bool result, string location)
    {
        InterstitialsHelper.ClearPreloadAdCallback(OnAdPreloaded);
        _isAdLoaded |= InterstitialsHelper.ValidateAd(result, location, GiftPayoffAdvertisementLocation);
    }

    private void DisplayPayoff()
    {
        if (IsMissing(this) || _hasEnded) return;
        _overlay!.Object.SetActive(true);
        _overlay.HideImmediate();
        _overlay.Show(null);
        _characterPanel?.Show();
        _godRays!.Transform.LocalScale = Vector3.One;
        _currentPayoff = new ShimmerPayoff(CreatePrizes());
        _currentPayoff.Ended += OnPayoffEnded;
        _currentPayoff.Activate();
    }

    /// <summary>Claims all earned rewards before they are shown.</summary>
    /// <remarks>The player keeps them even if the payoff is interrupted.</remarks>
    private List<IPayoffPrize?> CreatePrizes()
    {
        var prizes = new List<IPayoffPrize?>();
        foreach (var items in ClaimRewards())
        {
            foreach (var item in items) Report(item);
            prizes.Add(new ShimmerPrize(_payoffInteraction, items, _giftTransform, _godRays));
        }
        return prizes;
    }

    private static List<List<IItem>> ClaimRewards()
    {
        if (CoreServices.Get<IRewardsService>() is not { } rewards) return [];
        List<List<IItem>> earned = [.. rewards.EarnedRewardsToItems.Values];
        // If claiming fails, the player still sees the gift instead of only a dimmed stage.
        Guard.Run(rewards.ClaimEarnedRewards);
        return earned;
    }

    private static void Report(IItem item)
    {
        if (CoreServices.Get<TelemetryService>() is not { } telemetry) return;
        string type = "", track = "";
        if (item.ID == ShimmerPrize.CupcakeName)
        {
            telemetry.IncrementIntValue("TOTAL_NB_CUPCAKES_EARNED");
            type = track = "out_of_rewards";
        }
        else
        {
            telemetry.IncrementIntValue("TOTAL_NB_GIFTS_EARNED");
            if (item is OrderedItem { CollectionID: { } collection }) type = collection;
            if (type is "Furniture" or "Decoration" or "Texture")
            {
                telemetry.IncrementIntValue("TOTAL_REWARDS_EARNED_CLLR");
                track = "cllr_customization";
            }
            telemetry.UpdatePercentUnlockedProps();
        }
        var stage = CoreServices.Get<ITheatreService>()?.ActiveStage as Theatre.Stage;
        EventTelemetry.AwardGift(item.ID, track, type, stage?.Name ?? "");
    }

    // ---- End ----

    /// <summary>Stops presenting gifts to the player. Called when another view needs the screen.</summary>
    public void Complete()
    {
        if (_currentPayoff is { } running) running.Complete();
        else if (!_hasEnded)
        {
            // The shimmer bar is still shrinking, so the rewards have not been claimed yet.
            ClaimRewards();
            OnPayoffEnded(null);
        }
    }

    private void OnPayoffEnded(IPayoff? payoff)
    {
        _hasEnded = true;
        _characterPanel?.Hide();
        // Also stops the presentation of the current gift, which runs as tasks of this object.
        _payoffInteraction!.Object.SetActive(false);
        CoreServices.Get<IAudioService>()?.PlayInGameMusic();
        if (_isAdLoaded) InterstitialsHelper.ShowLoadedAd(GiftPayoffAdvertisementLocation);
        _isAdLoaded = false;
        if (Control(ShimmerMeter.ElementID) is ShimmerMeter meter) meter.Refresh();
        if (StageVisibility.IsStageVisible)
        {
            KestryNetworkHubButtonManager.Instance.ShowHubButton(HubButtonLocation);
            _overlay!.Hide(Completed);
        }
        else
        {
            // Do not fade out the overlay: another view, such as the map, already covers the stage.
            Guard.Raise(Completed);
        }
    }

    protected override void OnDestroyed()
    {
        InterstitialsHelper.ClearPreloadAdCallback(OnAdPreloaded);
        _currentPayoff?.Stop();
    }
}
