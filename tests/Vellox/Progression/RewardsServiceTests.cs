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

    /// <summary>Nobody could read it again.</summary>
    private sealed class Balloon : Item<ItemData>
    {
        public object Air { get; } = new Version(1, 2);
    }

    /// <summary>With each reward comes an item of its name.</summary>
    private sealed class Shelf : IRewardsProvider
    {
        public List<string> Claimed { get; } = [];
        public List<string> Excluded { get; } = [];
        public int Resets { get; private set; }
        /// <summary>Comes with the first reward in place of the usual item.</summary>
        public Func<IItem>? First { get; set; }
        public void ClaimItems(List<IItem> items) => Claimed.AddRange(items.Select(static item => item.ID!));
        public void Reset() => Resets++;
        public List<IItem> GetItems(IReward reward, IReadOnlySet<string> excludedItemIDs)
        {
            Excluded.Add(string.Join(" ", excludedItemIDs));
            if (reward.ID == "A" && First is { } first) return [first()];
            return reward.ID == "Empty" ? [] : [new Sticker { ID = reward.ID + "Item", Quantity = 2, Colour = "Red", IsNew = true }];
        }
    }

    private readonly TestContent content = new();
    private readonly Play play = new();
    private readonly Shelf shelf = new();
    private RewardsConfiguration configuration = null!;
    private readonly List<string> heard = [];

    public RewardsServiceTests() => DataServerClient.IsOffline = true;

    public void Dispose()
    {
        play.Dispose();
        content.Dispose();
    }

    private static string Table(params (string Reward, int Points)[] entries) =>
        "{\"Tables\": {\"T\": [" + string.Concat(entries.Select(static entry => $"{{\"RewardID\": \"{entry.Reward}\", \"Threshold\": {entry.Points}}}, ")) + "{\"Threshold\": 1}, 5]}}";

    private RewardsService Begin(string? table = null)
    {
        configuration = DynamicConfiguration.Create<RewardsConfiguration>();
        if (table is not null) configuration.LoadFromJsonString(table);
        var service = new RewardsService(configuration, shelf);
        foreach (var id in (string[])["A", "B", "C", "Empty"]) service.AddReward(new ShimmerReward(id));
        service.AddReward(new CupcakeReward());
        service.AddCounter(new PointCounter("P", "T"));
        service.AddAllowedRepeatRewardId(CupcakeReward.Id);
        service.RewardEarned += reward => heard.Add("+" + reward.ID);
        service.RewardClaimed += reward => heard.Add("-" + reward.ID);
        service.GetCounter("P")!.ValueChanged += counter => heard.Add(counter.Value.ToString());
        return service;
    }

    private string Heard
    {
        get
        {
            var text = string.Join(" ", heard);
            heard.Clear();
            return text;
        }
    }

    [Theory]
    [InlineData("a step short of it", new[] { 9 }, "9", 9, 10)]
    [InlineData("what is too much counts for the next", new[] { 12 }, "+A 2 2", 2, 5)]
    [InlineData("the last one leaves its points", new[] { 12, 7, 8, 30 }, "+A 2 2 +B 7 8 30", 30, 5)]
    [InlineData("one change earns both", new[] { 16 }, "+A +B 6 6", 6, 5)]
    public void Points_earn_rewards(string what, int[] values, string events, int value, int threshold)
    {
        var counter = Begin(Table(("A", 10), ("Nobody", 1), ("B", 5))).GetCounter("P")!;
        Assert.Equal(10, counter.Threshold);
        foreach (int points in values) counter.Value = points;
        Assert.Equal((what, events, value, threshold), (what, Heard, counter.Value, counter.Threshold));
    }

    /// <summary>A server may have lowered the thresholds since.</summary>
    [Theory, InlineData(-7, 0, "1"), InlineData(7, 7, "8"), InlineData(10, 10, "+A 1 1"), InlineData(11, 11, "+A +CupcakeReward 0 0 0"), InlineData(1_000_000, 10, "+A 1 1")]
    public void Of_a_stored_number_only_what_nobody_can_have_earned_is_cut(int stored, int counted, string next)
    {
        SaveManager.Instance.Save("PointCounter.P.Count", stored);
        var counter = Begin(Table(("A", 10), ("CupcakeReward", 2))).GetCounter("P")!;
        Assert.Equal(counted, counter.Value);
        counter.Value++;
        Assert.Equal(next, Heard);
    }

    [Fact]
    public void Earned_rewards_wait_over_a_restart_and_are_claimed_in_their_order()
    {
        var table = Table(("A", 1), ("Empty", 1), ("B", 1), ("CupcakeReward", 2));
        Begin(table).GetCounter("P")!.Value = 8;            // A, Empty, B and two cupcakes
        Assert.Equal(["", "AItem", "AItem", "AItem BItem", "AItem BItem CupcakeRewardItem"], shelf.Excluded);
        play.Restart();
        DataServerClient.IsOffline = true;
        heard.Clear();

        var service = Begin(table);
        Assert.Equal((1, 2), (service.GetCounter("P")!.Value, service.GetCounter("P")!.Threshold));
        Assert.True(service.HasEarnedRewards);
        Assert.Equal(["A", "B", "CupcakeReward"], service.EarnedRewardsToItems.Keys);
        Assert.True(service.EarnedRewardsToItems["A"] is [Sticker { ID: "AItem", Quantity: 2, Colour: "Red", IsNew: true }]);
        service.ClaimEarnedRewards();
        Assert.Equal("-A -Empty -B -CupcakeReward -CupcakeReward", Heard);
        Assert.Equal(["AItem", "BItem", "CupcakeRewardItem", "CupcakeRewardItem"], shelf.Claimed);

        play.Restart();                                     // nothing is claimed twice
        service = Begin(table);
        Assert.False(service.HasEarnedRewards);
        Assert.Empty(service.EarnedRewardsToItems);
        Assert.Equal("CupcakeReward", service.GetNextReward(service.GetCounter("P")!, out int threshold)?.ID);
        Assert.Equal(2, threshold);

        service.Reset();
        Assert.Equal(("A", 1, 0, 1), (service.GetNextReward(service.GetCounter("P")!, out _)!.ID, service.GetCounter("P")!.Threshold, service.GetCounter("P")!.Value, shelf.Resets));
    }

    /// <summary>Comes when it is told to.</summary>
    private sealed class Parcel : Reward
    {
        public bool IsToBeHad { get; set; } = true;
        public override string ID => "Parcel";
        public override bool IsClaimable => IsToBeHad;
        public override void Claim() { }
        public void Arrive() => OnClaimed();
    }

    [Fact]
    public void A_reward_that_takes_its_time_is_waited_for_and_not_lost_when_the_program_ends_meanwhile()
    {
        var (table, parcel) = (Table(("A", 1), ("Parcel", 1), ("B", 1)), new Parcel());
        var service = Begin(table);
        service.AddReward(parcel);
        service.GetCounter("P")!.Value = 3;
        heard.Clear();
        for (int times = 0; times < 2; times++) service.ClaimEarnedRewards();
        Assert.Equal("-A", Heard);
        Assert.Equal(["Parcel", "B"], Begin(table).EarnedRewardsToItems.Keys);       // as the next start would find it

        parcel.Arrive();
        play.Step(2);
        Assert.Equal("-Parcel -B", Heard);
        Assert.Equal(["AItem", "ParcelItem", "BItem"], shelf.Claimed);
        Assert.False(Begin(table).HasEarnedRewards);
    }

    [Fact]
    public void A_reward_that_is_not_to_be_had_yet_waits_and_holds_up_nobody()
    {
        var (service, parcel) = (Begin(Table(("Parcel", 1), ("A", 1))), new Parcel { IsToBeHad = false });
        service.AddReward(parcel);
        service.GetCounter("P")!.Value = 2;
        service.ClaimEarnedRewards();
        Assert.Equal(["AItem"], shelf.Claimed);
        parcel.IsToBeHad = true;
        service.ClaimEarnedRewards();
        parcel.Arrive();
        Assert.Equal(["AItem", "ParcelItem"], shelf.Claimed);
    }

    [Fact]
    public void What_was_handed_over_before_a_crash_is_not_handed_over_again()
    {
        var table = Table(("A", 1), ("B", 1), ("C", 1));
        Begin(table).GetCounter("P")!.Value = 2;
        var service = Begin(table);
        service.CompleteInterrupted(static item => item.ID == "AItem");
        Assert.Equal(["B"], service.EarnedRewardsToItems.Keys);
        service.ClaimEarnedRewards();
        Assert.Equal(["BItem"], shelf.Claimed);
        Assert.Equal("C", service.GetNextReward(service.GetCounter("P")!, out _)?.ID);
    }

    [Theory, InlineData(false), InlineData(true)]
    public void What_counts_as_claimed_and_still_waits_holds_up_nobody_and_promises_nothing(bool isSettled)
    {
        var service = Begin(Table(("A", 1), ("B", 1)));
        service.GetCounter("P")!.Value = 2;
        service.GetReward("A")!.IsClaimed = true;
        if (isSettled)
        {
            service.CompleteInterrupted(static _ => false);
            Assert.Equal(["B"], service.EarnedRewardsToItems.Keys);         // nobody is shown what she does not get
        }
        service.ClaimEarnedRewards();
        Assert.Equal(["BItem"], shelf.Claimed);
        Assert.Empty(service.EarnedRewardsToItems);
    }

    [Fact]
    public void A_listener_that_fails_costs_no_points()
    {
        play.ExpectErrors();
        var service = Begin(Table(("A", 2), ("B", 5)));
        service.RewardEarned += static _ => throw new InvalidOperationException("nobody home");
        service.GetCounter("P")!.Value = 3;
        Assert.Equal((1, 5), (service.GetCounter("P")!.Value, service.GetCounter("P")!.Threshold));
        Assert.Single(play.LogErrors);
    }

    [Fact]
    public void A_point_that_somebody_adds_to_a_reward_counts_for_the_next_one()
    {
        var service = Begin(Table(("A", 10), ("B", 5)));
        var counter = service.GetCounter("P")!;
        service.RewardEarned += _ => counter.Value++;
        counter.Value = 10;
        Assert.Equal(("+A 11 1 1", 1, 5), (Heard, counter.Value, counter.Threshold));
    }

    [Fact]
    public void Whoever_fails_once_takes_no_gift_away()
    {
        play.ExpectErrors();
        var service = Begin(Table(("A", 2), ("B", 5)));
        var counter = service.GetCounter("P")!;
        shelf.First = static () => throw new InvalidOperationException("the shelf is locked");
        counter.Value = 2;
        Assert.False(service.HasEarnedRewards);
        shelf.First = null;
        counter.Value = 3;
        service.GetReward("A")!.Claimed += static _ => throw new InvalidOperationException("nobody home");
        service.ClaimEarnedRewards();
        Assert.Equal((1, "AItem"), (counter.Value, Assert.Single(shelf.Claimed)));
    }

    [Fact]
    public void A_thing_that_cannot_be_kept_holds_up_no_other_one()
    {
        play.ExpectErrors();
        var table = Table(("A", 1), ("B", 1));
        shelf.First = static () => new Balloon { ID = "Balloon" };
        var service = Begin(table);
        service.GetCounter("P")!.Value = 2;
        var next = Begin(table);                             // as the next start would find it
        Assert.Equal(("B", "A"), (Assert.Single(next.EarnedRewardsToItems.Keys), next.GetNextReward(next.GetCounter("P")!, out _)?.ID));
        service.ClaimEarnedRewards();
        Assert.Equal(["Balloon", "BItem"], shelf.Claimed);
    }

    [Theory, InlineData("null"), InlineData("[]"), InlineData("""{"$id": "9", "$values": [{"$ref": "9"}]}""")]
    public void A_reward_whose_things_are_lost_is_earned_anew_and_the_others_stay(string lost)
    {
        var table = Table(("A", 1), ("B", 1));
        Begin(table).GetCounter("P")!.Value = 2;
        var items = JObject.Parse(Encoding.UTF8.GetString(Convert.FromBase64String(SaveManager.Instance.Load("EarnedItems", "")!)));
        items["A"] = JToken.Parse(lost);
        SaveManager.Instance.Save("EarnedItems", Convert.ToBase64String(Encoding.UTF8.GetBytes(items.ToString())));
        var service = Begin(table);
        Assert.Equal("A", service.GetNextReward(service.GetCounter("P")!, out _)?.ID);
        service.ClaimEarnedRewards();
        Assert.Equal(["BItem"], shelf.Claimed);
    }

    [Theory]
    [InlineData("no base of 64", """{"A": [{"$type": "System.IO.FileInfo, System"}]}""")]
    [InlineData("""{"$values": [{"ID": "A"}]}""", """{"A": null}""")]
    [InlineData("""{"$values": [1]}""", """{"$id": "1", "A": {"$ref": "1"}}""")]
    [InlineData("""{"$values": [{"$ref": "9"}]}""", """{"A": [5]}""")]
    [InlineData("""{"$values": [null]}""", "{}")]
    [InlineData("{}", "{}")]
    public void What_was_earned_and_cannot_be_read_counts_as_nothing(string queue, string items)
    {
        SaveManager.Instance.Save("EarnedRewardsQueue", queue[0] == '{' ? Convert.ToBase64String(Encoding.UTF8.GetBytes(queue)) : queue);
        SaveManager.Instance.Save("EarnedItems", Convert.ToBase64String(Encoding.UTF8.GetBytes(items)));
        var service = Begin(Table(("A", 2)));
        Assert.False(service.HasEarnedRewards);
        Assert.DoesNotContain(service.EarnedRewardsToItems, static earned => earned.Value.Count > 0);
        service.GetCounter("P")!.Value = 2;
        service.ClaimEarnedRewards();
        Assert.Equal(["AItem"], shelf.Claimed);
    }

    [Fact]
    public void Rewards_for_no_points_are_passed_over_and_a_late_table_still_counts()
    {
        var service = Begin();
        Assert.Equal(0, service.GetCounter("P")!.Threshold);
        service.GetCounter("P")!.Value = 6;
        configuration.LoadFromJsonString(Table(("CupcakeReward", 0), ("A", -3), ("B", 4), ("C", 9)));
        Assert.Equal(4, service.GetCounter("P")!.Threshold);
        service.GetCounter("P")!.Value++;
        Assert.Equal("6 +B 3 3", Heard);
    }

    [Theory]
    [InlineData("\"A\"", "\"a\"", "document \"Rewards\": there is no reward \"a\" (is \"A\" meant?); the entry is ignored")]
    [InlineData("\"T\"", "\"t\"", "document \"Rewards\" has no table \"T\", so the points of \"P\" earn nothing")]
    public void A_name_that_is_misspelt_in_the_document_is_told(string right, string wrong, string told)
    {
        Begin(Table(("A", 2)).Replace(right, wrong)).GetCounter("P")!.Value++;
        Assert.Contains(told, play.LogLines);
    }

    /// <summary>Otherwise the bar would be full, and nothing come.</summary>
    [Fact]
    public void A_document_that_asks_for_more_counts_at_once_for_who_has_enough_by_the_old_one()
    {
        var counter = Begin(Table(("A", 5))).GetCounter("P")!;
        configuration.LoadFromJsonString(Table(("A", 10)));
        counter.Value = 5;
        Assert.Equal(("5", 10), (Heard, counter.Threshold));
    }
}
