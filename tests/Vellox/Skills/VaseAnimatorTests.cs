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
}
