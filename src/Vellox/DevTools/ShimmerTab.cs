using System.Globalization;
using Kestry.Core;
using Kestry.Debugging.Dashboard;
using Kestry.Rewards;
using Kestry.Tagging;
using Kestry.Vellox.Ftux;
using Kestry.Vellox.Progression;

namespace Kestry.Vellox.DevTools;

/// <summary>Developer tab for shimmer, points, gifts and tutorials.</summary>
public sealed class ShimmerTab : ContentTab
{
    public override string ContentName => "Progression";
    protected override string ContentTemplateUri => "com.kestry.vellox.debugging/Assets/Prefabs/ProgressionTab.prefab";
}

/// <summary>Lets developers see and change the player's progress.</summary>
/// <remarks>
/// Tokens are shimmers that lie in the stage. Points are shimmers that the player has already collected.
/// </remarks>
public sealed class ShimmerTabLayout : Component
{
    private const string ShimmerCounterId = "Shimmer";
    private const int MaxTokens = 100, MaxPoints = 1000;
    /// <summary>Distance between the lines of earned items, in local units of <see cref="_earnedAnchor"/>.</summary>
    private const float LineSpacing = 100;

    [Authored] private InputField? _amountToSpawn = null, _pointsToAdd = null;
    [Authored] private Button? _spawnButton = null;
    [Authored] private Transform? _earnedAnchor = null;
    [Authored] private Text? _earnedTextTemplate = null;
    [Authored] private Slider? _progressBar = null;
    [Authored] private Text? _progressText = null, _nextRewardText = null;
    [Authored] private Dropdown? _tokenPathsCollectionsDropdown = null;
    [Authored] private Toggle? _ftuxToggle = null, _dollhouseFtuxToggle = null;

    private readonly List<Text> _earnedRewards = [];
    private readonly TaggedComponentLocator _circles = new();
    private readonly TaggedGameObjectLocator _looters = new();

    private static IRewardsService? Rewards => CoreServices.Get<IRewardsService>();
    private static IPointCounter? Shimmers => Rewards?.GetCounter(ShimmerCounterId);

    /// <summary>
    /// The shimmer circle that is nearest to the origin of the world, no matter where the player is. Null in a stage
    /// without a circle. <see cref="Looter"/>, the character that collects shimmers, is found in the same way.
    /// </summary>
    private ShimmerCircle? Circle => _circles.GetNearest<ShimmerCircle>(ShimmerTags.ShimmerCircle, Vector3.Zero);
    private SceneObject? Looter => _looters.GetNearest(ShimmerTags.TokenLooter, Vector3.Zero);

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        if (Rewards is { } rewards)
        {
            rewards.RewardEarned += OnRewardEarned;
            rewards.RewardClaimed += OnRewardClaimed;
            foreach (var id in rewards.EarnedRewardsToItems.Keys) CreateItems(id);
        }
        ShowProgress();
        if (_spawnButton != null) _spawnButton.Interactable = Circle is not null && Looter is not null;
        var sets = Objects.FindActive<ShimmerSplineSet>();
        if (sets.Length > 0 && _tokenPathsCollectionsDropdown is { } paths)
        {
            var names = ShimmerSplineSetManager.GetDebugPaths(sets);
            paths.Options = names.ConvertAll(static name => new DropdownOption { Text = name });
            paths.RefreshShownValue();
        }
        ShowTutorial(_ftuxToggle, static ftux => ftux.IsAdventureFtuxCompleted, SetAdventureFtuxCompleted);
        ShowTutorial(_dollhouseFtuxToggle, static ftux => ftux.IsDollhouseFtuxCompleted, SetDollhouseFtuxCompleted);
    }

    protected override void OnDestroyed()
    {
        if (Rewards is not { } rewards) return;
        rewards.RewardEarned -= OnRewardEarned;
        rewards.RewardClaimed -= OnRewardClaimed;
    }

    // ---- Shimmer ----

    public void OnSpawnTokensPressed()
    {
        if (Circle is not { } circle || Looter is not { } looter) return;
        if (!TryRead(_amountToSpawn?.Value, MaxTokens, out int count)) return;
        circle.Count = count;
        circle.IsAutoCollectEnabled = false;
        circle.Position = looter.Transform.Position;
        circle.Radius = 1;
        circle.Spawn(null);
    }

    /// <summary>Selects where the shimmers will lie in the next stage that is loaded.</summary>
    public void OnUseAsNextConfigurationPressed() =>
        ShimmerSplineSetManager.DebugPathIndex = _tokenPathsCollectionsDropdown?.Value ?? -1;

    // ---- Points ----

    public void OnAddPointsPressed() => AddPoints(_pointsToAdd?.Value);

    public void AddPoints(string? text)
    {
        if (Shimmers is not { } counter || !TryRead(text, MaxPoints, out int points)) return;
        if (counter.Value + points < 0)
        {
            Log.Info($"The shimmer counter can't be {counter.Value + points}; nothing was changed");
            return;
        }
        counter.Value += points;
        ShowProgress();
    }

    /// <summary>
    /// Returns false if the text is not a number, or if the number is above the maximum that the game can handle.
    /// </summary>
    private static bool TryRead(string? text, int max, out int number)
    {
        if (int.TryParse(text, CultureInfo.InvariantCulture, out number) && number <= max) return true;
        if (!string.IsNullOrEmpty(text)) Log.Info($"\"{text}\" is not a number up to {max}; nothing was changed");
        return false;
    }

    private void ShowProgress()
    {
        if (Shimmers is not { } counter) return;
        var next = Rewards!.GetNextReward(counter, out int threshold);
        threshold = Math.Max(0, threshold);
        if (_progressBar != null) _progressBar.Value = threshold > 0 ? (float)counter.Value / threshold : 1;
        if (_progressText != null) _progressText.Value = $"{counter.Value}/{threshold}";
        if (_nextRewardText != null)
            _nextRewardText.Value = next is null ? "All rewards have been earned." : "Next Reward: " + next.ID;
    }

    // ---- Gifts ----

    public void ClaimEarnedRewards()
    {
        Rewards?.ClaimEarnedRewards();
        Rewards?.ClearEarnedRewardItems();
    }

    public void ResetRewards()
    {
        Rewards?.Reset();
        ShowProgress();
        ClearItems();
    }

    private void OnRewardEarned(IReward reward) => CreateItems(reward.ID);
    private void OnRewardClaimed(IReward reward) => ClearItems();

    private void CreateItems(string rewardId)
    {
        if (Rewards!.EarnedRewardsToItems.TryGetValue(rewardId, out var items))
            foreach (var item in items) CreateItem(rewardId, item.ID ?? "");
    }

    private void CreateItem(string rewardId, string itemId)
    {
        if (_earnedTextTemplate == null || _earnedAnchor == null) return;
        if (_earnedRewards.Exists(earned => earned.Name == itemId)) return;
        var text = Objects.Copy(_earnedTextTemplate, _earnedAnchor);
        text.Transform.LocalPosition -= new Vector3(0, LineSpacing * _earnedRewards.Count, 0);
        text.Name = itemId;
        text.Value = $"[{rewardId}] {itemId}";
        text.Object.SetActive(true);
        _earnedRewards.Add(text);
    }

    private void ClearItems()
    {
        foreach (var text in _earnedRewards) Objects.Destroy(text.Object);
        _earnedRewards.Clear();
    }

    // ---- Tutorials ----

    public void SetAdventureFtuxCompleted(bool completed) =>
        CoreServices.Get<IFtuxService>()?.SetAdventureFtuxCompleted(completed);
    public void SetDollhouseFtuxCompleted(bool completed) =>
        CoreServices.Get<IFtuxService>()?.SetDollhouseFtuxCompleted(completed);

    private static void ShowTutorial(Toggle? toggle, Func<IFtuxService, bool> isCompleted, Action<bool> change)
    {
        if (toggle == null) return;
        toggle.Interactable = CoreServices.Get<IFtuxService>() is not null;
        toggle.Value = CoreServices.Get<IFtuxService>() is { } ftux && isCompleted(ftux);
        toggle.Changed.Add(change);
    }
}
