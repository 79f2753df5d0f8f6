using Kestry.Vellox.Errands;

namespace Kestry.Vellox.Tests;

public sealed class ErrandTests
{
    [Fact]
    public void Errand_set_is_completed_when_all_of_its_errands_are()
    {
        using var play = new Play();
        var fetch = Objects.New("Fetch").Add<ErrandBehaviour>();
        var carry = new Errand();
        var set = new ErrandSet();
        set.Add(fetch);
        set.Add(fetch);
        set.Add(carry);
        int completed = 0;
        set.Completed += _ => completed++;
        Assert.Equal((2, false), (set.Count, fetch.Object.ActiveSelf));

        set.Activate();
        Assert.True(fetch.Object.ActiveSelf && fetch.IsActive && carry.IsActive);
        carry.Complete();
        Assert.Equal((0, true), (completed, fetch.IsActive));
        fetch.Complete();
        Assert.Equal((1, false, false), (completed, set.IsActive, fetch.Object.ActiveSelf));
        set.Activate();
        Assert.False(carry.IsCompleted);

        set.Completed += static errand => errand.Activate();  // a handler may activate the set again
        carry.Complete();
        fetch.Complete();
        Assert.True(set.IsActive && carry.IsActive && fetch.Object.ActiveSelf);

        Objects.Destroy(fetch.Object);                       // destroyed errands are ignored
        play.Step();
        carry.Complete();
        Assert.True(set.IsActive && carry.IsActive);
    }

    [Fact]
    public void Activating_an_errand_activates_its_object()
    {
        using var play = new Play();
        var hidden = Objects.New("Hidden");
        hidden.SetActive(false);
        var errand = hidden.Add<ErrandBehaviour>();
        int activations = 0;
        errand.Activated += _ => activations++;
        errand.Activate();
        Assert.Equal((true, 1), (hidden.ActiveSelf, activations));
        errand.Complete();
        Assert.False(hidden.ActiveSelf);
    }

    [Fact]
    public void ErrandActivity_can_be_restarted_by_its_completion_handler()
    {
        using var play = new Play();
        play.Load("Errands");
        var ducks = Resources.Load<ErrandActivityAsset>("Errands/FindTheDucks")!;
        Resources.Load<ErrandEvent>("Errands/DucksFound")!.Invoked += _ => ducks.Activate();
        ducks.Activate();
        for (int round = 0; round < 2; round++)
        {
            play.StepUntil(static () => Objects.FindActive<ErrandBehaviour>().Length == 5, seconds: 1);
            foreach (var errand in Objects.FindActive<ErrandBehaviour>())
                if (errand is not ErrandDecoy) errand.Complete();
        }
    }

    [Fact]
    public void Errands_appear_at_random_positions_until_all_are_completed()
    {
        using var play = new Play();
        play.Load("Errands");
        static ErrandBehaviour[] Shown() => [.. Objects.FindActive<ErrandBehaviour>()];
        static string Spots() => string.Join(' ', Shown().Select(static errand => errand.Transform.Parent!.Name));

        play.Tap("Gift");
        play.StepUntil(() => Shown().Length == 5, seconds: 1);
        var spots = Spots();
        Assert.Equal(5, spots.Split(' ').Distinct().Count());
        play.Tap("Gift");
        play.StepUntil(() => Shown().Length == 5 && Spots() != spots, seconds: 1);

        for (int left = 3; left > 0; left--)
        {
            Assert.Equal(2 + left, Shown().Length);
            play.Tap("Duck(Clone)");
            play.Step();
        }
        Assert.Empty(Shown());
        Assert.Contains("Done!", play.LogLines);

        foreach (var spot in (string[])["Spot1", "Spot2", "Spot3", "Spot4", "Spot5"]) Objects.Find(spot)!.SetActive(false);
        // Starts five errands, but only two spots are free: the other errands must not delay these two.
        play.Tap("Gift");
        play.StepUntil(() => Shown().Length == 2, seconds: 1);
    }

    private sealed class FakePayoff : IErrandPayoff
    {
        public event Action<IErrandPayoff>? Ended;
        public void Activate() { }
        public void End() => Ended?.Invoke(this);
    }

    private sealed class ErrandWithPayoff(IErrandPayoff payoff) : Errand
    {
        public override IErrandPayoff? Payoff => payoff;
    }

    [Fact]
    public void Errand_is_completed_when_its_payoff_has_ended()
    {
        var payoff = new FakePayoff();
        var errand = new ErrandWithPayoff(payoff);
        var events = new List<string>();
        errand.Completed += _ => events.Add("completed");
        errand.Deactivated += _ => events.Add("deactivated");
        errand.Activate();
        errand.Complete();
        Assert.True(errand is { IsActive: true, IsCompleted: false });
        payoff.End();
        Assert.Equal(["completed", "deactivated"], events);
    }
}
