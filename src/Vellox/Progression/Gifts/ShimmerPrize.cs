using Kestry.Core;
using Kestry.Inventory;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Trays;

namespace Kestry.Vellox.Progression;

/// <summary>
/// One gift. It jumps out of the shimmer bar and grows, is opened by the player, and shows its items, which then fly to
/// where the player will find them.
/// </summary>
public sealed class ShimmerPrize : IPayoffPrize
{
    public const string CupcakeName = "Cupcake";

    private const float ScaleInGroup = 0.9f;
    // Seconds
    private const float PauseBeforeGrowing = 0.3f, ApproachDuration = 0.4f;
    private const float PauseBeforeRevealing = 0.3f, RevealDuration = 0.5f, DisplayDuration = 2.5f;
    private const float PauseBeforeFlying = 0.2f, FlightDuration = 0.5f;
    // UI units
    private const float CircleRadius = 165, DepthOffset = -110;

    private static readonly AssetReference s_revealTemplate = new("1182ae93cc12d4de6911157c971dc40a");

    private readonly TapToOpenInteraction? _tapToOpenInteraction;
    private readonly GiftCollectionCharacterUI? _currentCharacterUI;
    private readonly SceneObject? _godrays;
    private readonly Transform? _giftIcon;

    public ShimmerPrize(IPayoffInteraction? interaction, List<IItem> rewards, Transform? giftIcon, SceneObject? godrays)
    {
        (Interaction, Rewards, _giftIcon, _godrays) = (interaction, rewards, giftIcon, godrays);
        _tapToOpenInteraction = interaction as TapToOpenInteraction;
        var ui = CoreServices.Get<IUIService>();
        _currentCharacterUI = ui?.Get(GiftCollectionCharacterUI.ElementID) as GiftCollectionCharacterUI;
    }

    public event Action<IPayoffPrize>? Collected;
    public event Action<IPayoffPrize>? Presented;

    public IPayoffInteraction? Interaction { get; set; }
    public List<IItem> Rewards { get; }

    public bool CheckRewardIsCupcake() => Rewards is [{ ID: CupcakeName }, ..];

    /// <summary>
    /// Identifies the feature in which the player can use the items of this gift, such as the flight show.
    /// </summary>
    /// <remarks>
    /// Gifts contain items for the player's room, unless the configuration "ItemPayoffTrayIcons" names another feature.
    /// All items of a gift belong to the same feature.
    /// </remarks>
    private string Track
    {
        get
        {
            if (Rewards is not [{ ID: { } first }, ..]) return GiftCollectionCharacterUI.RoomTrack;
            var icon = CoreServices.Get<ITrayIconMappingService>()?.GetTrayIconForItem(first);
            return icon is { Length: > 0 } ? icon : GiftCollectionCharacterUI.RoomTrack;
        }
    }

    // ---- Presentation ----

    public void Present()
    {
        if (_tapToOpenInteraction == null || _giftIcon == null) Guard.Raise(Presented, this);
        else _tapToOpenInteraction.StartTask(PresentGift(_tapToOpenInteraction, _giftIcon));
    }

    private IEnumerator PresentGift(TapToOpenInteraction interaction, Transform gift)
    {
        // All gifts use this object, and it may still be shrunk from the previous gift.
        gift.LocalScale = Vector3.One;
        gift.Object.SetActive(true);
        yield return Wait.Seconds(interaction.PlayGiftRevealAnimation() + PauseBeforeGrowing);
        float growing = interaction.PlayGiftGrowingAnimation();
        gift.MoveTo(new(0, 0, gift.Parent?.Position.Z ?? 0), ApproachDuration).Ease(Ease.InOutSine);
        yield return Wait.Seconds(growing);
        Guard.Raise(Presented, this);
        interaction.ShowGodRays();
    }

    // ---- Opening ----

    public void Collect()
    {
        if (_tapToOpenInteraction == null || _giftIcon == null) Guard.Raise(Collected, this);
        else _tapToOpenInteraction.StartTask(CollectGift(_tapToOpenInteraction, _giftIcon));
    }

    private IEnumerator CollectGift(TapToOpenInteraction interaction, Transform gift)
    {
        var shown = gift;
        if (Rewards.Count > 0)
        {
            var template = Content.Load<SceneObject>(s_revealTemplate);
            interaction.PlayGiftOpenedSFX();
            yield return Wait.Seconds(PauseBeforeRevealing);
            yield return template;
            if (template.Result is { } found)
            {
                gift.Object.SetActive(false);
                shown = Reveal(found, gift);
                shown.ScaleTo(1, RevealDuration);
                if (!CheckRewardIsCupcake()) interaction.PlayCollectedVoiceover(Track);
                yield return Wait.Seconds(DisplayDuration);
            }
            else if (template.Error is { } error)
            {
                // The items can't be shown, so the closed gift flies away instead.
                Log.Exception(error);
            }
            template.Release();
        }
        yield return CheckRewardIsCupcake() ? ShrinkAway(interaction, shown) : FlyToTrack(interaction, shown);

        if (_godrays != null) _godrays.SetActive(false);
        shown.Object.SetActive(false);
        if (shown != gift) Objects.Destroy(shown.Object);
        CoreServices.Get<IAudioService>()?.PlayInGameMusic();
        if (_currentCharacterUI != null && !CheckRewardIsCupcake())
        {
            yield return _currentCharacterUI.PunchSprite();
            _currentCharacterUI.Hide();
        }
        Guard.Raise(Collected, this);
    }

    /// <summary>Shows the items of the gift in a circle around its position.</summary>
    /// <remarks>A single item is in the centre, and two items are side by side.</remarks>
    private Transform Reveal(SceneObject template, Transform gift)
    {
        var group = Objects.New("giftRevealParent", gift.Parent).Transform;
        group.Position = gift.Position;
        for (int i = 0; i < Rewards.Count; i++)
        {
            var reward = Objects.Copy(template, group);
            reward.SetActive(true);
            reward.Get<ShimmerPayoffRewardVisuals>()?.SetVisuals(Rewards[i]);
            var (sin, cos) = MathF.SinCos(MathF.Tau * (i + 0.5f) / Rewards.Count + MathF.PI);
            reward.Transform.Position += Rewards.Count > 1
                ? new Vector3(sin * CircleRadius, cos * CircleRadius, DepthOffset)
                : new Vector3(0, 0, DepthOffset);
            if (Rewards.Count > 1) reward.Transform.LocalScale *= ScaleInGroup;
        }
        group.LocalScale = Vector3.Zero;
        return group;
    }

    // ---- Exit ----

    private IEnumerator FlyToTrack(TapToOpenInteraction interaction, Transform shown)
    {
        if (_currentCharacterUI == null)
        {
            yield return ShrinkAway(interaction, shown);
            yield break;
        }
        var panelPosition = _currentCharacterUI.PanelAnchor.Position - _currentCharacterUI.HiddenPositionDiff;
        var target = panelPosition.WithZ(shown.Position.Z);
        _currentCharacterUI.SetIconType(Track);
        _currentCharacterUI.Show();
        interaction.PlayGiftCollectedSFX();
        yield return Wait.Seconds(PauseBeforeFlying);
        if (_godrays != null) Fly(_godrays.Transform);
        yield return Fly(shown);

        Tween Fly(Transform flying)
        {
            flying.ScaleTo(Vector3.UnitZ, FlightDuration).Ease(Ease.InQuart);
            return flying.MoveTo(target, FlightDuration).Ease(Ease.InBack);
        }
    }

    /// <summary>
    /// Lets a cupcake shrink where it is, because the player will find it in the stage. Other rewards fly to the icon
    /// of the feature that they belong to.
    /// </summary>
    private static IEnumerator ShrinkAway(TapToOpenInteraction interaction, Transform shown)
    {
        interaction.HideGodRays();
        interaction.PlayGiftCollectedSFX();
        yield return Wait.Seconds(PauseBeforeFlying);
        yield return shown.ScaleTo(Vector3.UnitZ, FlightDuration).Ease(Ease.InQuart);
    }
}
