using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Activities.Gather;
using Kestry.Vellox.Activities.TreasureHunt;
using Kestry.Vellox.Minigames.Cupcakes;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Skills;
using Kestry.Vellox.TansySkill;

namespace Kestry.Vellox.Tests;

/// <summary>A child taps on a thing to get it.</summary>
/// <remarks>Most of these things hover, so the ground below the finger is behind them.</remarks>
[Trait("Process", "3")]
public sealed class CollectibleTests : IDisposable
{
    private static readonly Vector3 s_spot = new(0, 0, -2.5f);
    /// <summary>Where the character stands: beside the item, behind it, and between it and the camera.</summary>
    private static readonly Vector3[] s_standpoints = [new(2.2f, 0, 0.3f), new(0.3f, 0, 1.9f), new(-0.4f, 0, -1.7f)];
    /// <summary>The touched parts of the item, from -1 to 1: its middle, top, bottom and sides.</summary>
    private static readonly Vector2[] s_parts = [new(0, 0), new(0, 0.8f), new(0, -0.8f), new(-0.7f, 0), new(0.7f, 0)];

    private readonly Play _play = new();

    public CollectibleTests()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.StepFor(2);
        CoreServices.Get<IShimmerService>()!.RevealGroundShimmer(false);
        foreach (var npc in Objects.FindActive<Trotlings.Proxies.TrotlingProxy>()) Objects.Destroy(npc.Object);
        foreach (var spot in Objects.FindActive<SkillSpot>()) Objects.Destroy(spot.Object);
        PathTags.FollowPathActivator.Add(Character.SceneObject!);
    }

    public void Dispose() => _play.Dispose();

    private static ICharacter Character => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;

    public static TheoryData<string> Items =>
    [
        "Cupcakes/Bubbles", "Cupcakes/Petals", "Cupcakes/Stars",
        "Skills/Hoofprints/FlowerPotEnd", "Skills/Hoofprints/SeaJugEnd", "Skills/Hoofprints/StarBowlEnd",
        .. NamesIn("Quests/Gathered"), .. NamesIn("Quests/Lost")
    ];

    private static IEnumerable<string> NamesIn(string folder) =>
        Resources.LoadAll<SceneObject>(folder).Select(item => $"{folder}/{item.Name}").Where(Resources.Exists);

    [Theory, MemberData(nameof(Items))]
    public void Tap_on_any_part_of_an_item_leads_the_character_to_it(string template)
    {
        var missed = new List<string>();
        foreach (var part in s_parts)
            foreach (var standpoint in s_standpoints)
                if (!IsCollectedAfterTap(template, part, standpoint))
                    missed.Add($"part {part}, character at {standpoint}");
        Assert.True(missed.Count == 0, $"{missed.Count} of {s_parts.Length * s_standpoints.Length}:\n{string.Join("\n", missed)}");
    }

    /// <summary>
    /// Tall scenery fades when it hides the character, but the narrator asks the player to get the vase.
    /// </summary>
    [Fact]
    public void Vase_stays_visible_when_it_hides_the_character()
    {
        var vase = Objects.Copy(Resources.Load<SceneObject>("Skills/Hoofprints/SeaJugEnd")!, s_spot, Quaternion.Identity);
        _play.StepFor(2, 0.05f);
        var body = vase.Transform.Find("Piece")!.Object.Get<Renderer>()!;
        for (float x = -0.4f; x <= 0.4f; x += 0.2f)
        {
            Character.GetCachedComponent<ICharacterNavigator>()!.SetPosition(s_spot + new Vector3(x, 0, 1.2f));
            for (int i = 0; i < 20; i++)
            {
                _play.Step();
                Assert.Equal(1, Camera.Main!.Get<KeepInSight>()!.VisibilityOf(body).Opacity);
            }
        }
    }

    private bool IsCollectedAfterTap(string template, Vector2 part, Vector3 standpoint)
    {
        Character.GetCachedComponent<ICharacterNavigator>()!.SetPosition(s_spot + standpoint);
        var item = Objects.Copy(Resources.Load<SceneObject>(template)!, s_spot, Quaternion.Identity);
        bool isCollected = false;
        Watch(item, () => isCollected = true);
        item.SetActive(true);
        _play.StepFor(2, 0.05f);                            // the camera follows
        if (isCollected) Assert.Fail($"collected without a tap from {standpoint}");
        _play.Hand.Tap(PointOf(item, part));
        _play.StepFor(3, 0.05f);
        Objects.Destroy(item);
        _play.StepFor(1, 0.05f);
        return isCollected;
    }

    private static void Watch(SceneObject item, Action collected)
    {
        if (item.Get<GatherItemController>() is { } gathered) gathered.OnItemPickedUp += _ => collected();
        else if (item.Get<CupcakeController>() is { } cupcake) cupcake.OnItemPickedUp += collected;
        else if (item.Get<VaseCheckpoint>() is { } vase) vase.Touched += collected;
        else if (item.Get<TreasureItemController>() is { } lost)
        {
            lost.MakeActivate(true);
            lost.OnItemPickedUp += collected;
        }
    }

    private static Vector2 PointOf(SceneObject item, Vector2 part)
    {
        var boxes = item.AllInChildren<MeshRenderer>().Select(static renderer => renderer.WorldBounds);
        var bounds = boxes.Aggregate(Enclose);
        var offset = new Vector3(part.X * bounds.Size.X / 2, part.Y * bounds.Size.Y / 2, 0);
        return Camera.Main!.WorldToScreen(bounds.Center + offset).XY();

        static Box Enclose(Box a, Box b) => Box.Between(Vector3.Min(a.Min, b.Min), Vector3.Max(a.Max, b.Max));
    }
}
