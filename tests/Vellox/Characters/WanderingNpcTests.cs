using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Tests;

/// <summary>NPCs that walk around in the town, and their behaviour towards the player character.</summary>
[Trait("Process", "4")]
public sealed class WanderingNpcTests : IDisposable
{
    private readonly Play _play = new();
    private readonly Navigator _tansy;
    private readonly WanderingNpc[] _npcs;

    public WanderingNpcTests()
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.StepFor(1.5f);
        var character = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
        _tansy = character.GetCachedComponent<ICharacterNavigator>()!.Agent!;
        _npcs = [.. Objects.FindActive<WanderingNpc>()];
    }

    public void Dispose() => _play.Dispose();

    [Fact]
    public void NPCs_walk_around_and_pause_in_between()
    {
        var starts = _npcs.Select(static npc => npc.Transform.Position).ToArray();
        var maxDistances = new float[_npcs.Length];
        int walking = 0, standing = 0;
        for (int i = 0; i < 120; i++)
        {
            _play.StepFor(0.5f);
            for (int k = 0; k < _npcs.Length; k++)
            {
                maxDistances[k] = Math.Max(maxDistances[k], Vector3.Distance(starts[k], _npcs[k].Transform.Position));
                if (_npcs[k].Get<Navigator>()!.Velocity == Vector3.Zero) standing++;
                else walking++;
            }
        }
        Assert.All(maxDistances, static distance => Assert.InRange(distance, 1.5f, 12));
        Assert.InRange(walking / (float)(walking + standing), 0.15f, 0.7f);
    }

    [Fact]
    public void NPCs_do_not_stand_in_characters_or_walls_for_long()
    {
        const float MaxSeconds = 4;                         // an NPC that steps aside may overlap others for a moment
        var crampedTime = new Dictionary<WanderingNpc, float>();
        for (int i = 0; i < 3000; i++)
        {
            _play.Step(1, 0.1f);
            foreach (var npc in _npcs)
            {
                var navigator = npc.Get<Navigator>()!;
                var position = npc.Transform.Position;
                var ahead = position + npc.Transform.Forward;
                bool isCramped = !navigator.HasPath && !navigator.HasSpaceAt(position, ahead);
                crampedTime[npc] = isCramped ? crampedTime.GetValueOrDefault(npc) + 0.1f : 0;
                Assert.InRange(crampedTime[npc], 0, MaxSeconds);
            }
        }
    }

    [Fact]
    public void NPC_that_turns_beside_an_obstacle_does_not_walk_to_and_fro()
    {
        _tansy.Warp(new(6, 0, 0));
        var walkStarts = _npcs.ToDictionary(static npc => npc, static _ => new List<int>());
        var wasWalking = new HashSet<WanderingNpc>();
        for (int second = 0; second < 60; second++)
            for (int i = 0; i < 60; i++)
            {
                _play.Step();
                foreach (var npc in _npcs)
                    if (!npc.Get<Navigator>()!.HasPath) wasWalking.Remove(npc);
                    else if (wasWalking.Add(npc)) walkStarts[npc].Add(second);
            }
        Assert.All(walkStarts.Values, static starts => Assert.All(starts, start =>
            Assert.InRange(starts.Count(other => other >= start && other < start + 10), 1, 3)));
    }

    [Fact]
    public void NPC_steps_out_of_the_player_characters_path()
    {
        foreach (var other in _npcs[1..]) other.Object.SetActive(false);
        var position = new Vector3(0.5f, 0, -0.5f);
        _npcs[0].Get<Navigator>()!.Warp(position);
        float duration = Cross(out float nearest);
        _npcs[0].Object.SetActive(false);
        Assert.InRange(duration, 0, Cross(out _) + 0.6f);
        Assert.InRange(nearest, 0.5f, 9);

        // Returns how many seconds the player character needs from one side of the square to the other.
        float Cross(out float nearest)
        {
            _tansy.Warp(new(-2.5f, 0, -2));
            _play.Step();
            _tansy.Destination = new(3, 0, 0.6f);
            (float seconds, nearest) = (0, 9);
            while (_tansy.HasPath && seconds < 8)
            {
                _play.Step();
                seconds += Clock.Delta;
                nearest = Math.Min(nearest, Vector3.Distance(_tansy.Transform.Position, _npcs[0].Transform.Position));
            }
            return seconds;
        }
    }

    [Fact]
    public void NPC_makes_room_with_a_small_step_without_turning_around()
    {
        const float MaxTurn = 45;                           // degrees; the NPC may look at the player character
        foreach (var other in _npcs[1..]) other.Object.SetActive(false);
        var (npc, position) = (_npcs[0].Transform, new Vector3(0.5f, 0, 0.05f));
        _npcs[0].Get<Navigator>()!.Warp(position);
        npc.Rotation = Maths.Rotation(200, Vector3.UnitY);
        var forward = npc.Forward;
        _tansy.Warp(new(-2.5f, 0, -2));
        _play.Step();
        _tansy.Destination = new(3, 0, 0.6f);
        while (_tansy.HasPath)
        {
            _play.Step();
            Assert.InRange(Maths.Angle(forward, npc.Forward), 0, MaxTurn);
        }
        Assert.InRange(Vector3.Distance(npc.Position, position), 0.1f, 0.6f);
        // Later, it walks forwards again.
        _play.StepUntil(() => _npcs[0].Get<Navigator>()!.Velocity.Length() > 0.7f, seconds: 30);
        Assert.InRange(Maths.Angle(npc.Forward, _npcs[0].Get<Navigator>()!.Velocity), 0, MaxTurn);
    }

    /// <summary>There is no space in any direction in these corners, so the NPC has to walk away.</summary>
    [Theory, InlineData(-4.5f, -8.4f), InlineData(4.5f, -7.8f)]
    public void NPC_leaves_a_corner_in_which_its_head_is_in_an_obstacle(float x, float z)
    {
        foreach (var other in _npcs[1..]) other.Object.SetActive(false);
        var (npc, navigator) = (_npcs[0].Transform, _npcs[0].Get<Navigator>()!);
        navigator.Warp(new(x, 0, z));
        Assert.False(HasSpace());
        float secondsWithSpace = 0;
        _play.StepUntil(() => (secondsWithSpace = HasSpace() ? secondsWithSpace + Clock.Delta : 0) > 1, seconds: 5);

        bool HasSpace() => navigator.HasSpaceAt(npc.Position, npc.Position + npc.Forward);
    }

    [Fact]
    public void Chatting_NPCs_make_room_for_the_player_character()
    {
        var destination = new Vector3(4.4f, 0, 3.2f);
        _npcs[0].Get<Navigator>()!.Warp(destination);
        _npcs[1].Get<Navigator>()!.Warp(new(4.2f, 0, 2.1f));
        _tansy.Warp(new(2, 0, 2));
        for (int tries = 0; Vector3.Distance(_tansy.Transform.Position, destination) > 0.3f; tries++)
        {
            Assert.InRange(tries, 0, 10);
            _tansy.Destination = destination;
            _play.StepFor(1);
        }
    }

    [Fact]
    public void NPC_does_not_stay_between_the_player_character_and_the_camera()
    {
        foreach (var other in _npcs[1..]) other.Object.SetActive(false);
        _tansy.Warp(new(-1, 0, -2.6f));
        _play.StepFor(2);                                   // until the camera has followed the player character
        _npcs[0].Get<Navigator>()!.Warp(new(-1.2f, 0, -4));
        _play.StepFor(7);
        var offset = _npcs[0].Transform.Position - _tansy.Transform.Position;
        Assert.True(Math.Abs(offset.X) > 0.9f || offset.Z > 0, $"stands {offset} from the player character");
    }

    [Fact]
    public void NPC_that_makes_room_does_not_step_in_front_of_the_camera()
    {
        foreach (var other in _npcs[1..]) other.Object.SetActive(false);
        _tansy.Warp(new(0.6f, 0, -2.6f));
        for (int attempt = 0; attempt < 5; attempt++)
        {
            _npcs[0].Get<Navigator>()!.Warp(_tansy.Transform.Position + new Vector3(-1.3f, 0, 0.1f));
            float hiddenSeconds = 0;
            for (int i = 0; i < 100; i++)
            {
                _play.Step(1, 0.1f);
                var offset = _npcs[0].Transform.Position - _tansy.Transform.Position;
                bool isHidden = offset.Z is < -0.4f and > -3 && Math.Abs(offset.X) < 0.55f;
                hiddenSeconds = isHidden ? hiddenSeconds + 0.1f : 0;
                Assert.InRange(hiddenSeconds, 0, 2);
            }
        }
    }

    [Fact]
    public void NPCs_stay_out_of_exclusion_zones()
    {
        _play.StepFor(15, 0.1f);                            // until all NPCs have left the zones
        int insideCount = 0, checkCount = 0;
        for (int i = 0; i < 60; i++)
        {
            _play.StepFor(1, 0.1f);
            foreach (var npc in _npcs)
            {
                checkCount++;
                if (NpcExclusionZone.At(npc.Transform.Position) is not null) insideCount++;
            }
        }
        Assert.InRange(insideCount, 0, checkCount / 50);
    }

    [Fact]
    public void NPC_does_not_enter_an_exclusion_zone_that_appears_on_its_path()
    {
        foreach (var other in _npcs[1..]) other.Object.SetActive(false);
        _tansy.Warp(new(-10, 0, 0));
        _play.Step();
        var (walker, zone) = (_npcs[0].Get<Navigator>()!, Objects.New("Speaker"));
        walker.Warp(new(-3, 0, -3));
        _play.Step();
        walker.Destination = new(3, 0, -3);
        _play.StepFor(0.5f);
        zone.Transform.Position = new(0.5f, 0, -3);
        zone.Add<NpcExclusionZone>().Radius = 1.5f;
        float nearest = 10;
        for (int i = 0; i < 60; i++)
        {
            _play.StepFor(0.1f);
            nearest = Math.Min(nearest, Vector3.Distance(walker.Transform.Position, zone.Transform.Position));
        }
        Assert.InRange(nearest, 1.4f, 3);
    }

    [Fact]
    public void Crates_do_not_move_when_characters_walk_around_them()
    {
        foreach (var other in _npcs[1..]) other.Object.SetActive(false);
        Transform crate = Objects.Find("SquareCrate2")!.Transform.Child(0), upperCrate = Objects.Find("SquareCrate1")!.Transform.Child(0);
        // Not exactly on top, as when children stack crates.
        upperCrate.Position = crate.Position + new Vector3(0.08f, 0.73f, 0.08f);
        _play.StepFor(1.5f);
        Vector3 position = crate.Position, upperPosition = upperCrate.Position;
        Walk(_tansy);
        _tansy.Warp(new(3, 0, -3));
        Walk(_npcs[0].Get<Navigator>()!);

        void Walk(Navigator navigator)
        {
            Vector3 offset = new(0.3f, 0, -1.5f);
            navigator.Warp(position + offset);
            _play.Step();
            for (int i = 0; i < 4; i++)
            {
                offset = -offset;
                navigator.Destination = position + offset;
                _play.StepUntil(() => !navigator.HasPath);
            }
            Assert.InRange(Vector3.Distance(crate.Position, position), 0, 0.01f);
            Assert.InRange(Vector3.Distance(upperCrate.Position, upperPosition), 0, 0.01f);
        }
    }

    /// <summary>
    /// If the player character comes very close, the NPC steps back, so that their heads do not overlap.
    /// </summary>
    [Theory, InlineData(-1.1f, 0.2f), InlineData(-0.4f, 1)]
    public void NPC_waits_for_an_approaching_player_character_but_not_forever(float x, float maxDistance)
    {
        var npc = _npcs[0];
        npc.Get<Navigator>()!.Warp(new(0.5f, 0, -0.5f));
        _tansy.Warp(new(-2.5f, 0, -2));
        _play.Step();
        _tansy.Destination = new(x, 0, -0.9f);
        _play.StepFor(4);
        var direction = _tansy.Transform.Position - npc.Transform.Position;
        Assert.InRange(Vector3.Distance(npc.Transform.Position, new(0.5f, 0, -0.5f)), 0, maxDistance);
        Assert.InRange(direction.Length(), 1.35f, 2.3f);
        Assert.InRange(Maths.Angle(npc.Transform.Forward, direction), 0, 15);
        // The NPC may chat with several others before it leaves.
        _play.StepUntil(
            () => Vector3.Distance(npc.Transform.Position, _tansy.Transform.Position) > 2.5f,
            seconds: 180,
            delta: 0.05f);
    }

    [Theory, InlineData(5), InlineData(14)]                 // the camera moves closer after 12 seconds: the test runs before and after this
    public void NPCs_in_the_town_allocate_nothing(float seconds)
    {
        _play.StepFor(seconds);
        Assert.InRange(Play.AllocatedBytes(() => _play.Step(2)), 0, 0);
    }
}
