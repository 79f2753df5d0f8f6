using System.Text;
using Kestry.Configurations;
using Kestry.Inventory;
using Kestry.Rewards;
using Kestry.Saving;
using Kestry.Vellox.Rewards;
using Kestry.Vellox.Rewards.Items;
using Newtonsoft.Json.Linq;

namespace Kestry.Vellox.Tests;

public sealed class RewardsServiceTests : IDisposable
{
    private sealed class Sticker : Item<ItemData>
    {
        public string Colour { get; set; } = "";
    }

    /// <summary>The serializer refuses this item, because it could not read the value back.</summary>
    private sealed class UnreadableItem : Item<ItemData>
    {
        public object Value { get; } = new Version(1, 2);
    }

    /// <summary>Creates an item for each reward, and names it after the reward.</summary>
    private sealed class FakeRewardsProvider : IRewardsProvider
    {
        public List<string> Claimed { get; } = [];
        public List<string> Excluded { get; } = [];
        public int Resets { get; private set; }
        /// <summary>If set, creates the item for reward "A".</summary>
        /// <remarks>Otherwise, this item is a sticker, as for the other rewards.</remarks>
        public Func<IItem>? CreateFirstItem { get; set; }
        public void ClaimItems(List<IItem> items) => Claimed.AddRange(items.Select(static item => item.ID!));
        public void Reset() => Resets++;
        public List<IItem> GetItems(IReward reward, IReadOnlySet<string> excludedItemIDs)
        {
            Excluded.Add(string.Join(" ", excludedItemIDs));
            if (reward.ID == "A" && CreateFirstItem is { } createItem) return [createItem()];
            return reward.ID == "Empty" ? [] : [new Sticker { ID = reward.ID + "Item", Quantity = 2, Colour = "Red", IsNew = true }];
        }
    }

    private readonly TestContent _content = new();
    private readonly Play _play = new();
    private readonly FakeRewardsProvider _provider = new();
    private RewardsConfiguration _configuration = null!;
    private readonly List<string> _events = [];

    public RewardsServiceTests() => DataServerClient.IsOffline = true;

    public void Dispose()
    {
        _play.Dispose();
        _content.Dispose();
    }

    private static string Table(params (string Reward, int Points)[] entries) =>
        "{\"Tables\": {\"T\": [" + string.Concat(entries.Select(static entry => $"{{\"RewardID\": \"{entry.Reward}\", \"Threshold\": {entry.Points}}}, ")) + "{\"Threshold\": 1}, 5]}}";

    private RewardsService CreateService(string? table = null)
    {
        _configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        if (table is not null) _configuration.LoadFromJsonString(table);
        var service = new RewardsService(_configuration, _provider);
        foreach (var id in (string[])["A", "B", "C", "Empty"]) service.AddReward(new ShimmerReward(id));
        service.AddReward(new CupcakeReward());
        service.AddCounter(new PointCounter("P", "T"));
        service.AddAllowedRepeatRewardId(CupcakeReward.Id);
        service.RewardEarned += reward => _events.Add("+" + reward.ID);
        service.RewardClaimed += reward => _events.Add("-" + reward.ID);
        service.GetCounter("P")!.ValueChanged += counter => _events.Add(counter.Value.ToString());
        return service;
    }

    private string NewEvents
    {
        get
        {
            var text = string.Join(" ", _events);
            _events.Clear();
            return text;
        }
    }

    [Theory]
    [InlineData("one point is missing", new[] { 9 }, "9", 9, 10)]
    [InlineData("surplus points count towards the next reward", new[] { 12 }, "+A 2 2", 2, 5)]
    [InlineData("points stay after the last reward", new[] { 12, 7, 8, 30 }, "+A 2 2 +B 7 8 30", 30, 5)]
    [InlineData("one change earns both rewards", new[] { 16 }, "+A +B 6 6", 6, 5)]
    public void Counter_earns_a_reward_whenever_it_reaches_its_threshold(
        string description, int[] values, string expectedEvents, int value, int threshold)
    {
        var counter = CreateService(Table(("A", 10), ("Unknown", 1), ("B", 5))).GetCounter("P")!;
        Assert.Equal(10, counter.Threshold);
        foreach (int points in values) counter.Value = points;
        Assert.Equal(
            (description, expectedEvents, value, threshold),
            (description, NewEvents, counter.Value, counter.Threshold));
    }

    /// <summary>A stored count may exceed the threshold, because the server may have lowered it since.</summary>
    [Theory, InlineData(-7, 0, "1"), InlineData(7, 7, "8"), InlineData(10, 10, "+A 1 1"), InlineData(11, 11, "+A +CupcakeReward 0 0 0"), InlineData(1_000_000, 10, "+A 1 1")]
    public void Impossible_stored_point_counts_are_clamped(int stored, int expected, string nextEvents)
    {
        SaveManager.Instance.Save("PointCounter.P.Count", stored);
        var counter = CreateService(Table(("A", 10), ("CupcakeReward", 2))).GetCounter("P")!;
        Assert.Equal(expected, counter.Value);
        counter.Value++;
        Assert.Equal(nextEvents, NewEvents);
    }

    [Fact]
    public void Earned_rewards_survive_a_restart_and_are_claimed_in_order()
    {
        var table = Table(("A", 1), ("Empty", 1), ("B", 1), ("CupcakeReward", 2));
        CreateService(table).GetCounter("P")!.Value = 8;            // earns A, Empty, B and two cupcakes
        Assert.Equal(["", "AItem", "AItem", "AItem BItem", "AItem BItem CupcakeRewardItem"], _provider.Excluded);
        _play.Restart();
        DataServerClient.IsOffline = true;
        _events.Clear();

        var service = CreateService(table);
        Assert.Equal((1, 2), (service.GetCounter("P")!.Value, service.GetCounter("P")!.Threshold));
        Assert.True(service.HasEarnedRewards);
        Assert.Equal(["A", "B", "CupcakeReward"], service.EarnedRewardsToItems.Keys);
        Assert.True(service.EarnedRewardsToItems["A"] is [Sticker { ID: "AItem", Quantity: 2, Colour: "Red", IsNew: true }]);
        service.ClaimEarnedRewards();
        Assert.Equal("-A -Empty -B -CupcakeReward -CupcakeReward", NewEvents);
        Assert.Equal(["AItem", "BItem", "CupcakeRewardItem", "CupcakeRewardItem"], _provider.Claimed);

        _play.Restart();                                    // nothing is claimed twice
        service = CreateService(table);
        Assert.False(service.HasEarnedRewards);
        Assert.Empty(service.EarnedRewardsToItems);
        Assert.Equal("CupcakeReward", service.GetNextReward(service.GetCounter("P")!, out int threshold)?.ID);
        Assert.Equal(2, threshold);

        service.Reset();
        var counter = service.GetCounter("P")!;
        var next = service.GetNextReward(counter, out _)!;
        Assert.Equal(("A", 1, 0, 1), (next.ID, counter.Threshold, counter.Value, _provider.Resets));
    }

    /// <summary>A reward that takes time to claim. The test calls <see cref="CompleteClaim"/> to complete it.</summary>
    private sealed class DelayedReward : Reward
    {
        public bool CanBeClaimed { get; set; } = true;
        public override string ID => "Delayed";
        public override bool IsClaimable => CanBeClaimed;
        public override void Claim() { }
        public void CompleteClaim() => OnClaimed();
    }

    [Fact]
    public void Delayed_reward_blocks_later_ones_and_none_is_lost_at_a_restart()
    {
        var (table, delayed) = (Table(("A", 1), ("Delayed", 1), ("B", 1)), new DelayedReward());
        var service = CreateService(table);
        service.AddReward(delayed);
        service.GetCounter("P")!.Value = 3;
        _events.Clear();
        for (int times = 0; times < 2; times++) service.ClaimEarnedRewards();
        Assert.Equal("-A", NewEvents);
        // The next launch would load these rewards.
        Assert.Equal(["Delayed", "B"], CreateService(table).EarnedRewardsToItems.Keys);

        delayed.CompleteClaim();
        _play.Step(2);
        Assert.Equal("-Delayed -B", NewEvents);
        Assert.Equal(["AItem", "DelayedItem", "BItem"], _provider.Claimed);
        Assert.False(CreateService(table).HasEarnedRewards);
    }

    [Fact]
    public void Reward_that_is_not_claimable_yet_does_not_block_the_others()
    {
        var (service, delayed) = (CreateService(Table(("Delayed", 1), ("A", 1))), new DelayedReward { CanBeClaimed = false });
        service.AddReward(delayed);
        service.GetCounter("P")!.Value = 2;
        service.ClaimEarnedRewards();
        Assert.Equal(["AItem"], _provider.Claimed);
        delayed.CanBeClaimed = true;
        service.ClaimEarnedRewards();
        delayed.CompleteClaim();
        Assert.Equal(["AItem", "DelayedItem"], _provider.Claimed);
    }

    [Fact]
    public void Items_granted_before_a_crash_are_not_granted_again()
    {
        var table = Table(("A", 1), ("B", 1), ("C", 1));
        CreateService(table).GetCounter("P")!.Value = 2;
        var service = CreateService(table);
        service.CompleteInterrupted(static item => item.ID == "AItem");
        Assert.Equal(["B"], service.EarnedRewardsToItems.Keys);
        service.ClaimEarnedRewards();
        Assert.Equal(["BItem"], _provider.Claimed);
        Assert.Equal("C", service.GetNextReward(service.GetCounter("P")!, out _)?.ID);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Reward_that_was_already_claimed_is_not_granted_again(bool completesInterrupted)
    {
        var service = CreateService(Table(("A", 1), ("B", 1)));
        service.GetCounter("P")!.Value = 2;
        service.GetReward("A")!.IsClaimed = true;
        if (completesInterrupted)
        {
            service.CompleteInterrupted(static _ => false);
            // The player must not be shown items that will not be granted.
            Assert.Equal(["B"], service.EarnedRewardsToItems.Keys);
        }
        service.ClaimEarnedRewards();
        Assert.Equal(["BItem"], _provider.Claimed);
        Assert.Empty(service.EarnedRewardsToItems);
    }

    [Fact]
    public void Exception_in_a_RewardEarned_handler_loses_no_points()
    {
        _play.ExpectErrors();
        var service = CreateService(Table(("A", 2), ("B", 5)));
        service.RewardEarned += static _ => throw new InvalidOperationException("handler failed");
        service.GetCounter("P")!.Value = 3;
        Assert.Equal((1, 5), (service.GetCounter("P")!.Value, service.GetCounter("P")!.Threshold));
        Assert.Single(_play.LogErrors);
    }

    [Fact]
    public void Points_added_in_a_RewardEarned_handler_count_towards_the_next_reward()
    {
        var service = CreateService(Table(("A", 10), ("B", 5)));
        var counter = service.GetCounter("P")!;
        int thresholdInHandler = 0;
        service.RewardEarned += _ => (thresholdInHandler, counter.Value) = (counter.Threshold, counter.Value + 1);
        counter.Value = 10;
        Assert.Equal(("+A 11 1 1", 10, 1, 5), (NewEvents, thresholdInHandler, counter.Value, counter.Threshold));
    }

    [Fact]
    public void Exceptions_in_providers_and_handlers_lose_no_reward()
    {
        _play.ExpectErrors();
        var service = CreateService(Table(("A", 2), ("B", 5)));
        var counter = service.GetCounter("P")!;
        _provider.CreateFirstItem = static () => throw new InvalidOperationException("provider failed");
        counter.Value = 2;
        Assert.False(service.HasEarnedRewards);
        _provider.CreateFirstItem = null;
        counter.Value = 3;
        service.GetReward("A")!.Claimed += static _ => throw new InvalidOperationException("handler failed");
        service.ClaimEarnedRewards();
        Assert.Equal((1, "AItem"), (counter.Value, Assert.Single(_provider.Claimed)));
    }

    [Fact]
    public void Reward_item_that_cannot_be_saved_does_not_affect_other_rewards()
    {
        _play.ExpectErrors();
        var table = Table(("A", 1), ("B", 1));
        _provider.CreateFirstItem = static () => new UnreadableItem { ID = "Unreadable" };
        var service = CreateService(table);
        service.GetCounter("P")!.Value = 2;
        var next = CreateService(table);                             // loads the rewards as the next launch would
        var nextReward = next.GetNextReward(next.GetCounter("P")!, out _);
        Assert.Equal(("B", "A"), (Assert.Single(next.EarnedRewardsToItems.Keys), nextReward?.ID));
        service.ClaimEarnedRewards();
        Assert.Equal(["Unreadable", "BItem"], _provider.Claimed);
    }

    [Theory, InlineData("null"), InlineData("[]"), InlineData("""{"$id": "9", "$values": [{"$ref": "9"}]}""")]
    public void Reward_whose_saved_items_are_lost_can_be_earned_again(string lost)
    {
        var table = Table(("A", 1), ("B", 1));
        CreateService(table).GetCounter("P")!.Value = 2;
        var items = JObject.Parse(Encoding.UTF8.GetString(Convert.FromBase64String(SaveManager.Instance.Load("EarnedItems", "")!)));
        items["A"] = JToken.Parse(lost);
        SaveManager.Instance.Save("EarnedItems", Convert.ToBase64String(Encoding.UTF8.GetBytes(items.ToString())));
        var service = CreateService(table);
        Assert.Equal("A", service.GetNextReward(service.GetCounter("P")!, out _)?.ID);
        service.ClaimEarnedRewards();
        Assert.Equal(["BItem"], _provider.Claimed);
    }

    [Theory]
    [InlineData("no base of 64", """{"A": [{"$type": "System.IO.FileInfo, System"}]}""")]
    [InlineData("""{"$values": [{"ID": "A"}]}""", """{"A": null}""")]
    [InlineData("""{"$values": [1]}""", """{"$id": "1", "A": {"$ref": "1"}}""")]
    [InlineData("""{"$values": [{"$ref": "9"}]}""", """{"A": [5]}""")]
    [InlineData("""{"$values": [null]}""", "{}")]
    [InlineData("{}", "{}")]
    public void Unreadable_saved_rewards_are_ignored(string queue, string items)
    {
        SaveManager.Instance.Save("EarnedRewardsQueue", queue[0] == '{' ? Convert.ToBase64String(Encoding.UTF8.GetBytes(queue)) : queue);
        SaveManager.Instance.Save("EarnedItems", Convert.ToBase64String(Encoding.UTF8.GetBytes(items)));
        var service = CreateService(Table(("A", 2)));
        Assert.False(service.HasEarnedRewards);
        Assert.DoesNotContain(service.EarnedRewardsToItems, static earned => earned.Value.Count > 0);
        service.GetCounter("P")!.Value = 2;
        service.ClaimEarnedRewards();
        Assert.Equal(["AItem"], _provider.Claimed);
    }

    [Fact]
    public void Reward_thresholds_can_be_loaded_late_and_must_be_positive()
    {
        var service = CreateService();
        Assert.Equal(0, service.GetCounter("P")!.Threshold);
        service.GetCounter("P")!.Value = 6;
        _configuration.LoadFromJsonString(Table(("CupcakeReward", 0), ("A", -3), ("B", 4), ("C", 9)));
        Assert.Equal(4, service.GetCounter("P")!.Threshold);
        service.GetCounter("P")!.Value++;
        Assert.Equal("6 +B 3 3", NewEvents);
    }

    [Theory]
    [InlineData("\"A\"", "\"a\"", "document \"Rewards\": there is no reward \"a\" (is \"A\" meant?); the entry is ignored")]
    [InlineData("\"T\"", "\"t\"", "document \"Rewards\" has no table \"T\", so the points of \"P\" earn nothing")]
    public void Misspelt_name_in_the_configuration_is_logged(string name, string misspelling, string message)
    {
        CreateService(Table(("A", 2)).Replace(name, misspelling)).GetCounter("P")!.Value++;
        Assert.Contains(message, _play.LogLines);
    }

    /// <summary>If the old threshold still applied, the bar would be full, but the player would get no gift.</summary>
    [Fact]
    public void Raised_threshold_applies_even_if_the_old_one_has_been_reached()
    {
        var counter = CreateService(Table(("A", 5))).GetCounter("P")!;
        _configuration.LoadFromJsonString(Table(("A", 10)));
        counter.Value = 5;
        Assert.Equal(("5", 10), (NewEvents, counter.Threshold));
    }
}
