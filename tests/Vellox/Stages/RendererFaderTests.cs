using Kestry.Vellox.Rendering;

namespace Kestry.Vellox.Tests;

public sealed class RendererFaderTests
{
    [Fact]
    public void Fading_an_object_affects_no_others_and_restores_its_material()
    {
        using var play = new Play();
        var wood = new Material();
        var (faded, other) = (Make(), Make());
        var fader = faded.Object.Add<RendererFader>();

        fader.FadeOut();
        play.StepFor(0.6f);
        Assert.Equal((0.2f, true), (faded.SharedMaterial!.Color.A, faded.SharedMaterial.IsTransparent));
        Assert.Equal((1f, false), (other.SharedMaterial!.Color.A, other.SharedMaterial.IsTransparent));
        fader.FadeOut();                                    // has no effect, because the object is already transparent
        play.Step();
        fader.FadeIn();
        play.StepFor(0.6f);
        Assert.Same(wood, faded.SharedMaterial);

        fader.FadeOut();
        play.StepFor(0.2f);
        fader.RestoreMaterials();                           // ends the fade immediately
        play.StepFor(0.6f);
        fader.FadeOut();
        Assert.Equal(1, faded.SharedMaterial!.Color.A);

        MeshRenderer Make()
        {
            var renderer = Objects.New("Chest").Add<MeshRenderer>();
            renderer.SharedMaterial = wood;
            return renderer;
        }
    }
}
