using Kestry.Utilities;

namespace Kestry.Tests;

public sealed class ImageTests
{
    private sealed class RecordingPainter : Painter
    {
        public (RenderTexture?, float) LastRender;
        public override void Render(Camera camera) => LastRender = (camera.Target, camera.Aspect);
    }

    [Theory, InlineData(null), InlineData(2f)]
    public void Rendering_to_a_texture_restores_the_target_and_aspect_of_the_camera(float? ownAspect)
    {
        using var play = new Play();
        var painter = new RecordingPainter();
        Painter.Current = painter;
        var camera = Objects.New("Camera").Add<Camera>();
        var mirror = camera.Target = new RenderTexture(90, 30, 0);
        if (ownAspect is { } aspect) camera.Aspect = aspect;
        ImageManager.RenderToTexture(camera, 40, 10, respectAspect: true);
        Assert.NotSame(mirror, painter.LastRender.Item1);
        Assert.Equal((mirror, 4, ownAspect ?? 3), (camera.Target, painter.LastRender.Item2, camera.Aspect));
    }
}
