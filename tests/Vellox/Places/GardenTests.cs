using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Tests;

public sealed class GardenTests
{
    /// <summary>The swing must not fade when its frame hides the character.</summary>
    [Fact]
    public void Character_on_the_swing_moves_with_it_and_does_not_seem_to_float()
    {
        using var play = new Play();
        play.StartIn("Garden", "Tansy");
        var tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!;
        tansy.Get<Navigator>()!.Warp(new(15.6f, 0, 13));
        play.StepFor(3);
        var board = Objects.Find("SeatLeft")!.Transform;
        play.Hand.Tap(Camera.Main!.WorldToScreen(board.Position).XY());
        play.StepUntil(() => Vector3.Distance(tansy.Transform.Position, board.Position) < 0.01f);

        var sight = Camera.Main.Get<KeepInSight>()!;
        var swing = board.Object.InParents<Props.CharacterAnchorHotspotProp>()!.Object;
        var parts = swing.AllInChildren<MeshRenderer>();
        float nearest = float.PositiveInfinity, furthest = float.NegativeInfinity;
        for (int i = 0; i < 240; i++, play.Step())
        {
            nearest = Math.Min(nearest, tansy.Transform.Position.Z);
            furthest = Math.Max(furthest, tansy.Transform.Position.Z);
            Assert.InRange(Vector3.Distance(tansy.Transform.Position, board.Position), 0, 0.01f);
            Assert.All(parts, part => Assert.Equal(OccluderVisibility.Full, sight.VisibilityOf(part)));
        }
        Assert.True(furthest - nearest > 0.5f);
    }

    /// <summary>From the near bank, the parapet hides the path. The character used to walk to the far bank.</summary>
    [Theory, InlineData(-17.5f, 0.55f), InlineData(-15.6f, 0.83f)]
    public void Tap_on_the_bridge_leads_onto_it(float x, float height)
    {
        using var play = new Play();
        play.StartIn("Garden", "Tansy");
        var tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!;
        tansy.Get<Navigator>()!.Warp(new(-15.6f, 0, -4.6f));
        play.StepFor(3);
        var path = new Vector3(x, height, 1.9f);
        play.Hand.Tap(Camera.Main!.WorldToScreen(path).XY());
        play.StepUntil(() => Vector3.Distance(tansy.Transform.Position, path) < 0.3f, seconds: 12);
    }
}
