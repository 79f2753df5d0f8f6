using Kestry.Vellox.Rendering;

namespace Kestry.Vellox.Tests;

public sealed class RendererFaderTests
{
    [Fact]
    public void Only_the_thing_that_fades_turns_transparent_and_it_gets_its_own_material_back()
    {
        using var play = new Play();
        var wood = new Material();
        var (faded, other) = (Make(), Make());
        var fader = faded.Object.Add<RendererFader>();

        fader.FadeOut();
        play.StepFor(0.6f);
        Assert.Equal((0.2f, true), (faded.SharedMaterial!.Color.A, faded.SharedMaterial.IsTransparent));
        Assert.Equal((1f, false), (other.SharedMaterial!.Color.A, other.SharedMaterial.IsTransparent));
        fader.FadeOut();                                    // again, while it is faded
        play.Step();
        fader.FadeIn();
        play.StepFor(0.6f);
        Assert.Same(wood, faded.SharedMaterial);

        fader.FadeOut();
        play.StepFor(0.2f);
        fader.RestoreMaterials();                           // at once
        play.StepFor(0.6f);
        fader.FadeOut();
        Assert.Equal(1, faded.SharedMaterial!.Color.A);

        MeshRenderer Make()
        {
            var made = Objects.New("Chest").Add<MeshRenderer>();
            made.SharedMaterial = wood;
            return made;
        }
    }
}
