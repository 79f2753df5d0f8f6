using Kestry.Proxies.Probes;
using Kestry.Theatre;
using Kestry.Theatre.Tools;

namespace Kestry.Tests.Stages;

public sealed class StageToolsTests
{
    [Fact]
    public void Something_on_a_stage_is_found_by_its_tags_while_it_is_shown()
    {
        using var bay = new StageFixture();
        bay.Write("Models/Buoy.template.json", """{"name": "Buoy", "components": [{"type": "StageObject", "_tags": ["Pier", "Dunes"]}]}""");
        var buoy = Objects.Copy(Resources.Load<SceneObject>("Models/Buoy")!);
        buoy.SetActive(false);
        buoy.SetActive(true);
        Assert.Equal((1, 1), (BayTags.Pier.Count, BayTags.Dunes.Count));
        buoy.SetActive(false);
        Assert.Equal((0, 0), (BayTags.Pier.Count, BayTags.Dunes.Count));
    }

    [Theory, InlineData(true), InlineData(false)]
    public void Somebody_appears_once_the_place_around_is_there(bool hasProbe)
    {
        using var bay = new StageFixture();
        bay.Enter(BayTags.Dunes);
        Assert.False(bay.IsShown("Bench"));
        var somebody = Objects.New("Somebody").Transform;
        var spot = Objects.New("Spot").Transform;
        spot.Position = new(1, 2, 3);
        var probe = bay.Stage.Object.AllInChildren<ProxyCullingGroupProbe>(inactive: true)[0];
        probe.Transform.Position = Vector3.Zero;
        using var operation = new SpawnOperation();
        int completed = 0;
        operation.Completed += _ => completed++;
        if (hasProbe) operation.Add(probe);
        operation.Spawn(somebody, SpawnSettings.FromTransform(spot));
        Assert.Throws<InvalidOperationException>(() => operation.Spawn(somebody, default));
        bay.Play.StepUntil(() => completed > 0, seconds: 2);
        Assert.Equal(spot.Position, somebody.Position);
        bay.Play.Step(5);
        Assert.Equal(1, completed);

        operation.Add(probe);
        operation.Spawn(somebody, default);
        operation.Dispose();                                 // it is broken off
        bay.Play.Step(5);
        Assert.Equal(1, completed);
    }

    [Fact]
    public void What_stands_still_is_drawn_with_one_mesh_for_each_material()
    {
        using var play = new Play();
        var (wood, felt) = (new Material(), new Material());
        var tool = Objects.New("Town").Add<MeshCombineTool>();
        Piece(wood, 0, isStatic: true);
        Piece(wood, 2, isStatic: true);
        Piece(felt, 4, isStatic: true);
        var boat = Piece(wood, 6, isStatic: false);

        tool.CombineMeshesByMaterial();
        var drawn = tool.Object.AllInChildren<MeshRenderer>();
        Assert.Equal(3, drawn.Length);
        Assert.Contains(drawn, renderer => ReferenceEquals(renderer.Object, boat));
        var wooden = drawn.Single(renderer => renderer.SharedMaterial == wood && !ReferenceEquals(renderer.Object, boat));
        Assert.Equal([0, 1, 0, 2, 3, 2], wooden.DrawnMesh!.Vertices.Select(static vertex => vertex.X));
        tool.DestroyOldMeshObjects();
        Assert.Equal(4, tool.Object.AllInChildren<Transform>(inactive: true).Length);

        SceneObject Piece(Material material, float x, bool isStatic)
        {
            var made = Objects.New("Piece", tool.Transform);
            (made.IsStatic, made.Transform.Position) = (isStatic, new(x, 0, 0));
            made.Add<MeshFilter>().SharedMesh = new Mesh { Vertices = [default, Vector3.UnitX, Vector3.UnitY], Triangles = [0, 2, 1] };
            made.Add<MeshRenderer>().SharedMaterial = material;
            return made;
        }
    }
}
