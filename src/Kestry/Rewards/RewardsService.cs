using System.Text;
using Kestry.Inventory;
using Kestry.Saving;
using Kestry.Saving.Experimental;
using Kestry.Serialization.Json;

namespace Kestry.Rewards;

/// <summary>
/// Before use, add all rewards first, then the counters, and finally the IDs of the rewards that can be earned
/// repeatedly.
/// </summary>
public sealed class RewardsService : IRewardsService
{
    private const string QueueKey = "EarnedRewardsQueue", ItemsKey = "EarnedItems";

    private readonly RewardsConfiguration _configuration;
    private readonly IRewardsProvider _rewardsProvider;
    private readonly OrderedDictionary<string, IPointCounter> _counters = [];
    private readonly OrderedDictionary<string, IReward> _rewards = [];
    private readonly HashSet<string> _allowedRepeatRewardIds = [];
    /// <summary>The IDs of earned rewards, the oldest first.</summary>
    /// <remarks>Contains only IDs, because this list is loaded before the reward objects are added.</remarks>
    private readonly List<string> _earnedRewards;
    private readonly Dictionary<string, List<IItem>> _earnedItems;
    /// <summary>The counters for which <see cref="RewardEarned"/> is being raised.</summary>
    /// <remarks>They earn no other reward until all handlers have run.</remarks>
    private readonly HashSet<IPointCounter> _busyCounters = [];
    /// <summary>The reward that is being claimed. No other reward is claimed until this is null again.</summary>
    private IReward? _current;

    public RewardsService(RewardsConfiguration configuration, IRewardsProvider rewardsProvider)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        ArgumentNullException.ThrowIfNull(rewardsProvider);
        (_configuration, _rewardsProvider) = (configuration, rewardsProvider);
        // If the items of the earned rewards can't be loaded, discard these rewards, too. Then they can be earned
        // again, instead of being claimed without items.
        var items = Restore(ItemsKey, ReadItems);
        _earnedItems = items ?? [];
        _earnedRewards = items is null ? [] : Restore(QueueKey, ReadQueue) ?? [];
        foreach (var id in _earnedItems.Keys.Where(id => _earnedItems[id].Count == 0).ToArray())
        {
            _earnedItems.Remove(id);
            _earnedRewards.RemoveAll(earned => earned == id);
        }
        _configuration.Updated += _ => SetMissingThresholds();
    }

    /// <summary>
    /// Only created on first use, because creating a serializer slows down the startup. New players don't need it,
    /// since they have no earned rewards.
    /// </summary>
    private JsonSerializer Serializer => field ??= new();

    public event Action<IReward>? RewardClaimed;
    public event Action<IReward>? RewardEarned;

    public bool HasEarnedRewards => _earnedRewards.Count > 0;
    public IReadOnlyDictionary<string, List<IItem>> EarnedRewardsToItems => _earnedItems;

    // ---- Rewards and counters ----

    public void AddReward(IReward reward)
    {
        ArgumentNullException.ThrowIfNull(reward);
        _rewards.Add(reward.ID, reward);
    }

    public void AddCounter(IPointCounter counter)
    {
        ArgumentNullException.ThrowIfNull(counter);
        _counters.Add(counter.ID, counter);
        SetThreshold(counter);
        counter.ThresholdReached += Earn;
    }

    /// <summary>
    /// Allows a reward to be earned again before the player has claimed it. Has to be called for all repeatable
    /// rewards.
    /// </summary>
    /// <remarks>
    /// Without this call, the reward is skipped while it waits to be claimed. If there is no other reward, new points
    /// earn nothing in the meantime.
    /// </remarks>
    public void AddAllowedRepeatRewardId(string rewardId)
    {
        if (string.IsNullOrEmpty(rewardId)) throw new ArgumentNullException(nameof(rewardId));
        _allowedRepeatRewardIds.Add(rewardId);
        SetMissingThresholds();
    }

    public IPointCounter? GetCounter(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _counters.GetValueOrDefault(id);
    }

    public IReward? GetReward(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _rewards.GetValueOrDefault(id);
    }

    public IReward? GetNextReward(IPointCounter counter, out int threshold)
    {
        ArgumentNullException.ThrowIfNull(counter);
        threshold = -1;
        foreach (var entry in _configuration.GetTable(counter.TableID) ?? [])
        {
            if (entry?.RewardID is not { } id) continue;
            if (GetReward(id) is not { } reward)
            {
                Log.WarnOnce($"document \"{_configuration.Key}\": there is no reward \"{id}\"{Spelling.Hint(id, _rewards.Keys)}; the entry is ignored");
                continue;
            }
            if (_earnedRewards.Contains(id) && !_allowedRepeatRewardIds.Contains(id) || reward.IsClaimed) continue;
            threshold = entry.Threshold;
            return reward;
        }
        return null;
    }

    private void SetThreshold(IPointCounter counter)
    {
        if (GetNextReward(counter, out int threshold) is null) return;
        counter.Threshold = threshold;
        // A saved number of points that exceeds the sum of all thresholds is wrong. Reduce it, or the next point would
        // earn all remaining rewards.
        long sum = _configuration.GetTable(counter.TableID)!.Sum(static entry => (long)(entry?.Threshold ?? 0));
        if (counter.Value > sum) counter.Value = threshold;
    }

    // A counter has no threshold if there were no rewards for it when it was added. Sets the threshold if there are
    // rewards now.
    private void SetMissingThresholds()
    {
        foreach (var counter in _counters.Values)
            if (counter.Threshold == 0) SetThreshold(counter);
    }

    // ---- Earning and claiming ----

    private void Earn(IPointCounter counter)
    {
        // An event handler has added points; they count below, when the handlers have run.
        if (_busyCounters.Contains(counter)) return;
        if (GetNextReward(counter, out int reached) is not { } reward)
        {
            if (_configuration.GetTable(counter.TableID) is null)
                Log.WarnOnce($"document \"{_configuration.Key}\" has no table \"{counter.TableID}\", so the points of \"{counter.ID}\" earn nothing");
            return;
        }
        if (counter.Value < reached)
        {
            // The configuration has changed: the reward now requires more points than the old threshold.
            counter.Threshold = reached;
            return;
        }
        var earnedItems = _earnedItems.Values.SelectMany(static items => items);
        var excludedIds = earnedItems.Select(static item => item.ID ?? "").ToHashSet();
        List<IItem>? items = null;
        // If GetItems() fails, this method is called again after the player's next point.
        if (!Guard.Run(() => items = _rewardsProvider.GetItems(reward, excludedIds))) return;
        _earnedRewards.Add(reward.ID);
        if (items is { Count: > 0 } && !_earnedItems.TryAdd(reward.ID, items)) _earnedItems[reward.ID].AddRange(items);
        _busyCounters.Add(counter);
        Guard.Raise(RewardEarned, reward);
        _busyCounters.Remove(counter);
        if (GetNextReward(counter, out int next) is not null)
        {
            counter.Threshold = next;
            // If enough points are left for the next reward, this calls Earn again.
            counter.Value -= reached;
        }
        Save();
    }

    /// <summary>Claims the earned rewards one after another.</summary>
    /// <remarks>If a reward is not claimed immediately, the following ones wait for it.</remarks>
    public void ClaimEarnedRewards()
    {
        for (int index = 0; _current is null && index < _earnedRewards.Count;)
            if (GetReward(_earnedRewards[index]) is not { IsClaimed: false } reward) Discard(_earnedRewards[index]);
            else if (reward.IsClaimable) Claim(reward);
            else index++;                                    // the reward is not claimable yet and stays in the queue
        SaveImmediately();
    }

    private void Claim(IReward reward)
    {
        _current = reward;
        reward.Claimed += CompleteClaim;
        bool hasStarted = Guard.Run(reward.Claim);
        if (_current is null) return;                       // reward.Claim has already completed the claim
        if (hasStarted) reward.Claimed += ContinueClaiming;
        else
        {
            CancelClaim();
            Discard(reward.ID);
        }
    }

    private void Discard(string id)
    {
        _earnedRewards.Remove(id);
        _earnedItems.Remove(id);
    }

    private void CompleteClaim(IReward reward)
    {
        reward.Claimed -= CompleteClaim;
        _earnedRewards.Remove(reward.ID);
        if (_earnedItems.Remove(reward.ID, out var items)) Guard.Run(_rewardsProvider.ClaimItems, items);
        Guard.Raise(RewardClaimed, reward);
        _current = null;
    }

    // Waits until the Claimed event has ended. During the event, a repeatable reward is still marked as claimed, so
    // ClaimEarnedRewards() would discard it.
    private void ContinueClaiming(IReward reward)
    {
        reward.Claimed -= ContinueClaiming;
        FrameLoop.Post(ClaimEarnedRewards);
    }

    private void CancelClaim()
    {
        if (_current is null) return;
        _current.Claimed -= CompleteClaim;
        _current.Claimed -= ContinueClaiming;
        _current = null;
    }

    /// <summary>Completes claims that were interrupted by a crash, so that no items are given twice.</summary>
    /// <remarks>Has to be called after all rewards were added.</remarks>
    public void CompleteInterrupted(Predicate<IItem> isOwned)
    {
        bool isInterrupted = false;
        foreach (var (id, items) in _earnedItems.ToArray())
        {
            bool isClaimed = GetReward(id) is { IsClaimed: true };
            // Remove the items that the player has already received. If the reward is marked as claimed, these are all
            // of its items.
            if (items.RemoveAll(item => isClaimed || isOwned(item)) == 0) continue;
            isInterrupted = true;
            if (items.Count > 0) continue;
            _earnedItems.Remove(id);
            _earnedRewards.Remove(id);
            if (GetReward(id) is { } reward) reward.IsClaimed = !_allowedRepeatRewardIds.Contains(id);
        }
        if (isInterrupted) SaveImmediately();
    }

    public void ClearEarnedRewardItems()
    {
        _earnedItems.Clear();
        Save();
    }

    public void Reset()
    {
        CancelClaim();
        _earnedRewards.Clear();
        _earnedItems.Clear();
        _rewardsProvider.Reset();
        foreach (var reward in _rewards.Values) reward.IsClaimed = false;
        foreach (var counter in _counters.Values)
        {
            counter.Value = 0;
            SetThreshold(counter);
        }
        Save();
    }

    // ---- Saving ----

    private void Save()
    {
        // If the items of a reward cannot be serialized, neither the reward nor its items are saved. This does not
        // affect other rewards.
        var items = _earnedItems.ToDictionary(
            static entry => entry.Key,
            static entry => entry.Value.ConvertAll<object>(static item => item));
        var invalid = items.Keys.Where(id => !Guard.Run(() => Write(items[id]))).ToArray();
        foreach (var id in invalid) items.Remove(id);
        var queue = _earnedRewards.FindAll(id => _rewards.ContainsKey(id) && !invalid.Contains(id));
        var rewards = queue.ConvertAll(static id => new Dictionary<string, string> { [nameof(IReward.ID)] = id });
        SaveManager.Instance.Save(QueueKey, Write(rewards));
        SaveManager.Instance.Save(ItemsKey, Write(items));
    }

    // Writes to disk without delay. The claimed items are already in the saved inventory: if the app quit before this,
    // the player would get them again.
    private void SaveImmediately()
    {
        Save();
        SaveManager.Instance.Save();
        Preferences.Save();
    }

    private string Write<T>(T record) where T : notnull => Convert.ToBase64String(Serializer.ToBytes(record));

    private static T? Restore<T>(string key, Func<byte[], T?> read) where T : class
    {
        if (SaveManager.Instance.Load(key, "") is not { Length: > 0 } stored) return null;
        return SavingHelper.ReadIfPossible(key, () => read(Convert.FromBase64String(stored)), null);
    }

    /// <summary>Reads only the IDs.</summary>
    /// <remarks>Deserializing the rewards would overwrite their current claimed states with the saved ones.</remarks>
    private static List<string> ReadQueue(byte[] stored)
    {
        var queue = new List<string>();
        var idsByReference = new Dictionary<string, string>();
        var list = KestryJson.JSONDecode(Encoding.UTF8.GetString(stored)) as Hashtable;
        if (list?["$values"] is not ArrayList rewards) throw new FormatException("The JSON is not a list.");
        foreach (Hashtable reward in rewards)
            if (reward["$ref"] is string reference) queue.Add(idsByReference[reference]);
            else if (reward["ID"] is string id)
            {
                queue.Add(id);
                if (reward["$id"] is string number) idsByReference[number] = id;
            }
        return queue;
    }

    private Dictionary<string, List<IItem>>? ReadItems(byte[] stored) =>
        Serializer.FromBytes<Dictionary<string, List<object>>>(stored)?.ToDictionary(
            static entry => entry.Key,
            static entry => (entry.Value ?? []).OfType<IItem>().ToList());
}
