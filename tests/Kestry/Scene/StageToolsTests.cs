using Kestry.Proxies.Probes;
using Kestry.Theatre;
using Kestry.Theatre.Tools;

namespace Kestry.Tests.Stages;

public sealed class StageToolsTests
{
    [Fact]
    public void Stage_object_can_be_found_by_its_tags_while_it_is_active()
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
    public void Spawn_operation_places_its_object_when_the_surroundings_are_loaded(bool hasProbe)
    {
        using var bay = new StageFixture();
        bay.Enter(BayTags.Dunes);
        Assert.False(bay.IsShown("Bench"));
        var subject = Objects.New("Somebody").Transform;
        var spot = Objects.New("Spot").Transform;
        spot.Position = new(1, 2, 3);
        var probe = bay.Stage.Object.AllInChildren<ProxyCullingGroupProbe>(inactive: true)[0];
        probe.Transform.Position = Vector3.Zero;
        using var operation = new SpawnOperation();
        int completed = 0;
        operation.Completed += _ => completed++;
        if (hasProbe) operation.Add(probe);
        operation.Spawn(subject, SpawnSettings.FromTransform(spot));
        Assert.Throws<InvalidOperationException>(() => operation.Spawn(subject, default));
        bay.Play.StepUntil(() => completed > 0, seconds: 2);
        Assert.Equal(spot.Position, subject.Position);
        bay.Play.Step(5);
        Assert.Equal(1, completed);

        operation.Add(probe);
        operation.Spawn(subject, default);
        operation.Dispose();                                 // cancels the operation, so Completed is not raised again
        bay.Play.Step(5);
        Assert.Equal(1, completed);
    }

    [Fact]
    public void Mesh_combine_tool_creates_one_mesh_per_material_from_static_objects()
    {
        using var play = new Play();
        var (wood, felt) = (new Material(), new Material());
        var tool = Objects.New("Town").Add<MeshCombineTool>();
        AddMesh(tool.Object, felt, isStatic: true);          // stays as it is, because it can't move below itself
        Piece(wood, 0, isStatic: true);
        Piece(wood, 2, isStatic: true);
        Piece(felt, 4, isStatic: true);
        var boat = Piece(wood, 6, isStatic: false);

        tool.CombineMeshesByMaterial();
        var renderers = tool.Object.AllInChildren<MeshRenderer>();
        Assert.Equal(4, renderers.Length);
        Assert.Contains(renderers, renderer => ReferenceEquals(renderer.Object, boat));
        var otherRenderers = renderers.Where(renderer => !ReferenceEquals(renderer.Object, boat));
        var woodRenderer = otherRenderers.Single(renderer => renderer.SharedMaterial == wood);
        Assert.Equal([0, 1, 0, 2, 3, 2], woodRenderer.DrawnMesh!.Vertices.Select(static vertex => vertex.X));
        tool.DestroyOldMeshObjects();
        Assert.Equal(4, tool.Object.AllInChildren<Transform>(inactive: true).Length);

        SceneObject Piece(Material material, float x, bool isStatic)
        {
            var piece = Objects.New("Piece", tool.Transform);
            piece.Transform.Position = new(x, 0, 0);
            AddMesh(piece, material, isStatic);
            return piece;
        }

        static void AddMesh(SceneObject piece, Material material, bool isStatic)
        {
            piece.IsStatic = isStatic;
            var triangle = new Mesh { Vertices = [default, Vector3.UnitX, Vector3.UnitY], Triangles = [0, 2, 1] };
            piece.Add<MeshFilter>().SharedMesh = triangle;
            piece.Add<MeshRenderer>().SharedMaterial = material;
        }
    }
}
