using Kestry.Characters;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

/// <summary>
/// A finger leads the player character, and leaves the ground. The first child wants the character to go on, the others
/// want it to stay beside the finger, or out of an exit.
/// </summary>
[Trait("Process", "3")]
public sealed class LeadingTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private static Vector3 Position => CharacterUtilities.ActiveNavigator!.Agent!.Transform.Position;
    private static Vector2 ToScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();

    private static Vector3 ToGround(Vector2 point)
    {
        var ray = Camera.Main!.ScreenRay(point);
        return ray.Origin - ray.Direction * (ray.Origin.Y / ray.Direction.Y);
    }

    private void StartAt(string location, float x, float z)
    {
        _play.StartIn(location, "Tansy");
        // An animal that asks for another friend stops whoever passes by.
        foreach (var spot in Objects.FindActive<SkillSpot>()) Objects.Destroy(spot.Object);
        CharacterUtilities.ActiveNavigator!.SetPosition(new(x, 0, z));
        _play.StepFor(2);
    }

    /// <param name="toX">Where the finger rests, as fractions of the screen. There is no ground under it.</param>
    /// <param name="minDistance">How far the character has to get. It used to stop after half of this.</param>
    [Theory]
    [InlineData("Beach", -2.3f, 3.7f, 0.97f, 0.6f, 10), InlineData("Garden", 8.1f, 19, 0.03f, 0.76f, 10)]
    [InlineData("NimbrelHeights", -6.7f, 5.1f, 0.09f, 0.14f, 8), InlineData("SaltmereBay", 20, -17.1f, 0.97f, 0.59f, 7)]
    public void Finger_above_the_sea_or_the_clouds_leads_the_character_on(
        string location, float x, float z, float toX, float toY, float minDistance)
    {
        StartAt(location, x, z);
        var start = Position;
        LeadTo(toX, toY);
        _play.StepFor(5.5f);
        Assert.InRange(Vector3.Distance(start, Position), minDistance, 25);
    }

    /// <summary>The finger glides from the character to a place on the screen, and rests there.</summary>
    private void LeadTo(float toX, float toY)
    {
        var point = new Vector2(toX, toY) * Display.Main.RenderingSize;
        _play.Hand.Drag(Vector2.Lerp(ToScreen(Position), point, 0.2f), point, frames: 48);
    }

    /// <summary>The finger is on a tree, or on a shop with somebody in front of it.</summary>
    [Theory, InlineData(0, -4, 0.5f), InlineData(4.2f, 3.8f, 0.55f)]
    public void Finger_at_the_edge_of_the_screen_leads_the_character_on(float x, float z, float height)
    {
        StartAt("SaltmereBay", x, z);
        _play.Hand.Press(new Vector2(0.03f, height) * Display.Main.RenderingSize);
        _play.StepFor(11);
        Assert.InRange(Position.X, -25, -15);
    }

    /// <summary>A child who has only meant the shop lifts the finger when the character is there.</summary>
    [Fact]
    public void Character_waits_in_front_of_a_house_at_the_edge_of_the_screen()
    {
        StartAt("SaltmereBay", 4.2f, 3.8f);
        _play.Hand.Press(new Vector2(0.03f, 0.55f) * Display.Main.RenderingSize);
        _play.StepUntil(static () => !CharacterUtilities.ActiveNavigator!.Agent!.HasPath);
        _play.StepFor(0.8f);
        _play.Hand.Lift();
        _play.StepFor(1);
        Assert.InRange(Position.X, -1, 1);
    }

    /// <param name="obstacle">The character used to stop there, or to pace in front of it.</param>
    /// <param name="toX">Where the finger rests, as fractions of the screen.</param>
    [Theory]
    [InlineData("lobster pots", "Beach", -2.1f, 3.3f, 0.39f, 0.65f, 8)]
    [InlineData("flower bed", "Garden", 20.6f, -0.3f, 0.7f, 0.62f, 10)]
    [InlineData("bench", "NimbrelHeights", -7.3f, -4.6f, 0.91f, 0.8f, 15)]
    [InlineData("house", "SaltmereBay", -16.6f, 8.1f, 0.9f, 0.12f, 8)]
    [InlineData("hedge of the maze", "Garden", 1.4f, 14.5f, 0.42f, 0.05f, 6)]
    public void Resting_finger_leads_the_character_around_an_obstacle(
        string obstacle, string location, float x, float z, float toX, float toY, float minDistance)
    {
        StartAt(location, x, z);
        var start = Position;
        LeadTo(toX, toY);
        var heading = Vector3.Zero;
        int turns = 0;
        for (int i = 0; i < 28; i++)
        {
            var before = Position;
            _play.StepFor(0.25f);
            var step = Position - before;
            if (step.Length() < 0.3f) continue;
            if (Vector3.Dot(step.Normalized(), heading) < -0.3f) turns++;
            heading = step.Normalized();
        }
        float distance = Vector3.Distance(start, Position);
        Assert.True(distance > minDistance, $"stops at the {obstacle}, after {distance:0.0} m");
        Assert.True(turns < 2, $"turns {turns} times at the {obstacle}");
    }

    /// <summary>At the end of the jetty, and in a lane at the edge of the town.</summary>
    /// <param name="toX">Where the finger rests, as fractions of the screen. There is no ground under it.</param>
    [Theory, InlineData("Beach", -10.5f, 19.3f, 0.06f, 0.55f), InlineData("SaltmereBay", 0.7f, -20, 0.19f, 0.08f)]
    public void Character_that_cannot_get_nearer_to_the_finger_stands_still(
        string location, float x, float z, float toX, float toY)
    {
        StartAt(location, x, z);
        LeadTo(toX, toY);
        _play.StepFor(2);
        var body = CharacterUtilities.ActiveNavigator!.Agent!.Transform;
        float turned = 0;
        for (int frame = 0; frame < 180; frame++)
        {
            var forward = body.Forward;
            _play.Step();
            turned += Vector3.Distance(forward, body.Forward);
        }
        Assert.InRange(turned, 0, 0.5f);
    }

    [Theory, InlineData(-7, 13, 0.87f, 0.6f), InlineData(7, 13.5f, 0.15f, 0.6f)]
    public void Finger_beside_the_palace_leads_past_its_gate(float x, float z, float toX, float toY)
    {
        StartAt("SaltmereBay", x, z);
        LeadTo(toX, toY);
        for (int frame = 0; frame < 330; frame++)
        {
            _play.Step();
            Assert.Null(ExitGate.FindAt(Position));
        }
    }

    /// <summary>The ground on the other side is a little nearer to the finger, but the way there is long.</summary>
    [Fact]
    public void Resting_finger_does_not_send_the_character_on_a_long_detour()
    {
        StartAt("NimbrelHeights", 6.4f, 6.2f);
        var start = Position;
        LeadTo(0.04f, 0.71f);
        _play.StepFor(7);
        Assert.InRange(Vector3.Distance(start, Position), 0, 6);
    }

    /// <summary>A child puts a finger on a thing, and keeps it there although the view moves.</summary>
    /// <param name="height">Of the place that the child touches.</param>
    [Theory]
    [InlineData("toy shop", "SaltmereBay", 0, 0, 2.4f, 1.5f, 4.3f)]
    [InlineData("tea house behind a table", "SaltmereBay", -10, 0, -11.2f, 0.8f, 4.9f)]
    [InlineData("lantern, which reacts to taps", "SaltmereBay", -10, -5, -13.1f, 2.2f, -3)]
    [InlineData("door, which opens", "NimbrelHeights", 0, 0, 2.3f, 1, 3.4f)]
    [InlineData("large fountain", "Garden", 0, 8, -1.1f, 0.3f, 15)]
    [InlineData("greenhouse", "Garden", 10, 0, 16.5f, 1, 2.5f)]
    [InlineData("toad house, which fades", "Garden", -12, 10, -18.1f, 1.3f, 16.5f)]
    [InlineData("tree, which fades", "Garden", 12, 10, 10.9f, 2.3f, 13.8f)]
    public void Finger_that_stays_on_a_thing_leads_in_front_of_it(
        string thing, string location, float x, float z, float thingX, float height, float thingZ)
    {
        StartAt(location, x, z);
        var touched = new Vector3(thingX, height, thingZ);
        float walked = 0;
        for (int frame = 0; frame < 720; frame++)
        {
            var before = Position;
            _play.Hand.Move(ToScreen(touched));
            if (frame > 360) walked += Vector3.Distance(before, Position);
            Assert.True(Position.Z < thingZ + 0.5f, $"goes behind the {thing}");
        }
        Assert.InRange(walked, 0, 1);
        Assert.InRange(Vector3.Distance(Position, touched.WithY(0)), 0, 5);
    }

    /// <summary>The view follows the character, so the finger is soon above the ground behind the greenhouse.</summary>
    [Fact]
    public void Finger_that_rests_on_the_greenhouse_does_not_lead_past_it()
    {
        StartAt("Garden", 11.5f, 0);
        var point = ToScreen(new(16.5f, 1, 2.5f));
        for (int frame = 0; frame < 480; frame++) _play.Hand.Move(point);
        Assert.InRange(Position.Z, -3, 2.5f);
        Assert.InRange(Position.X, 12, 18);
    }

    [Fact]
    public void Finger_that_slides_from_one_house_to_the_next_leads_there()
    {
        StartAt("SaltmereBay", 0, 0);
        Vector3 bakery = new(-5.1f, 2.4f, 3.8f), shop = new(3.2f, 2.4f, 3.8f);
        for (int frame = 0; frame < 60; frame++) _play.Hand.Move(ToScreen(bakery));
        for (int frame = 0; frame < 60; frame++) _play.Hand.Move(ToScreen(Vector3.Lerp(bakery, shop, frame / 60f)));
        var end = ToScreen(shop);
        for (int frame = 0; frame < 360; frame++) _play.Hand.Move(end);
        Assert.InRange(Position.X, 1, 5.5f);
        Assert.InRange(Position.Z, 0, 3.8f);
    }

    /// <param name="scatter">Of the taps, in pixels. Small children don't hit the same point again.</param>
    [Theory, InlineData(-8, -5.1f, 2.4f, 3.8f, 8), InlineData(0, 2.4f, 1.5f, 4.3f, 24)]
    public void Quick_taps_on_a_house_lead_in_front_of_it(
        float x, float houseX, float height, float houseZ, float scatter)
    {
        StartAt("SaltmereBay", x, 0);
        var house = ToScreen(new(houseX, height, houseZ));
        for (int i = 0; i < 20; i++)
        {
            _play.Hand.Press(house + new Vector2(i % 3 - 1, i % 2) * scatter);
            _play.StepFor(0.1f);
            _play.Hand.Lift();
            _play.StepFor(0.35f);
        }
        _play.StepFor(3);
        Assert.InRange(Position.Z, 0, houseZ);
    }

    /// <summary>Two fingers "walk" over the screen, from the greenhouse over the lawn in front of it.</summary>
    [Fact]
    public void Quick_taps_that_move_on_from_a_house_lead_to_the_last_one()
    {
        StartAt("Garden", 13, 0);
        var point = ToScreen(new(16.5f, 0.6f, 2.5f));
        var step = (ToScreen(new(12, 0, -4)) - point).Normalized() * 0.06f * Display.Main.RenderingSize.Y;
        var goal = Vector3.Zero;
        for (int i = 0; i < 8; i++, point += step)
        {
            goal = ToGround(point);
            _play.Hand.Tap(point);
            _play.StepFor(0.2f);
        }
        _play.StepFor(5);
        Assert.InRange(Vector3.Distance(goal, Position), 0, 0.5f);
    }

    /// <summary>A child taps a house, and immediately afterwards the ground beside it.</summary>
    [Theory]
    [InlineData("Garden", -20.6f, -11.9f, -19.8f, 1.5f, -9.3f, -19.1f, -6.5f)]
    [InlineData("Beach", -11.4f, -4, -15, 1.75f, 3, -15.5f, 9.5f)]
    public void Second_tap_beside_a_house_leads_to_the_ground_there(
        string location, float x, float z, float houseX, float height, float houseZ, float groundX, float groundZ)
    {
        StartAt(location, x, z);
        _play.Hand.Tap(ToScreen(new(houseX, height, houseZ)));
        _play.StepFor(0.3f);
        var ground = new Vector3(groundX, 0, groundZ);
        _play.Hand.Tap(ToScreen(ground));
        _play.StepFor(7);
        Assert.InRange(Vector3.Distance(ground, Position), 0, 0.5f);
    }

    /// <summary>The friend is behind the greenhouse, which has faded.</summary>
    [Fact]
    public void Tap_on_the_ground_behind_a_faded_house_leads_there()
    {
        StartAt("Garden", 16.5f, 5.5f);
        _play.Hand.Tap(ToScreen(Position + new Vector3(1, 0, 0)));
        _play.StepFor(3);
        Assert.InRange(Position.Z, 4.5f, 6.5f);
    }

    /// <summary>
    /// Another child leads the character to the ground behind a house. On the way, the finger passes the house.
    /// </summary>
    /// <param name="start">Distance of the finger from the character at the start.</param>
    [Theory]
    [InlineData("SaltmereBay", 2.4f, 1.2f, 4.3f, 0), InlineData("SaltmereBay", 0, 0, 4.3f, 1)]
    [InlineData("NimbrelHeights", 2.3f, 1.8f, 3.4f, 0), InlineData("Garden", 16.5f, 0.6f, 2.5f, 0)]
    public void Finger_that_passes_a_house_leads_behind_it(
        string location, float x, float z, float houseZ, float start)
    {
        StartAt(location, x, z);
        var from = Position + new Vector3(0, start > 0 ? 0 : 0.5f, start);
        var behind = new Vector3(location == "SaltmereBay" ? 2.4f : x, 0, houseZ + 3);
        for (int frame = 0; frame < 480; frame++)
            _play.Hand.Move(Vector2.Lerp(ToScreen(from), ToScreen(behind), Math.Min(1, frame / 60f)));
        Assert.InRange(Position.Z, houseZ, houseZ + 8);
    }

    /// <summary>A finger has come over the ground to a house when another one, which leads, is lifted.</summary>
    [Fact]
    public void Finger_that_takes_over_above_a_house_leads_behind_it()
    {
        StartAt("Garden", 10, 0);
        var house = new Vector3(16.5f, 1, 2.5f);
        var touches = Input.Devices.Touches;
        var start = ToScreen(Position + new Vector3(3, 0, -0.5f));
        for (int frame = 0; frame < 70; frame++)
        {
            var leading = new Vector2(0.2f + 0.15f * Math.Min(1, frame / 20f), 0.2f);
            touches[0] = leading * Display.Main.RenderingSize + new Vector2(0, frame % 8);
            if (frame >= 30) touches[1] = Vector2.Lerp(start, ToScreen(house), (frame - 30) / 40f);
            _play.Step();
        }
        Input.Devices.EndTouch(0);
        for (int frame = 0; frame < 360; frame++)
        {
            touches[1] = ToScreen(house) + new Vector2(0, frame % 8);
            _play.Step();
        }
        Assert.InRange(Position.Z, house.Z, house.Z + 8);
    }

    /// <param name="z">The ground ends at 19.</param>
    [Theory, InlineData(18), InlineData(19.5f), InlineData(20.5f)]
    public void Character_stays_beside_a_finger_that_moves_along_the_edge_of_the_ground(float z)
    {
        StartAt("Garden", 8, 18);
        for (float x = 7; x > -4; x -= 2 / 60f)
        {
            var finger = new Vector3(x, 0, z);
            _play.Hand.Move(ToScreen(finger));
            Assert.InRange(Vector3.Distance(Position, finger), 0, 3.2f);
            Assert.InRange(CharacterUtilities.ActiveNavigator!.Agent!.Velocity.X, -4, 0.3f);
        }
    }

    /// <param name="toX">Where the finger moves at once, as fractions of the screen. There is no ground.</param>
    [Theory]
    [InlineData(18.6f, -11.2f, 15.4f, -11.2f, 0.8f, 0.94f), InlineData(0, 18, 0, 14.8f, 0.9f, 0.77f)]
    public void Finger_that_leaves_an_exit_at_once_does_not_lead_into_it(
        float exitX, float exitZ, float startX, float startZ, float toX, float toY)
    {
        StartAt("SaltmereBay", startX, startZ);
        var point = new Vector2(toX, toY) * Display.Main.RenderingSize;
        _play.Hand.Drag(ToScreen(new(exitX, 0, exitZ)), point, frames: 18);
        for (int frame = 0; frame < 240; frame++)
        {
            _play.Step();
            Assert.False(Game.IsCovered);
        }
    }

    /// <summary>
    /// The finger leads the character past the gate of the town, turns back before the garden, crosses the star of the
    /// flight show, or passes the foot of the cloud stairs.
    /// </summary>
    /// <param name="exitX">Where the finger moves over the exit.</param>
    /// <param name="rest">Seconds until the finger is lifted at the end.</param>
    [Theory]
    [InlineData("Beach", -21.3f, -7.5f, -22, -3.8f, -22.8f, -0.1f, 0.6f)]
    [InlineData("SaltmereBay", -16, 14.3f, -16, 19.4f, -16, 17.3f, 0)]
    [InlineData("SaltmereBay", -13.4f, -19.6f, -13.4f, -16.2f, -13.4f, -13.4f, 1)]
    [InlineData("SaltmereBay", 9.5f, 12.8f, 12.5f, 13.4f, 16, 13, 1)]
    public void Finger_that_moves_on_over_an_exit_does_not_lead_into_it(
        string location, float startX, float startZ, float exitX, float exitZ, float endX, float endZ, float rest)
    {
        StartAt(location, startX, startZ);
        Vector3 start = Position, exit = new(exitX, 0, exitZ), end = new(endX, 0, endZ);
        for (int frame = 0; frame <= 55; frame++) _play.Hand.Move(ToScreen(Vector3.Lerp(start, exit, frame / 55f)));
        float seconds = Vector3.Distance(exit, end) / 4;
        for (float time = 0; time <= seconds + rest; time += 1 / 60f)
            _play.Hand.Move(ToScreen(Vector3.Lerp(exit, end, Math.Min(1, time / seconds))));
        _play.Hand.Lift();
        for (int frame = 0; frame < 240; frame++)
        {
            _play.Step();
            Assert.False(Game.IsCovered);
        }
    }

    /// <summary>The view follows the character, so the finger is soon above the ground behind the exit.</summary>
    /// <param name="side">If not 0, the character comes from the side, from this many metres away.</param>
    /// <param name="isLifted">Whether the finger is lifted as soon as it is on the exit.</param>
    [Theory]
    [InlineData("beach", 18.6f, -11.2f, 0, false), InlineData("beach", 18.6f, -11.2f, 4.5f, false)]
    [InlineData("garden", -16, 19.4f, 0, false), InlineData("palace", 0, 18.2f, 0, false)]
    [InlineData("garden", -16, 21.4f, 0, false), InlineData("garden", -16, 21.4f, 0, true)] // the path behind the gate
    [InlineData("palace", 0, 20.2f, 0, false)]
    [InlineData("flight show", -13.4f, -16.2f, 0, false), InlineData("flight show", -13.4f, -16.2f, 0, true)]
    public void Finger_that_stops_on_an_exit_leads_into_it(
        string way, float exitX, float exitZ, float side, bool isLifted)
    {
        StartAt("SaltmereBay", exitX + side, side == 0 ? exitZ - 4 : exitZ);
        var exit = new Vector3(exitX, 0, exitZ);
        var start = Position + (exit - Position).Normalized();
        _play.Hand.Drag(ToScreen(start), ToScreen(exit), frames: 48);
        if (isLifted) _play.Hand.Lift();
        for (int frame = 0; frame < 300 && !Game.IsCovered; frame++) _play.Step();
        Assert.True(Game.IsCovered, $"the way to the {way} stays closed");
    }

    /// <summary>The ground behind the stairs can be reached, so the character used to walk there.</summary>
    /// <param name="isLifted">Whether the finger is lifted as soon as it is on the fifth step.</param>
    [Theory, InlineData(false), InlineData(true)]
    public void Finger_that_slides_onto_the_cloud_stairs_leads_up(bool isLifted)
    {
        StartAt("SaltmereBay", 12, 10.8f);
        _play.Hand.Drag(ToScreen(Position), ToScreen(new(14.2f, 1.6f, 15.4f)), frames: 48);
        if (isLifted) _play.Hand.Lift();
        for (int frame = 0; frame < 300 && !Game.IsCovered; frame++) _play.Step();
        Assert.True(Game.IsCovered);
    }

    /// <summary>The path behind the gate belongs to the exit, but not the lawns beside it.</summary>
    [Theory, InlineData(-21, 22), InlineData(-12, 22)]
    public void Finger_on_a_lawn_behind_the_hedge_does_not_lead_through_the_gate(float toX, float toZ)
    {
        StartAt("SaltmereBay", -16, 15.4f);
        _play.Hand.Drag(ToScreen(Position), ToScreen(new(toX, 0, toZ)), frames: 48);
        for (int frame = 0; frame < 300; frame++)
        {
            _play.Step();
            Assert.False(Game.IsCovered);
        }
    }

    /// <summary>Two exits are wider than the others: the way from the beach to the town, and the star.</summary>
    [Theory, InlineData("Beach", -19.6f, -6.8f, -20.9f, -4.8f), InlineData("SaltmereBay", -12, -19.8f, -12.4f, -15.8f)]
    public void Finger_that_stops_anywhere_on_a_wide_exit_leads_into_it(
        string location, float startX, float startZ, float endX, float endZ)
    {
        StartAt(location, startX, startZ);
        _play.Hand.Drag(ToScreen(Position), ToScreen(new(endX, 0, endZ)), frames: 48);
        for (int frame = 0; frame < 300 && !Game.IsCovered; frame++) _play.Step();
        Assert.True(Game.IsCovered);
    }

    /// <summary>A touch ends 0.1 s after the finger was lifted. The other hand may be faster.</summary>
    [Fact]
    public void Seat_receives_the_character_although_the_last_touch_on_the_ground_has_not_ended()
    {
        StartAt("SaltmereBay", 0.8f, -4.5f);
        var touches = Input.Devices.Touches;
        touches[0] = ToScreen(new(-2, 0, -6));
        _play.StepFor(1.2f);
        Input.Devices.EndTouch(0);
        _play.Step(4);
        touches[1] = ToScreen(new(3.2f, 0.6f, 0.1f));
        _play.StepFor(0.15f);
        Input.Devices.EndTouch(1);
        _play.StepFor(6);
        Assert.True(CharacterUtilities.ActiveNavigator!.IsOnAnchor);
    }

    /// <summary>The finger stops on the exit, and then trembles by 3 % of the screen's height.</summary>
    [Theory, InlineData("beach", 18.6f, -11.2f), InlineData("garden", -16, 19.4f), InlineData("palace", 0, 18.2f)]
    public void Finger_that_trembles_on_an_exit_leads_into_it(string way, float exitX, float exitZ)
    {
        StartAt("SaltmereBay", exitX, exitZ - 4);
        var exit = ToScreen(new(exitX, 0, exitZ));
        _play.Hand.Drag(ToScreen(Position + new Vector3(0, 0, 1)), exit, frames: 48);
        var tremble = new Vector2(0, 0.03f * Display.Main.RenderingSize.Y);
        for (int frame = 0; frame < 300 && !Game.IsCovered; frame++)
            _play.Hand.Move(exit + tremble * MathF.Sin(frame / 5f));
        Assert.True(Game.IsCovered, $"the way to the {way} stays closed");
    }

    [Fact]
    public void Finger_on_the_clouds_beside_the_bubble_machine_does_not_start_it()
    {
        StartAt("NimbrelHeights", 11.9f, 13);
        var ring = Objects.FindActive<BubbleMakerProximityHotspot>().Single().Transform.Position;
        _play.Hand.Press(ToScreen(ring + new Vector3(-1.3f, 0, 1.6f)));
        for (int frame = 0; frame < 300; frame++) _play.Hand.Move(ToScreen(ring + new Vector3(1.3f, 0, -2.25f)));
        Assert.Empty(Objects.FindActive<BubbleDisk>());
    }
}
