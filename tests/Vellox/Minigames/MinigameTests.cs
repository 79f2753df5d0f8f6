using Kestry.Tagging;
using Kestry.Vellox.Minigames;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>Tests minigames with two steps, which only record their calls.</summary>
public sealed class MinigameTests
{
    private static readonly string[] s_bothSteps = ["first started", "first unloaded", "last started", "last unloaded"];

    private readonly List<string> _events = [];
    private readonly RecordingStep _first, _last;

    public MinigameTests() => (_first, _last) = (new("first", _events), new("last", _events));

    private sealed class RecordingStep(string name, List<string> events) : MinigameStep
    {
        public override void StartStep()
        {
            events.Add($"{name} started");
            base.StartStep();
        }

        public override void Unload()
        {
            events.Add($"{name} unloaded");
            base.Unload();
        }
    }

    private T PlayBoth<T>(T minigame) where T : Minigame
    {
        minigame.Steps.AddRange([_first, _last]);
        minigame.SceneUnloaded += _ => _events.Add("view unloaded");
        minigame.MinigameReturn += () => _events.Add("returned");
        minigame.StepForward();
        _first.EndStep();
        _last.EndStep();
        return minigame;
    }

    /// <summary>The last step is unloaded when it ends, and once more together with the minigame.</summary>
    [Fact]
    public void SelfManagedMinigame_raises_MinigameReturn_after_its_last_step()
    {
        PlayBoth(new SelfManagedMinigame());
        Assert.Equal([.. s_bothSteps, "last unloaded", "view unloaded", "returned"], _events);
    }

    [Fact]
    public void Minigame_stays_loaded_after_its_last_step_until_Unload()
    {
        using var minigame = PlayBoth(new Minigame());
        Assert.Equal(s_bothSteps, _events);
        minigame.Unload();
        Assert.Equal([.. s_bothSteps, "last unloaded", "view unloaded"], _events);
        int loaded = 0;
        _last.Loaded += _ => loaded++;
        _last.Load();
        Assert.Equal(1, loaded);
    }

    [Fact]
    public void Minigame_can_be_played_again_after_it_was_unloaded()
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
            play.EnterDirectly("SaltmereBay");
        }
        Assert.Equal(["first started", "first unloaded", "first started", "first unloaded"], _events);
    }

    [Fact]
    public void Minigame_without_a_location_can_be_created()
    {
        using var content = new TestContent();
        content.Write("room/Small.asset.json", """{"type": "FlightShowMinigameAsset"}""");
        using var play = new Play();
        Assert.NotNull(Resources.Load<MinigameAsset>("Small")!.Instantiate());
    }

    /// <summary>The asset of the minigame names an unknown location.</summary>
    [Fact]
    public void Hotspot_retries_a_broken_minigame_only_on_the_next_visit()
    {
        using var content = new TestContent();
        content.Write("room/Broken.asset.json", """{"type": "FlightShowMinigameAsset", "_locationID": "Nowhere"}""");
        content.Write("room/Way.template.json", """
            {"name": "Way", "components": [{"type": "MinigameHotspot", "_hotspot": "#", "_minigameAsset": "Broken"},
              {"type": "Hotspot", "_playerTag": "PlayerCharacter", "_startVolume": {"type": "SphereBoundingVolume", "_radius": 2}, "_enterVolume": {"type": "SphereBoundingVolume", "_radius": 3}}]}
            """);
        using var play = new Play().ExpectErrors();
        Objects.Copy(Resources.Load<SceneObject>("Way")!);
        var character = Objects.New("Friend");
        StageTags.PlayerCharacter.Add(character);
        for (int times = 1; times <= 2; times++)
        {
            character.Transform.Position = Vector3.Zero;
            play.StepFor(0.5f);
            Assert.Equal(times, play.LogErrors.Count);
            character.Transform.Position = new(9, 0, 0);
            play.StepFor(0.5f);
        }
    }

    [Fact]
    public void Unloaded_minigame_starts_no_further_step()
    {
        using var minigame = new Minigame();
        minigame.Steps.AddRange([_first, _last]);
        minigame.StepForward();
        minigame.Unload();
        _first.EndStep();
        Assert.Equal(["first started", "first unloaded"], _events);
    }

    private sealed class FailingStep(bool failsInStart) : MinigameStep
    {
        public override void Load()
        {
            if (!failsInStart) throw new InvalidOperationException("Load failed");
            base.Load();
        }

        public override void StartStep() => throw new InvalidOperationException("StartStep failed");
    }

    [Theory, InlineData(false), InlineData(true)]
    public void Step_that_fails_to_load_or_to_start_is_skipped(bool failsInStart)
    {
        using var play = new Play().ExpectErrors();
        var minigame = new SelfManagedMinigame();
        minigame.Steps.Add(new FailingStep(failsInStart));
        PlayBoth(minigame);
        Assert.Equal([.. s_bothSteps, "last unloaded", "view unloaded", "returned"], _events);
        Assert.Single(play.LogErrors);
    }
}
