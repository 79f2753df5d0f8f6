using Kestry.Vellox.WorldMap;

namespace Kestry.Vellox.Tests;

public sealed class MapAnimationTests
{
    [Fact]
    public void Map_marks_the_current_location_and_closed_locations_snore()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Brisa");
        play.StepFor(1.5f);
        play.Travel("Beach");
        play.OpenMap();
        var marker = Game.OnMap("Here").Transform;
        Assert.Equal("Beach", marker.Parent!.Name);
        Assert.Equal("Brisa", marker.FindBelow("Face")!.Get<Image>()!.Sprite!.Name);

        var closedLocations = Objects.FindActive<ClosedLocationAnimation>();
        int closedCount = Objects.FindActive<WorldMapButton>().Count(static button => !button.Enabled);
        Assert.Equal(closedCount, closedLocations.Count());
        float start = marker.LocalPosition.Y, highest = start;
        var snores = new HashSet<string>();
        for (int i = 0; i < 600; i++)
        {
            play.Step(delta: 1 / 30f);
            highest = Math.Max(highest, marker.Parent!.ToLocal(marker.VisualPosition).Y);
            foreach (var source in Objects.FindActive<AudioSource>())
                if (source.IsPlaying && source.Clip?.Name == "Snore") snores.Add(source.Clip.Name);
        }
        Assert.InRange(highest - start, 10, 30);
        Assert.Equal(closedLocations.Any(), snores.Count > 0);
    }
}
