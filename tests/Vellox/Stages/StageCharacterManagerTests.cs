using Kestry.Characters;
using Kestry.Core;
using Kestry.Tagging;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

public sealed class StageCharacterManagerTests
{
    [Fact]
    public void The_child_arrives_with_the_friend_played_last_and_others_appear_beside_them()
    {
        using var play = new Play();
        play.Start();
        var friends = CoreServices.Get<ICharactersService>()!;
        StageCharacterManager.LastSelectedCharacterId = "Coralie";

        play.Tap("Play");
        play.Arrive("SaltmereBay");
        play.StepUntil(() => friends.ActiveCharacter?.ID == "Coralie");
        Assert.InRange(Vector3.Distance(At("Coralie"), At("TownCenterSpawnPoint")), 0, 0.1f);
        Assert.InRange(friends.ActiveCharacter!.SceneObject!.Transform.Forward.Z, -1, -0.7f);      // towards the child

        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        play.StepUntil(() => friends.ActiveCharacter?.ID == "Brisa");
        Assert.Equal(1.5f, Vector3.Distance(At("Brisa"), At("Coralie")), 0.2f);
        Assert.Equal(["Brisa"], Players());
        Assert.True(Objects.Find("SceneryProbe")!.Transform.IsChildOf(friends.ActiveCharacter!.SceneObject!.Transform));

        // Things stand all around: somebody new appears behind them, not in one.
        for (int i = 0; i < 6; i++)
        {
            var (sin, cos) = MathF.SinCos(i * MathF.PI / 3);
            var crate = Objects.New("Crate");
            crate.Transform.Position = At("Brisa") + new Vector3(cos, 0.5f, sin) * 1.5f;
            crate.Add<BoxCollider>();
        }
        play.Step();
        new Characters.CharacterActivator().ActivateCharacter("Garrow");
        play.StepUntil(() => friends.ActiveCharacter?.ID == "Garrow");
        Assert.InRange(Vector3.Distance(At("Garrow"), At("Brisa")), 2.2f, 3.3f);          // the free ground may end sooner
        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        play.StepUntil(() => friends.ActiveCharacter?.ID == "Brisa");

        // A scene that begins at once keeps its own picture.
        var cameras = CoreServices.Get<ICameraService>()!;
        var scene = Objects.New("Scene").Add<VirtualCamera>();
        cameras.InstantJumpCameraForCharacter(friends.ActiveCharacter!);
        cameras.SwitchTo(scene);
        play.StepFor(1.5f);
        Assert.Same(scene, cameras.GetActiveVirtualCamera());

        // The others stay behind.
        play.Travel("Beach");
        Assert.Equal(["Brisa"], friends.AllCharacters.Select(character => character.ID));
        Assert.InRange(Vector3.Distance(At("Brisa"), At("BeachCenterSpawnPoint")), 0, 0.1f);

        Vector3 At(string name) => (friends.GetCharacter(name)?.SceneObject ?? Objects.Find(name))!.Transform.Position;
        IEnumerable<string> Players() => friends.AllCharacters.Where(friend => StageTags.PlayerCharacter.Contains(friend.SceneObject!)).Select(friend => friend.ID);
    }

    [Fact]
    public void Who_has_walked_to_a_place_stays_there_when_another_one_is_chosen()
    {
        using var play = new Play();
        play.StartIn("Garden");
        play.Tap("Tansy");
        var friends = CoreServices.Get<ICharactersService>()!;
        play.StepUntil(() => friends.ActiveCharacter is not null);
        var before = friends.ActiveCharacter!;
        var legs = before.GetCachedComponent<ICharacterNavigator>()!;
        legs.Target!.SetPosition(before.SceneObject!.Transform.Position + new Vector3(1.5f, 0, -1.5f));
        play.StepUntil(() => legs.Agent is { HasPath: false });
        var stood = before.SceneObject.Transform.Position;
        new Characters.CharacterActivator().ActivateCharacter("Brisa");
        play.StepUntil(() => friends.ActiveCharacter?.ID == "Brisa");
        play.StepFor(2);
        Assert.InRange(Vector3.Distance(before.SceneObject.Transform.Position, stood), 0, 0.1f);
    }

    [Fact]
    public void Who_is_called_into_a_corner_finds_her_way_out()
    {
        using var play = new Play();
        play.StartIn("Garden");
        play.Tap("Tansy");
        var friends = CoreServices.Get<ICharactersService>()!;
        play.StepUntil(() => friends.ActiveCharacter is not null);
        foreach (var corner in (Vector3[])[new(-22, 0, -20.1f), new(-22.7f, 0, -18.8f)])
            foreach (var next in (string[])["Brisa", "Garrow", "Wrenna", "Coralie", "Tansy"])
            {
                foreach (var other in friends.AllCharacters.Where(friend => friend != friends.ActiveCharacter).ToArray()) friends.Unload(other);
                Stages.Stage.SetCharacterPosition(friends.ActiveCharacter!, corner);
                new Characters.CharacterActivator().ActivateCharacter(next);
                play.StepUntil(() => friends.ActiveCharacter?.ID == next);
                play.Step(3);
                var navigator = friends.ActiveCharacter!.GetCachedComponent<ICharacterNavigator>()!;
                Assert.True(navigator.SetDestination(Objects.Find("GardenCenterSpawnPoint")!.Transform.Position, false));
                Assert.Equal(PathStatus.Complete, navigator.Path!.Status);
            }
    }
}
