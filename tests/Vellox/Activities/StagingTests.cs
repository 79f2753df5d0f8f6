using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Cutscenes;
using Kestry.Vellox.Skills;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Tests;

[Trait("Process", "3")]
public sealed class StagingTests : IDisposable
{
    private const float CharacterHeight = 1.25f, FaceHeight = 0.95f, ChestHeight = 0.5f;         // metres

    private readonly Play _play = new();
    private readonly List<string> _failures = [];

    public void Dispose() => _play.Dispose();

    public static TheoryData<string> Locations => Game.OutdoorLocations;

    private static ICharacter Character => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static KeepInSight Sight => Camera.Main!.Get<KeepInSight>()!;

    private void Enter(string location)
    {
        _play.StartIn(location, "Tansy");
        _play.StepFor(1);
        CharacterUtilities.SetCharacterControlsLocked(true, this, stopCharacter: true);         // as during a cutscene
    }

    /// <summary>Stages a conversation with an invisible NPC.</summary>
    private Staging Begin(Vector3 position)
    {
        Character.GetCachedComponent<ICharacterNavigator>()!.SetPosition(position - new Vector3(0, 0, 1.4f));
        _play.StepFor(2, 0.1f);                             // the camera follows, and props are loaded
        var partner = Objects.New("Partner");
        partner.Transform.Place(position, Maths.Rotation(180, Vector3.UnitY));
        var obstacle = partner.Add<NavigationObstacle>();
        (obstacle.Shape, obstacle.Radius, obstacle.Length) = (ObstacleShape.Capsule, 0.3f, 1.3f);
        _play.Step(2);
        var staging = Objects.Copy(Resources.Load<SceneObject>("Quests/Near")!).Get<Staging>()!;
        staging.Partner = partner.Transform;
        CoreServices.Get<ICameraService>()!.SwitchTo(staging.Get<VirtualCamera>()!);
        staging.Begin();
        _play.StepFor(3, 0.05f);
        return staging;
    }

    [Theory, MemberData(nameof(Locations))]
    public void Player_sees_the_faces_of_both_characters_at_each_quest_giver(string location)
    {
        Enter(location);
        foreach (var other in Objects.FindActive<SkillSpot>()) Objects.Destroy(other.Object);
        foreach (var other in Objects.FindActive<TrotlingProxy>()) Objects.Destroy(other.Object);
        Objects.FindActive<CloserLook>().Single().Enabled = false;
        foreach (var (_, spot) in QuestGivers.In(location))
        {
            var staging = Begin(spot);
            var partner = staging.Partner!;
            Check("player character", Character.SceneObject!.Transform, spot, staging);
            Check("quest giver", partner, spot, staging);
            staging.End();
            Assert.Empty(Sight.OtherTargets);
            Objects.Destroy(staging.Object);
            Objects.Destroy(partner.Object);
        }
        Assert.True(_failures.Count == 0, string.Join("\n", _failures));
    }

    private void Check(string name, Transform character, Vector3 spot, Staging staging)
    {
        var camera = Camera.Main!;
        Vector3 face = character.Position + new Vector3(0, FaceHeight, 0), onScreen = camera.WorldToViewport(face);
        float height = (onScreen.Y - camera.WorldToViewport(character.Position).Y) / FaceHeight * CharacterHeight;
        var toCamera = camera.Transform.Position - character.Position;
        float angle = Maths.Angle(character.Forward.WithY(0), toCamera.WithY(0));
        if (onScreen is not { X: > 0.1f and < 0.9f, Y: > 0.2f and < 0.8f }) Report($"is at {onScreen.XY():0.00} in the image");
        if (height is < 0.3f or > 0.6f) Report($"fills {height:P0} of the image height");
        if (angle > 80) Report($"faces {angle:0} degrees away from the camera");
        foreach (var point in (Vector3[])[face, character.Position + new Vector3(0, ChestHeight, 0)])
            foreach (var renderer in Renderer.All.OfType<MeshRenderer>())
            {
                if (!new Sightline(camera.Transform.Position, point).IsBlockedBy(renderer, out var at)) continue;
                if (renderer.Transform.IsChildOf(character) || Sight.IsCutAwayAt(renderer, at)) continue;
                Report($"is hidden by {renderer.Transform.Parent?.Name}/{renderer.Name}");
            }

        void Report(string problem) => _failures.Add($"{name} at {spot.X:0.0},{spot.Z:0.0} {problem}");
    }
}
