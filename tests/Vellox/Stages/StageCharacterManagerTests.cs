using Kestry.Characters;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

public sealed class StageCharacterManagerTests
{
    [Fact]
    public void Stage_starts_with_the_last_character_and_places_new_ones_beside_it()
    {
        using var play = new Play();
        play.Start();
        var characters = CoreServices.Get<ICharactersService>()!;
        StageCharacterManager.LastSelectedCharacterId = "Coralie";

        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepUntil(() => characters.ActiveCharacter?.ID == "Coralie");
        Assert.InRange(Vector3.Distance(PositionOf("Coralie"), PositionOf("TownCenterSpawnPoint")), 0, 0.1f);
        // Looks at the camera.
        Assert.InRange(characters.ActiveCharacter!.SceneObject!.Transform.Forward.Z, -1, -0.7f);

        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        play.StepUntil(() => characters.ActiveCharacter?.ID == "Brisa");
        Assert.Equal(1.5f, Vector3.Distance(PositionOf("Brisa"), PositionOf("Coralie")), 0.2f);
        Assert.Equal(["Brisa"], GetPlayerCharacters());
        Assert.True(Objects.Find("SceneryProbe")!.Transform.IsChildOf(characters.ActiveCharacter!.SceneObject!.Transform));

        // With objects all around, a new character appears behind them instead of inside one.
        for (int i = 0; i < 6; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.PI / 3);
            var crate = Objects.New("Crate");
            crate.Transform.Position = PositionOf("Brisa") + new Vector3(cos, 0.5f, sin) * 1.5f;
            crate.Add<BoxCollider>();
        }
        play.Step();
        new Characters.CharacterActivator().ActivateCharacter("Garrow");
        play.StepUntil(() => characters.ActiveCharacter?.ID == "Garrow");
        // The exact distance depends on where the free ground ends.
        Assert.InRange(Vector3.Distance(PositionOf("Garrow"), PositionOf("Brisa")), 2.2f, 3.3f);
        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        play.StepUntil(() => characters.ActiveCharacter?.ID == "Brisa");

        // A cutscene that starts directly after a character change keeps its own camera.
        var cameras = CoreServices.Get<ICameraService>()!;
        var cutsceneCamera = Objects.New("Scene").Add<VirtualCamera>();
        cameras.InstantJumpCameraForCharacter(characters.ActiveCharacter!);
        cameras.SwitchTo(cutsceneCamera);
        play.StepFor(1.5f);
        Assert.Same(cutsceneCamera, cameras.GetActiveVirtualCamera());

        // Only the active character comes along to the next stage.
        play.Travel("Beach");
        Assert.Equal(["Brisa"], characters.AllCharacters.Select(character => character.ID));
        Assert.InRange(Vector3.Distance(PositionOf("Brisa"), PositionOf("BeachCenterSpawnPoint")), 0, 0.1f);

        Vector3 PositionOf(string name) =>
            (characters.GetCharacter(name)?.SceneObject ?? Objects.Find(name))!.Transform.Position;

        IEnumerable<string> GetPlayerCharacters() => characters.AllCharacters
            .Where(character => StageTags.PlayerCharacter.Contains(character.SceneObject!))
            .Select(character => character.ID);
    }

    [Fact]
    public void First_chosen_character_arrives_in_a_puff_of_wool_and_hops()
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        var characters = CoreServices.Get<ICharactersService>()!;
        Assert.True(IsInPuff());
        var animator = characters.ActiveCharacter!.GetCachedComponent<ICharacterAnimator>()!;
        play.StepUntil(() => animator.MainAnimator!.Current(0).Is("HappyDance"), seconds: 0.5f);

        play.OpenMap();
        play.TapOnMap("Beach");
        play.StepUntil(() => Game.ActiveStage is { Name: "Beach" } && characters.ActiveCharacter?.SceneObject is not null);
        Assert.False(IsInPuff());                            // the character has come along

        bool IsInPuff() => characters.ActiveCharacter!.GetCachedComponent<ParticleSystem>()!.IsAlive;
    }

    [Fact]
    public void Previous_character_does_not_move_when_another_one_is_chosen()
    {
        using var play = new Play();
        play.StartIn("Garden");
        play.Tap("Tansy");
        var characters = CoreServices.Get<ICharactersService>()!;
        play.StepUntil(() => characters.ActiveCharacter is not null);
        var previousCharacter = characters.ActiveCharacter!;
        var navigator = previousCharacter.GetCachedComponent<ICharacterNavigator>()!;
        navigator.Target!.SetPosition(previousCharacter.SceneObject!.Transform.Position + new Vector3(1.5f, 0, -1.5f));
        play.StepUntil(() => navigator.Agent is { HasPath: false });
        var oldPosition = previousCharacter.SceneObject.Transform.Position;
        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        play.StepUntil(() => characters.ActiveCharacter?.ID == "Brisa");
        play.StepFor(2);
        Assert.InRange(Vector3.Distance(previousCharacter.SceneObject.Transform.Position, oldPosition), 0, 0.1f);
    }

    [Fact]
    public void Character_that_appears_in_a_corner_can_leave_it()
    {
        using var play = new Play();
        play.StartIn("Garden");
        play.Tap("Tansy");
        var characters = CoreServices.Get<ICharactersService>()!;
        play.StepUntil(() => characters.ActiveCharacter is not null);
        foreach (var corner in (Vector3[])[new(-22, 0, -20.1f), new(-22.7f, 0, -18.8f)])
            foreach (var next in (string[])["Brisa", "Garrow", "Wrenna", "Coralie", "Tansy"])
            {
                var others = characters.AllCharacters.Where(character => character != characters.ActiveCharacter);
                foreach (var other in others.ToArray()) characters.Unload(other);
                Stages.Stage.SetCharacterPosition(characters.ActiveCharacter!, corner);
                new Characters.CharacterActivator().ActivateCharacter(next);
                play.StepUntil(() => characters.ActiveCharacter?.ID == next);
                play.Step(3);
                var navigator = characters.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
                Assert.True(navigator.SetDestination(Objects.Find("GardenCenterSpawnPoint")!.Transform.Position, false));
                Assert.Equal(PathStatus.Complete, navigator.Path!.Status);
            }
    }

    /// <summary>The picture used to jump from one character to the other.</summary>
    [Theory, InlineData(0.4f), InlineData(1.2f)]
    public void Camera_moves_smoothly_while_the_player_switches_to_and_fro(float secondsBetweenTaps)
    {
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        play.ChangeCharacter("Garrow");
        var friends = CoreServices.Get<ICharactersService>()!.AllCharacters.ToDictionary(
            static friend => friend.ID, static friend => friend.SceneObject!.Transform);
        friends["Tansy"].Object.Get<Navigator>()!.Warp(new(-0.5f, 0, -2.5f));
        friends["Garrow"].Object.Get<Navigator>()!.Warp(new(3.4f, 0, -2));
        play.StepFor(4);

        Vector3 before = Camera.Main!.Transform.Position, velocity = Vector3.Zero;
        foreach (var name in (string[])["Tansy", "Garrow", "Tansy"])
        {
            int frame = 0;
            for (double end = Clock.Time + secondsBetweenTaps; Clock.Time < end; frame++)
            {
                var chest = friends[name].Position + new Vector3(0, 0.6f, 0);
                if (frame == 0) play.Hand.Press(Camera.Main.WorldToScreen(chest).XY());
                else if (frame == 1) play.Hand.Lift();
                else play.Step();
                var change = (Camera.Main.Transform.Position - before) / Clock.Delta - velocity;
                (before, velocity) = (Camera.Main.Transform.Position, velocity + change);
                Assert.InRange(change.Length(), 0, 2);        // metres per second
            }
            Assert.Equal(name, CoreServices.Get<ICharactersService>()!.ActiveCharacter!.ID);
        }
    }
}
