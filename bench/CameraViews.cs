using Kestry.Characters;
using Kestry.Core;

namespace Bench;

/// <summary>Finds the camera view with the most triangles and draws in each location.</summary>
/// <remarks>Needs a display, as <see cref="Rendering"/> does.</remarks>
public static class CameraViews
{
    [Measure]
    public static void Heaviest_view_per_location()
    {
        using var window = TownGameplay.CreateWindow(1280, 720);
        var draw = FrameLoop.Draw;
        var driver = TownGameplay.EnterTown();
        Quality.Set(Quality.Find("High"));
        foreach (var location in (string[])["SaltmereBay", "Beach", "Garden", "NimbrelHeights"])
        {
            if (location != "SaltmereBay") Measurements.Report($"views: trip to {location}", Travel.TravelTo(driver, location), "ms", 1500);
            int triangles = 0, draws = 0;
            var spots = Objects.Find("Stroll")!.Transform;
            var character = CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
            var navigator = character.SceneObject!.Get<Navigator>()!;
            for (int i = 0; i < Measurements.Times(spots.ChildCount); i++)
            {
                navigator.Warp(spots.Child(i).Position);
                FrameLoop.Draw = null;
                // Wait until the camera has reached the character and the props are loaded.
                for (int frame = 0; frame < Measurements.Times(100); frame++) FrameLoop.Step(1 / 30f);
                FrameLoop.Draw = draw;
                var (frameTriangles, frameDraws) = (int.MaxValue, int.MaxValue);
                for (int frame = 0; frame < 4; frame++)
                {
                    FrameLoop.Step(1 / 60f);
                    // The minimum of four frames, because later frames reuse the shadows of static objects.
                    frameTriangles = Math.Min(frameTriangles, window.Painter.Triangles);
                    frameDraws = Math.Min(frameDraws, window.Painter.Draws);
                }
                (triangles, draws) = (Math.Max(triangles, frameTriangles), Math.Max(draws, frameDraws));
            }
            FrameLoop.Draw = null;
            // Half of the triangles are the visible geometry. The others are drawn for shadows, and for the wool on the
            // characters.
            Measurements.Report($"views: heaviest in {location}, triangles", triangles, "triangles", 300_000);
            Measurements.Report($"views: heaviest in {location}, draws", draws, "draws", 300);
        }
    }
}
