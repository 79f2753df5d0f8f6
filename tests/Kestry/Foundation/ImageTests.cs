using Kestry.Utilities;

namespace Kestry.Tests;

public sealed class ImageTests
{
    private sealed class Film : Painter
    {
        public (RenderTexture?, float) Seen;
        public override void Render(Camera camera) => Seen = (camera.Target, camera.Aspect);
    }

    [Theory, InlineData(null), InlineData(2f)]
    public void A_camera_that_took_a_photo_shows_what_it_showed_before(float? ownShape)
    {
        using var play = new Play();
        var film = new Film();
        Painter.Current = film;
        var camera = Objects.New("Camera").Add<Camera>();
        var mirror = camera.Target = new RenderTexture(90, 30, 0);
        if (ownShape is { } shape) camera.Aspect = shape;
        ImageManager.RenderToTexture(camera, 40, 10, respectAspect: true);
        Assert.NotSame(mirror, film.Seen.Item1);
        Assert.Equal((mirror, 4, ownShape ?? 3), (camera.Target, film.Seen.Item2, camera.Aspect));
    }
}
