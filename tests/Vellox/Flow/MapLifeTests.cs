using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Tests;

public sealed class MapLifeTests
{
    [Fact]
    public void The_friend_hops_where_the_child_is_and_closed_places_sleep()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Brisa");
        play.StepFor(1.5f);
        play.Travel("Beach");
        play.OpenMap();
        var here = Game.OnMap("Here").Transform;
        Assert.Equal("Beach", here.Parent!.Name);
        Assert.Equal("Brisa", here.FindBelow("Face")!.Get<Image>()!.Sprite!.Name);

        var sleepers = Objects.FindActive<SleepingPlace>();
        Assert.Equal(Objects.FindActive<WorldMapButton>().Count(static place => !place.Enabled), sleepers.Count());
        float rest = here.LocalPosition.Y, highest = rest;
        var snores = new HashSet<string>();
        for (int i = 0; i < 600; i++)
        {
            play.Step(delta: 1 / 30f);
            highest = Math.Max(highest, here.Parent!.ToLocal(here.VisualPosition).Y);
            foreach (var source in Objects.FindActive<AudioSource>())
                if (source.IsPlaying && source.Clip?.Name == "Snore") snores.Add(source.Clip.Name);
        }
        Assert.InRange(highest - rest, 10, 30);
        Assert.Equal(sleepers.Any(), snores.Count > 0);
    }
}
