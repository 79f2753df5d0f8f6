namespace Playthrough.Tests;

/// <summary>A child plays with what stands about in the town, and finds it again the next day.</summary>
public sealed class ThingsTests : IDisposable
{
    private readonly string player = PlayedProgram.NewPlayer();

    public void Dispose() => Directory.Delete(player, true);

    [Fact]
    public void Things_roll_are_piled_up_and_stay_where_they_were_put()
    {
        Vector3 below = default, above = default;
        using (var play = new PlayedProgram(player))
        {
            play.GoOutWith("Tansy");
            var ball = play.Place("SquareBall");
            play.Walk("SquareBall", near: 0.2);
            Assert.True(Vector3.Distance(play.Place("SquareBall"), ball) > 0.3f, "the ball did not roll");

            play.Put("SquareCrate3", onto: "SquareBench");   // where it has no room: it comes down beside
            // While the picture still moves along with the friend it may land beside: then it is put there again.
            play.Await(() =>
            {
                play.Put("SquareCrate1", onto: "SquareCrate2");
                (below, above) = (play.Place("SquareCrate2"), play.Place("SquareCrate1"));
                // Either may have been tipped over: then it lies half as high.
                return above.Y - below.Y > 0.3f && Vector3.Distance(above with { Y = 0 }, below with { Y = 0 }) < 0.5f;
            }, "the crates do not stand on each other");
            play.Keep("pile");
            var (beside, bench) = (play.Place("SquareCrate3"), play.Place("SquareBench"));
            Assert.True(Vector3.Distance(beside with { Y = 0 }, bench with { Y = 0 }) > 0.45f, $"the crate lies at {beside}, on the bench at {bench}");

            play.StepTowards("SquareCrate2");                // she may stand before the bench, and a finger there would mean her
            play.TapUntil("SquareBench", () => play.Last("seat") == "taken");
            play.Keep("seated");
            play.StepTowards("BarrelCoral1");
            Assert.Equal("left", play.Last("seat"));

            play.Take("BarrelCoral1");
            play.LoseScreen();
        }
        using (var play = new PlayedProgram(player))
        {
            play.GoOutWith("Tansy");
            AssertAt(below, play, "SquareCrate2");
            AssertAt(above, play, "SquareCrate1");
            Assert.InRange(play.Place("BarrelCoral1").Y, -0.1f, 0.15f);

            play.Travel("Beach");
            var skittle = play.Place("Skittle1");
            play.Visit("Skittle1", near: 0.15, "Beach", otherPlace: "SaltmereBay");
            Assert.True(Vector3.Distance(play.Place("Skittle1"), skittle) > 0.1f, "the skittle stands as before");
            play.Keep("skittles");
            play.CheckForErrors();
        }
    }

    private static void AssertAt(Vector3 place, PlayedProgram play, string name) =>
        Assert.True(Vector3.Distance(place, play.Place(name)) < 0.15f, $"{name} lies at {play.Place(name)} and not at {place}");
}
