using Kestry.Cameras;
using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Tests;

public sealed class VaseAnimatorTests
{
    [Fact]
    public void Vase_rises_disappears_when_collected_and_reappears_after_a_reset()
    {
        using var play = new Play();
        using var content = new TestContent();
        content.Write("room/Vase.template.json", """
            {"name": "Vase", "components": [{"type": "VaseAnimator", "_vaseRenderer": "#Body", "_haloRenderer": "#Halo", "_hover": true, "_hoverHeight": 0.4, "_hoverDuration": 2,
                "_initialVaseRiseDuration": 0.5, "_initialRiseStartY": -1}],
             "children": [{"name": "Body", "position": [0, 1, 0], "components": [{"type": "MeshRenderer"}]}, {"name": "Halo", "scale": 2, "components": [{"type": "MeshRenderer"}]}]}
            """);
        var vase = Objects.Copy(Resources.Load<SceneObject>("Vase")!).Need<VaseAnimator>();
        var (body, halo) = (vase.Transform.FindBelow("Body")!, vase.Transform.FindBelow("Halo")!);
        Assert.Equal(-1, body.LocalPosition.Y);
        play.StepFor(0.6f);
        Assert.InRange(body.LocalPosition.Y, 1, 1.1f);

        bool isCompleted = false;
        vase.CollectAnimationCompleted += _ => isCompleted = true;
        vase.PlayCollectedAnimation();
        play.StepFor(0.5f);
        Assert.Equal((false, false), (isCompleted, body.Object.ActiveSelf));
        play.StepFor(0.2f);
        Assert.True(isCompleted);

        vase.Reset();
        Assert.Equal((true, new Vector3(2), 1), (body.Object.ActiveSelf, halo.LocalScale, body.LocalPosition.Y));
        play.StepFor(1);
        Assert.Equal(1.4f, body.LocalPosition.Y, 0.05f);
    }

    /// <summary>If the near plane cut a muzzle, the player would look into a hollow head.</summary>
    [Theory, InlineData("mare"), InlineData("stallion")]
    public void Characters_in_the_thank_you_scene_are_not_cut_off_by_the_camera(string model)
    {
        using var play = new Play();
        var visuals = Objects.Copy(Resources.Load<SceneObject>("Skills/Hoofprints/Mending")!).Need<TansySkillPayoffVisuals>();
        visuals.Transform.Position = new(0, 0, -500);
        var (npc, helper) = (CreateBody("Models/Crowd/" + model), CreateBody("Models/tansy"));
        visuals.SetBodies(npc, isStallion: model == "stallion", helper);
        Objects.Destroy(npc);
        Objects.Destroy(helper);
        visuals.Object.SetActive(true);
        var camera = CameraManager.Instance.GUICamera!.Transform;
        float nearest = float.PositiveInfinity;
        for (int frame = 0; frame < 330; frame++, play.Step())
            foreach (var renderer in visuals.Object.AllInChildren<SkinnedRenderer>())
                nearest = Math.Min(nearest, GetNearestVertex(renderer) - camera.Position.Z);
        Assert.InRange(nearest, 10, 400);

        static SceneObject CreateBody(string model)
        {
            var body = Objects.Copy(Resources.Load<SceneObject>(model)!);
            body.Add<Animator>().Controller = Resources.Load<Controller>("Animation/Trotling");
            return body;
        }
    }

    internal static float GetNearestVertex(SkinnedRenderer renderer)
    {
        var mesh = renderer.Mesh!;
        float nearest = float.PositiveInfinity;
        for (int i = 0; i < mesh.VertexCount; i++)
        {
            float z = 0;
            for (int j = 0; j < 4; j++)
                if (mesh.BoneWeights[i][j] is > 0 and var weight && (int)mesh.BoneIndices[i][j] is var bone)
                {
                    var toWorld = mesh.Bones[bone].InverseBindMatrix * renderer.Bones[bone]!.LocalToWorld;
                    z += Vector3.Transform(mesh.Vertices[i], toWorld).Z * weight;
                }
            nearest = Math.Min(nearest, z);
        }
        return nearest;
    }
}
