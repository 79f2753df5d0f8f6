using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Dollhouse;
using Kestry.Vellox.Props;
using Kestry.Vellox.UI.Carousel;

namespace Kestry.Vellox.Tests;

/// <summary>A child rests one hand on the screen, and plays with the other one.</summary>
/// <remarks>See <see cref="RestingHand"/>.</remarks>
[Trait("Process", "3")]
public sealed class RestingHandTests : IDisposable
{
    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    [Theory, InlineData(1, false, 0.8f), InlineData(1, true, 1.1f), InlineData(3, false, 1.1f), InlineData(4, false, 1.6f), InlineData(4, true, 0.8f)]
    public void Character_goes_where_the_other_hand_taps_and_stays_there(int fingers, bool rolls, float interval)
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.RemoveStrollers();
        var tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!;
        tansy.Need<ICharacterNavigator>().SetPosition(new(-0.5f, 0, -1.9f));
        _play.StepFor(1.5f);
        var hand = new RestingHand(_play, new(60, 200), fingers, rolls, interval).PutDown();
        hand.StepFor(0.5f);
        for (int i = 0; i < 2; i++)
        {
            var goal = tansy.Transform.Position + new Vector3(i == 0 ? 2.5f : -2.5f, 0, 0);
            Input.Devices.Touches[8] = Camera.Main!.WorldToScreen(goal).XY();
            hand.StepFor(0.1f);
            Input.Devices.EndTouch(8);
            hand.StepFor(4);
            // Townsfolk may stand there.
            Assert.InRange(Vector3.Distance(tansy.Transform.Position, goal), 0, 0.8f);
        }
        var stop = tansy.Transform.Position;
        hand.Lift();
        _play.StepFor(1);
        Assert.Equal(stop, tansy.Transform.Position);
    }

    /// <summary>Both hands often land shortly after each other. The character used to stop on its way.</summary>
    [Theory, InlineData(0.05f), InlineData(0.3f), InlineData(0.6f)]
    public void Character_sits_down_on_the_bench_that_the_other_hand_taps(float pause)
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.RemoveStrollers();
        var tansy = CoreServices.Get<ICharactersService>()!.ActiveCharacter!.SceneObject!.Need<ICharacterNavigator>();
        tansy.SetPosition(new(-0.5f, 0, -1.9f));
        _play.StepFor(1.5f);
        var hand = new RestingHand(_play, new(60, 200), fingers: 1, rolls: false).PutDown();
        hand.StepFor(pause);
        Input.Devices.Touches[8] = Play.PointOf(Objects.Find("SquareBench")!);
        hand.StepFor(0.1f);
        Input.Devices.EndTouch(8);
        hand.StepFor(4);
        Assert.True(tansy.IsOnAnchor);
    }

    [Theory, InlineData(1, false), InlineData(1, true), InlineData(3, false), InlineData(4, true)]
    public void Only_what_the_other_hand_drags_leaves_the_tray(int fingers, bool rolls)
    {
        _play.StartIn("CrystalLumenhall");
        _play.StepFor(1);
        _play.Tap("Furniture");
        _play.StepFor(5);
        var tray = (KUICarousel)CoreServices.Get<ICarouselService>()!.GetCarousel("Furniture")!;
        var tiles = tray.Items
            .Where(static tile => tile is { IsUnearned: false, Quantity: > 0, Object.ActiveInHierarchy: true })
            .Where(static tile => Play.PointOf(tile.Object) is { X: > 60 and < 1220 })
            .OrderBy(static tile => Play.PointOf(tile.Object).X)
            .ToArray();
        int before = CountProps();
        var hand = new RestingHand(_play, Play.PointOf(tiles[0].Object) + new Vector2(0, 40), fingers, rolls).PutDown();
        hand.StepFor(6);
        // If only one finger rests on the tray, it has taken an item out; this tap puts the item back.
        TapWithOtherHand(new(640, 500));
        hand.StepFor(1);
        Assert.Equal(before, CountProps());
        var from = Play.PointOf(tiles[^1].Object);
        for (int i = 0; i <= 15; i++)
        {
            Input.Devices.Touches[8] = from + new Vector2(0, 20 * i);
            hand.StepFor(1 / 60f);
        }
        Input.Devices.EndTouch(8);
        hand.StepFor(2);
        Assert.Equal((before + 1, 0), (CountProps(), CoreServices.Get<IDollhouseService>()!.HeldProps));
        hand.Lift();
        _play.StepFor(2);
        Assert.Equal(before + 1, CountProps());

        void TapWithOtherHand(Vector2 position)
        {
            Input.Devices.Touches[8] = position;
            hand.StepFor(0.1f);
            Input.Devices.EndTouch(8);
        }

        static int CountProps() => Objects.FindActive<EditModeProp>().Length;
    }
}
