using Kestry.Hotspots;

namespace Kestry.Tests.Stages;

public class HotspotTests
{
    private const string Scene = """
        {"objects": [
            {"name": "Road", "components": [{"type": "Hotspot", "_playerTag": "Child", ENTER, START}]},
            {"name": "Child", "position": [10, 0, 0], "components": [{"type": "GameObjectTags", "_tags": ["Child"]}]},
            {"name": "Friend", "position": [50, 0, 0], "components": [{"type": "GameObjectTags", "_tags": ["Child"]}]}
        ]}
        """;

    private const string Spheres = """ "_enterVolume": {"type": "SphereBoundingVolume", "_radius": 3}, "_startVolume": {"type": "SphereBoundingVolume", "_radius": 1} """;
    private const string Boxes = """ "_enterVolume": {"type": "BoxBoundingVolume", "_bounds": [0, 0, 0, 6, 2, 2]}, "_startVolume": {"type": "BoxBoundingVolume", "_bounds": [0, 0, 0, 2, 2, 2]} """;

    /// <summary>Each step contains the position of the player and the expected events.</summary>
    [Theory]
    [InlineData(Spheres, "3.1 | 3 entered | 1.1 | 1 started | 1.9 | 2.1 ended entered | 3.9 | 4.1 exited")]
    [InlineData(Spheres, "0 entered started | 30 ended entered exited")]
    [InlineData(Boxes, "3.1 | 3 entered | 1 started | 1.4 | 1.6 ended entered | 3.4 | 3.6 exited")]
    public void Hotspot_raises_events_when_the_player_enters_and_leaves_its_areas(string volumes, string steps)
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Road.scene.json", Scene.Replace("ENTER, START", volumes));
        using var play = new Play();
        play.Load("Road");
        var road = Objects.Find("Road")!.Get<Hotspot>()!;
        var events = new List<string>();
        road.Entered += () => events.Add("entered");
        road.Started += () => events.Add("started");
        road.Ended += () => events.Add("ended");
        road.Exited += () => events.Add("exited");

        foreach (var step in steps.Split(" | "))
        {
            Objects.Find("Child")!.Transform.Position = new(float.Parse(step.Split(' ')[0]), 0, 0);
            play.Step(4);
            Assert.Equal(step, string.Join(' ', events.Prepend(step.Split(' ')[0])));
            events.Clear();
        }
    }

    [Fact]
    public void Hotspot_ends_when_the_last_player_has_left()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Road.scene.json", Scene.Replace("ENTER, START", Spheres));
        using var play = new Play();
        play.Load("Road");
        int ended = 0;
        Objects.Find("Road")!.Get<Hotspot>()!.Ended += () => ended++;
        Objects.Find("Child")!.Transform.Position = Objects.Find("Friend")!.Transform.Position = Vector3.Zero;
        play.Step(4);
        Objects.Find("Child")!.Transform.Position = new(20, 0, 0);
        play.Step(4);
        Assert.Equal(0, ended);
        Objects.Find("Friend")!.Transform.Position = new(20, 0, 0);
        play.Step(4);
        Assert.Equal(1, ended);
    }

    [Fact]
    public void Exception_in_an_Ended_handler_does_not_affect_the_next_visit()
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Road.scene.json", Scene.Replace("ENTER, START", Spheres));
        using var play = new Play().ExpectErrors();
        play.Load("Road");
        var road = Objects.Find("Road")!.Get<Hotspot>()!;
        int started = 0;
        road.Started += () => started++;
        road.Ended += static () => throw new InvalidOperationException("not yet");
        foreach (float x in (float[])[0, 30, 0])
        {
            Objects.Find("Child")!.Transform.Position = new(x, 0, 0);
            play.Step(4);
        }
        Assert.Equal(2, started);
        Assert.Contains("not yet", Assert.Single(play.LogErrors));
    }

    [Theory]
    [InlineData("""{"type": "SphereBoundingVolume", "_radius": 1}""", """{"type": "SphereBoundingVolume", "_radius": 2}""", 2, 2)]
    [InlineData("""{"type": "BoxBoundingVolume", "_bounds": [0, 0, 0, 4, 6, 8]}""", """{"type": "SphereBoundingVolume", "_radius": 3}""", 5.385f, 2)]
    [InlineData("""{"type": "SphereBoundingVolume", "_radius": 3}""", """{"type": "BoxBoundingVolume", "_bounds": [0, 0, 0, 0, 0, 0]}""", 3, 0)]
    public void RefreshBounds_makes_the_start_area_fit_into_the_enter_area(
        string enter, string start, float enterRange, float startRange)
    {
        using var folder = new TestContent();
        folder.Write("test/Scenes/Road.scene.json", Scene.Replace("ENTER, START", $"\"_enterVolume\": {enter}, \"_startVolume\": {start}"));
        using var play = new Play();
        play.Load("Road");
        var road = Objects.Find("Road")!.Get<Hotspot>()!;
        road.RefreshBounds();
        Assert.Equal(enterRange, road.EnterVolume.Range, 0.001f);
        Assert.Equal(startRange, road.StartVolume.Range, 0.001f);
        road.StartVolume.Range = 4;
        Assert.Equal(4, road.StartVolume.Range, 0.001f);
    }
}
