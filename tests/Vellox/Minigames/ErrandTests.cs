using Kestry.Vellox.Errands;

namespace Kestry.Vellox.Tests;

public sealed class ErrandTests
{
    [Fact]
    public void A_set_is_done_when_all_in_it_is_and_hides_what_was_to_be_done()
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

        set.Completed += static done => done.Activate();     // who hears of it may want it once more
        carry.Complete();
        fetch.Complete();
        Assert.True(set.IsActive && carry.IsActive && fetch.Object.ActiveSelf);

        Objects.Destroy(fetch.Object);                       // the others can still be done
        play.Step();
        carry.Complete();
        Assert.True(set.IsActive && carry.IsActive);
    }

    [Fact]
    public void What_was_made_out_of_sight_shows_when_it_is_to_be_done()
    {
        using var play = new Play();
        var hidden = Objects.New("Hidden");
        hidden.SetActive(false);
        var errand = hidden.Add<ErrandBehaviour>();
        int told = 0;
        errand.Activated += _ => told++;
        errand.Activate();
        Assert.Equal((true, 1), (hidden.ActiveSelf, told));
        errand.Complete();
        Assert.False(hidden.ActiveSelf);
    }

    [Fact]
    public void Who_hears_that_all_is_found_may_hide_it_anew()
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
    public void Whatever_is_to_be_found_lies_elsewhere_each_time_and_goes_with_the_decoys_when_it_is_found()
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
        play.Tap("Gift");                                    // what finds no spot keeps nobody waiting
        play.StepUntil(() => Shown().Length == 2, seconds: 1);
    }

    private sealed class Dance : IErrandPayoff
    {
        public event Action<IErrandPayoff>? Ended;
        public void Activate() { }
        public void End() => Ended?.Invoke(this);
    }

    private sealed class PaidErrand(IErrandPayoff payoff) : Errand
    {
        public override IErrandPayoff? Payoff => payoff;
    }

    [Fact]
    public void What_is_paid_for_is_done_when_it_is_paid()
    {
        var dance = new Dance();
        var errand = new PaidErrand(dance);
        var told = new List<string>();
        errand.Completed += _ => told.Add("completed");
        errand.Deactivated += _ => told.Add("over");
        errand.Activate();
        errand.Complete();
        Assert.True(errand is { IsActive: true, IsCompleted: false });
        dance.End();
        Assert.Equal(["completed", "over"], told);
    }
}
