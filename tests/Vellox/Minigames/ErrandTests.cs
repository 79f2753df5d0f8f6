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
    }
}
