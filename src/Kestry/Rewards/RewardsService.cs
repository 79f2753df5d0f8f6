using System.Text;
using Kestry.Inventory;
using Kestry.Saving;
using Kestry.Saving.Experimental;
using Kestry.Serialization.Json;

namespace Kestry.Rewards;

/// <summary>First all rewards are added, then the counters, then what may be earned again.</summary>
public sealed class RewardsService : IRewardsService
{
    private const string QueueKey = "EarnedRewardsQueue", ItemsKey = "EarnedItems";

    private readonly RewardsConfiguration _configuration;
    private readonly IRewardsProvider _rewardsProvider;
    private readonly OrderedDictionary<string, IPointCounter> _counters = [];
    private readonly OrderedDictionary<string, IReward> _rewards = [];
    private readonly HashSet<string> _allowedRepeatRewardIds = [];
    /// <summary>By their ids, the oldest first: whose they are is known once the rewards are added.</summary>
    private readonly List<string> _earnedRewards;
    private readonly Dictionary<string, List<IItem>> _earnedItems;
    private IReward? _underWay;

    public RewardsService(RewardsConfiguration configuration, IRewardsProvider rewardsProvider)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        ArgumentNullException.ThrowIfNull(rewardsProvider);
        (_configuration, _rewardsProvider) = (configuration, rewardsProvider);
        // Rewards whose things are lost are earned anew: claimed, they would never bring them.
        (_earnedItems, _earnedRewards) = Restore(ItemsKey, ReadItems) is { } items ? (items, Restore(QueueKey, ReadQueue) ?? []) : ([], []);
        foreach (var id in _earnedItems.Keys.Where(id => _earnedItems[id].Count == 0).ToArray())
        {
            _earnedItems.Remove(id);
            _earnedRewards.RemoveAll(earned => earned == id);
        }
        _configuration.Updated += _ => SetMissingThresholds();
    }

    /// <summary>Somebody new has earned nothing yet, and does not wait for it.</summary>
    private JsonSerializer Serializer => field ??= new();

    public event Action<IReward>? RewardClaimed;
    public event Action<IReward>? RewardEarned;

    public bool HasEarnedRewards => _earnedRewards.Count > 0;
    public IReadOnlyDictionary<string, List<IItem>> EarnedRewardsToItems => _earnedItems;

    // ---- What there is ----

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

    /// <summary>It may be earned again while it still waits to be claimed. Whatever comes again and again needs it: its points begin anew each time.</summary>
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
                Log.WarnOnce($"document \"{_configuration.Key}\": there is no reward \"{id}\"{Spelling.Hint(id, _rewards.Keys)}; it is passed over");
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
        // What was stored may be any number: a million would earn all gifts there are at the next point.
        if (counter.Value > _configuration.GetTable(counter.TableID)!.Sum(static entry => (long)(entry?.Threshold ?? 0))) counter.Value = threshold;
    }

    // Those that found nothing to earn when they were added.
    private void SetMissingThresholds()
    {
        foreach (var counter in _counters.Values)
            if (counter.Threshold == 0) SetThreshold(counter);
    }

    // ---- Earning and claiming ----

    private void Earn(IPointCounter counter)
    {
        if (GetNextReward(counter, out int reached) is not { } reward)
        {
            if (_configuration.GetTable(counter.TableID) is null) Log.WarnOnce($"document \"{_configuration.Key}\" has no table \"{counter.TableID}\", so the points of \"{counter.ID}\" earn nothing");
            return;
        }
        if (counter.Value < reached)
        {
            counter.Threshold = reached;                    // a new document asks for more
            return;
        }
        var promised = _earnedItems.Values.SelectMany(static items => items).Select(static item => item.ID ?? "").ToHashSet();
        List<IItem>? items = null;
        if (!Guard.Run(() => items = _rewardsProvider.GetItems(reward, promised))) return;          // the next point tries again
        _earnedRewards.Add(reward.ID);
        if (items is { Count: > 0 } && !_earnedItems.TryAdd(reward.ID, items)) _earnedItems[reward.ID].AddRange(items);
        int threshold = counter.Threshold;
        counter.Threshold = int.MaxValue;                   // points that come on hearing of it count for the next one
        Guard.Raise(RewardEarned, reward);
        counter.Threshold = threshold;
        if (GetNextReward(counter, out int next) is not null)
        {
            counter.Threshold = next;
            counter.Value -= reached;                       // may earn the next one before this one has ended
        }
        Save();
    }

    /// <summary>One after the other. One that takes its time stays in the queue, and those behind it wait. One that is not to be had yet holds up nobody.</summary>
    public void ClaimEarnedRewards()
    {
        for (int at = 0; _underWay is null && at < _earnedRewards.Count;)
            if (GetReward(_earnedRewards[at]) is not { IsClaimed: false } reward) PassOver(_earnedRewards[at]);
            else if (reward.IsClaimable) Claim(reward);
            else at++;
        SaveAtOnce();
    }

    private void Claim(IReward reward)
    {
        _underWay = reward;
        reward.Claimed += HandOver;
        bool isComing = Guard.Run(reward.Claim);
        if (_underWay is null) return;                       // it is here already
        if (isComing) reward.Claimed += GoOn;
        else
        {
            Stop();
            PassOver(reward.ID);
        }
    }

    private void PassOver(string id)
    {
        _earnedRewards.Remove(id);
        _earnedItems.Remove(id);
    }

    private void HandOver(IReward reward)
    {
        reward.Claimed -= HandOver;
        _earnedRewards.Remove(reward.ID);
        if (_earnedItems.Remove(reward.ID, out var items)) Guard.Run(_rewardsProvider.ClaimItems, items);
        Guard.Raise(RewardClaimed, reward);
        _underWay = null;
    }

    // Not before it is ready: one that may be earned again counts as claimed until then.
    private void GoOn(IReward reward)
    {
        reward.Claimed -= GoOn;
        FrameLoop.Post(ClaimEarnedRewards);
    }

    private void Stop()
    {
        if (_underWay is null) return;
        _underWay.Claimed -= HandOver;
        _underWay.Claimed -= GoOn;
        _underWay = null;
    }

    /// <summary>
    /// Ends what a crash has interrupted: things that their owner has already were handed over, though nobody noted it, and nothing is promised any more
    /// for what counts as claimed. Once the rewards are added.
    /// </summary>
    public void CompleteInterrupted(Predicate<IItem> isOwned)
    {
        bool isInterrupted = false;
        foreach (var (id, items) in _earnedItems.ToArray())
        {
            bool isClaimed = GetReward(id) is { IsClaimed: true };
            if (items.RemoveAll(item => isClaimed || isOwned(item)) == 0) continue;
            isInterrupted = true;
            if (items.Count > 0) continue;
            _earnedItems.Remove(id);
            _earnedRewards.Remove(id);
            if (GetReward(id) is { } reward) reward.IsClaimed = !_allowedRepeatRewardIds.Contains(id);
        }
        if (isInterrupted) SaveAtOnce();
    }

    public void ClearEarnedRewardItems()
    {
        _earnedItems.Clear();
        Save();
    }

    public void Reset()
    {
        Stop();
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

    // ---- What is saved ----

    private void Save()
    {
        // A thing that is refused holds up no other reward's, and leaves none behind that would come without it.
        var items = _earnedItems.ToDictionary(static entry => entry.Key, static entry => entry.Value.ConvertAll<object>(static item => item));
        var refused = items.Keys.Where(id => !Guard.Run(() => Write(items[id]))).ToArray();
        foreach (var id in refused) items.Remove(id);
        var queue = _earnedRewards.FindAll(id => _rewards.ContainsKey(id) && !refused.Contains(id));
        SaveManager.Instance.Save(QueueKey, Write(queue.ConvertAll(static id => new Dictionary<string, string> { [nameof(IReward.ID)] = id })));
        SaveManager.Instance.Save(ItemsKey, Write(items));
    }

    // What was handed over lies on the disk already: a program that ends now must not hand it over again.
    private void SaveAtOnce()
    {
        Save();
        SaveManager.Instance.Save();
        Preferences.Save();
    }

    private string Write<T>(T record) where T : notnull => Convert.ToBase64String(Serializer.ToBytes(record));

    private static T? Restore<T>(string key, Func<byte[], T?> read) where T : class =>
        SaveManager.Instance.Load(key, "") is { Length: > 0 } stored ? SavingHelper.ReadIfPossible(key, () => read(Convert.FromBase64String(stored)), null) : null;

    /// <summary>Only the ids: read as rewards, they would write their old marks into the save store.</summary>
    private static List<string> ReadQueue(byte[] stored)
    {
        var queue = new List<string>();
        var idsByNumber = new Dictionary<string, string>();
        if (KestryJson.JSONDecode(Encoding.UTF8.GetString(stored)) is not Hashtable list || list["$values"] is not ArrayList rewards) throw new FormatException("it is no list");
        foreach (Hashtable reward in rewards)
            if (reward["$ref"] is string earlier) queue.Add(idsByNumber[earlier]);
            else if (reward["ID"] is string id)
            {
                queue.Add(id);
                if (reward["$id"] is string number) idsByNumber[number] = id;
            }
        return queue;
    }

    private Dictionary<string, List<IItem>>? ReadItems(byte[] stored) =>
        Serializer.FromBytes<Dictionary<string, List<object>>>(stored)?.ToDictionary(static entry => entry.Key, static entry => (entry.Value ?? []).OfType<IItem>().ToList());
}
