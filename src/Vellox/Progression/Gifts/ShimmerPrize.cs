using Kestry.Core;
using Kestry.Inventory;
using Kestry.UI;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Trays;

namespace Kestry.Vellox.Progression;

/// <summary>
/// One gift: it leaps out of the bar and swells, is opened, shows what it holds, and all that flies to where it can be found from now on.
/// </summary>
public sealed class ShimmerPrize : IPayoffPrize
{
    public const string CupcakeName = "Cupcake";

    // Seconds, and units of the interface.
    private const float PauseBeforeGrowing = 0.3f, PauseBeforeRevealing = 0.3f, Swelling = 0.5f, TimeToLook = 2.5f, PauseBeforeFlying = 0.2f, Flight = 0.5f;
    private const float CircleRadius = 165, Nearer = -110, SizeBesideOthers = 0.9f;

    private static readonly AssetReference s_revealTemplate = new("1182ae93cc12d4de6911157c971dc40a");

    private readonly TapToOpenInteraction? _tapToOpenInteraction;
    private readonly GiftCollectionCharacterUI? _currentCharacterUI;
    private readonly SceneObject? _godrays;
    private readonly Transform? _giftIcon;

    public event Action<IPayoffPrize>? Collected;
    public event Action<IPayoffPrize>? Presented;

    public ShimmerPrize(IPayoffInteraction? interaction, List<IItem> rewards, Transform? giftIcon, SceneObject? godrays)
    {
        (Interaction, Rewards, _giftIcon, _godrays) = (interaction, rewards, giftIcon, godrays);
        _tapToOpenInteraction = interaction as TapToOpenInteraction;
        _currentCharacterUI = CoreServices.Get<IUIService>()?.Get(GiftCollectionCharacterUI.ElementID) as GiftCollectionCharacterUI;
    }

    public IPayoffInteraction? Interaction { get; set; }
    public List<IItem> Rewards { get; }

    public bool CheckRewardIsCupcake() => Rewards is [{ ID: CupcakeName }, ..];

    /// <summary>What its things are for: the room, unless the document "ItemPayoffTrayIcons" names something else. A gift is for one of them.</summary>
    private string Track => Rewards is [{ ID: { } first }, ..] && CoreServices.Get<ITrayIconMappingService>()?.GetTrayIconForItem(first) is { Length: > 0 } known ? known : GiftCollectionCharacterUI.RoomTrack;

    // ---- It comes ----

    public void Present()
    {
        if (_tapToOpenInteraction == null || _giftIcon == null) Guard.Raise(Presented, this);
        else _tapToOpenInteraction.StartTask(ComeOutOfTheBar(_tapToOpenInteraction, _giftIcon));
    }

    private IEnumerator ComeOutOfTheBar(TapToOpenInteraction interaction, Transform gift)
    {
        gift.LocalScale = Vector3.One;                       // the one before may have flown away
        gift.Object.SetActive(true);
        yield return Wait.Seconds(interaction.PlayGiftRevealAnimation() + PauseBeforeGrowing);
        float growing = interaction.PlayGiftGrowingAnimation();
        gift.Position = new(0, 0, gift.Parent?.Position.Z ?? 0);
        yield return Wait.Seconds(growing);
        Guard.Raise(Presented, this);
        interaction.ShowGodRays();
    }

    // ---- It was opened ----

    public void Collect()
    {
        if (_tapToOpenInteraction == null || _giftIcon == null) Guard.Raise(Collected, this);
        else _tapToOpenInteraction.StartTask(HandOver(_tapToOpenInteraction, _giftIcon));
    }

    private IEnumerator HandOver(TapToOpenInteraction interaction, Transform gift)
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
                shown.ScaleTo(1, Swelling);
                if (!CheckRewardIsCupcake()) interaction.PlayCollectedVoiceover(Track);
                yield return Wait.Seconds(TimeToLook);
            }
            else if (template.Error is { } error) Log.Exception(error);        // the gift flies away as it is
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

    /// <summary>All that was in it, on a ring: two of them side by side.</summary>
    private Transform Reveal(SceneObject template, Transform gift)
    {
        var group = Objects.New("giftRevealParent", gift.Parent).Transform;
        group.Position = gift.Position;
        for (int i = 0; i < Rewards.Count; i++)
        {
            var made = Objects.Copy(template, group);
            made.SetActive(true);
            made.Get<ShimmerPayoffRewardVisuals>()?.SetVisuals(Rewards[i]);
            var (sin, cos) = MathF.SinCos(MathF.Tau * (i + 0.5f) / Rewards.Count + MathF.PI);
            made.Transform.Position += Rewards.Count > 1 ? new Vector3(sin * CircleRadius, cos * CircleRadius, Nearer) : new Vector3(0, 0, Nearer);
            if (Rewards.Count > 1) made.Transform.LocalScale *= SizeBesideOthers;
        }
        group.LocalScale = Vector3.Zero;
        return group;
    }

    // ---- It goes ----

    private IEnumerator FlyToTrack(TapToOpenInteraction interaction, Transform shown)
    {
        if (_currentCharacterUI == null)
        {
            yield return ShrinkAway(interaction, shown);
            yield break;
        }
        var target = (_currentCharacterUI.PanelAnchor.Position - _currentCharacterUI.HiddenPositionDiff).WithZ(shown.Position.Z);
        _currentCharacterUI.SetIconType(Track);
        _currentCharacterUI.Show();
        interaction.PlayGiftCollectedSFX();
        yield return Wait.Seconds(PauseBeforeFlying);
        if (_godrays != null) Fly(_godrays.Transform);
        yield return Fly(shown);

        Tween Fly(Transform moved)
        {
            moved.ScaleTo(Vector3.UnitZ, Flight).Ease(Ease.InQuart);
            return moved.MoveTo(target, Flight).Ease(Ease.InBack);
        }
    }

    /// <summary>A cupcake has no track: it waits outside.</summary>
    private static IEnumerator ShrinkAway(TapToOpenInteraction interaction, Transform shown)
    {
        interaction.HideGodRays();
        interaction.PlayGiftCollectedSFX();
        yield return Wait.Seconds(PauseBeforeFlying);
        yield return shown.ScaleTo(Vector3.UnitZ, Flight).Ease(Ease.InQuart);
    }
}
