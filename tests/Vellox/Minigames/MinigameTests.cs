using Kestry.Vellox.Minigames;

namespace Kestry.Vellox.Tests;

/// <summary>With two scenes that only tell what happens to them.</summary>
public sealed class MinigameTests
{
    private static readonly string[] bothPlayed = ["first begins", "first goes", "last begins", "last goes"];

    private readonly List<string> _told = [];
    private readonly Scene _first, _last;

    public MinigameTests() => (_first, _last) = (new("first", _told), new("last", _told));

    private sealed class Scene(string name, List<string> told) : MinigameStep
    {
        public override void StartStep()
        {
            told.Add($"{name} begins");
            base.StartStep();
        }

        public override void Unload()
        {
            told.Add($"{name} goes");
            base.Unload();
        }
    }

    private T PlayBoth<T>(T minigame) where T : Minigame
    {
        minigame.Steps.AddRange([_first, _last]);
        minigame.SceneUnloaded += _ => _told.Add("over");
        minigame.MinigameReturn += () => _told.Add("back");
        minigame.StepForward();
        _first.EndStep();
        _last.EndStep();
        return minigame;
    }

    /// <summary>The last scene hears twice that it goes.</summary>
    [Fact]
    public void One_that_manages_itself_leads_back_after_its_last_scene()
    {
        PlayBoth(new SelfManagedMinigame());
        Assert.Equal([.. bothPlayed, "last goes", "over", "back"], _told);
    }

    [Fact]
    public void Any_other_is_over_when_somebody_says_so_and_its_scenes_can_come_again()
    {
        using var minigame = PlayBoth(new Minigame());
        Assert.Equal(bothPlayed, _told);
        minigame.Unload();
        Assert.Equal([.. bothPlayed, "last goes", "over"], _told);
        int loaded = 0;
        _last.Loaded += _ => loaded++;
        _last.Load();
        Assert.Equal(1, loaded);
    }
}
