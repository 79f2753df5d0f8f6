using Kestry.Characters;
using Kestry.Core;

namespace Bench;

/// <summary>The dearest view of each place, from wherever people walk. Needs a screen, as <see cref="Picture"/> does.</summary>
public static class Views
{
    [Measure]
    public static void Of_all_places()
    {
        using var window = PlayedTown.Begin(1280, 720);
        var draw = FrameLoop.Draw;
        PlayedTown.GoThere();
        Quality.Set(Quality.Find("High"));
        foreach (var place in (string[])["SaltmereBay", "Beach", "Garden", "NimbrelHeights"])
        {
            if (place != "SaltmereBay") Measurements.Report($"{place}: until one is there", Journeys.Travel(place), "ms", 1500);
            int triangles = 0, draws = 0;
            var (spots, friend) = (Objects.Find("Stroll")!.Transform, CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Get<Navigator>()!);
            for (int i = 0; i < spots.ChildCount; i++)
            {
                friend.Warp(spots.Child(i).Position);
                FrameLoop.Draw = null;
                for (int frame = 0; frame < 100; frame++) FrameLoop.Step(1 / 30f);      // the camera follows, and things come
                FrameLoop.Draw = draw;
                var (seen, calls) = (int.MaxValue, int.MaxValue);
                for (int frame = 0; frame < 4; frame++)
                {
                    FrameLoop.Step(1 / 60f);
                    (seen, calls) = (Math.Min(seen, window.Painter.Triangles), Math.Min(calls, window.Painter.Draws));      // shadows of what stands still are drawn only once
                }
                (triangles, draws) = (Math.Max(triangles, seen), Math.Max(draws, calls));
            }
            FrameLoop.Draw = null;
            Measurements.Report($"{place}: its fullest view", triangles, "triangles", 300_000);         // half of them are what one sees: shadows and the wool of creatures are drawn as well
            Measurements.Report($"{place}: its fullest view", draws, "draws", 300);
        }
    }
}
