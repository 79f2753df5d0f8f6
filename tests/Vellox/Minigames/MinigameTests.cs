using Kestry.Tagging;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Stages;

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

    [Fact]
    public void One_that_was_left_can_be_played_again()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        using var minigame = new Minigame { FlowActionKey = "PLAY_FLIGHT_SHOW", LocationID = "FlightShow" };
        minigame.Steps.AddRange([_first, _last]);
        int shown = 0;
        minigame.SceneLoaded += _ => shown++;
        for (int times = 1; times <= 2; times++)
        {
            minigame.Load();
            play.StepUntil(() => shown == times);
            minigame.StepForward();
            minigame.Unload();
            play.GoStraightTo("SaltmereBay");
        }
        Assert.Equal(["first begins", "first goes", "first begins", "first goes"], _told);
    }

    [Fact]
    public void One_that_has_no_place_on_the_map_can_be_played()
    {
        using var content = new TestContent();
        content.Write("room/Small.asset.json", """{"type": "FlightShowMinigameAsset"}""");
        using var play = new Play();
        Assert.NotNull(Resources.Load<MinigameAsset>("Small")!.Instantiate());
    }

    /// <summary>Its settings name a place that there isn't.</summary>
    [Fact]
    public void One_that_cannot_be_made_is_tried_once_for_each_time_that_somebody_comes()
    {
        using var content = new TestContent();
        content.Write("room/Broken.asset.json", """{"type": "FlightShowMinigameAsset", "_locationID": "Nowhere"}""");
        content.Write("room/Way.template.json", """
            {"name": "Way", "components": [{"type": "MinigameHotspot", "_hotspot": "#", "_minigameAsset": "Broken"},
              {"type": "Hotspot", "_playerTag": "PlayerCharacter", "_startVolume": {"type": "SphereBoundingVolume", "_radius": 2}, "_enterVolume": {"type": "SphereBoundingVolume", "_radius": 3}}]}
            """);
        using var play = new Play().ExpectErrors();
        Objects.Copy(Resources.Load<SceneObject>("Way")!);
        var friend = Objects.New("Friend");
        StageTags.PlayerCharacter.Add(friend);
        for (int times = 1; times <= 2; times++)
        {
            friend.Transform.Position = Vector3.Zero;
            play.StepFor(0.5f);
            Assert.Equal(times, play.LogErrors.Count);
            friend.Transform.Position = new(9, 0, 0);
            play.StepFor(0.5f);
        }
    }

    [Fact]
    public void After_one_that_was_left_in_the_middle_nothing_more_begins()
    {
        using var minigame = new Minigame();
        minigame.Steps.AddRange([_first, _last]);
        minigame.StepForward();
        minigame.Unload();
        _first.EndStep();
        Assert.Equal(["first begins", "first goes"], _told);
    }

    private sealed class Broken(bool isWhenLoaded) : MinigameStep
    {
        public override void Load()
        {
            if (!isWhenLoaded) throw new InvalidOperationException("cannot load");
            base.Load();
        }

        public override void StartStep() => throw new InvalidOperationException("cannot begin");
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Nobody_stays_before_a_scene_that_cannot_begin(bool isWhenLoaded)
    {
        using var play = new Play().ExpectErrors();
        var minigame = new SelfManagedMinigame();
        minigame.Steps.Add(new Broken(isWhenLoaded));
        PlayBoth(minigame);
        Assert.Equal([.. bothPlayed, "last goes", "over", "back"], _told);
        Assert.Single(play.LogErrors);
    }
}
