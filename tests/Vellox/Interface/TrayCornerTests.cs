using Kestry.TouchInput;
using Kestry.UI.Components.Text;
using Kestry.UI.Scrollers;

namespace Kestry.Vellox.Tests;

/// <summary>The scene that shows trays, lists and letters in the world.</summary>
public sealed class TrayCornerTests : IDisposable
{
    private readonly Play play = new();
    private readonly ScrollItemController tray;

    public TrayCornerTests()
    {
        play.Load("Trays");
        _ = TouchManager.Instance;
        tray = Objects.Find("Tray")!.Get<ScrollItemController>()!;
        var toys = tray.ScrollData!;
        for (int i = toys.ComponentList.Count, kinds = i; i < 200; i++) Objects.Copy(toys.Transform.Child(i % kinds).Object, toys.Transform).Name = $"Toy{i:000}";
        tray.ScrollData = toys;
        play.Step(2);
    }

    public void Dispose() => play.Dispose();

    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private int Last => tray.ItemContainers.Max(holder => tray.ScrollData!.ComponentList.IndexOf(holder.Need<ItemContainer>().ScrollDataItem!));

    [Fact]
    public void Two_hundred_toys_pass_through_ten_containers_and_one_is_pulled_out_turned_and_enlarged()
    {
        Assert.Equal((200, 10), (tray.ScrollData!.ComponentList.Count, tray.ItemContainers.Count));
        var middle = OnScreen(tray.Transform.Position);
        for (int i = 0; i < 60 && Last < 199; i++)
        {
            play.Hand.Drag(middle + new Vector2(400, 0), middle - new Vector2(400, 0), frames: 8);
            play.Hand.Lift();
            play.StepFor(0.3f);
        }
        Assert.Equal(199, Last);

        var toy = tray.ItemContainers.MinBy(holder => Math.Abs(holder.Transform.Position.X))!;
        var grip = OnScreen(toy.Transform.Position);
        play.Hand.Drag(grip, grip + new Vector2(0, 300), frames: 10);
        play.Hand.Lift();
        play.Step(2);
        var piece = Objects.Find("Table")!.Transform.Child(0);
        Assert.Equal(0, Vector2.Distance(grip + new Vector2(0, 300), OnScreen(piece.Position)), 30f);

        var (at, size) = (OnScreen(piece.Position), piece.LocalScale.X);
        Touch(at - new Vector2(30, 0), null);
        Touch(at - new Vector2(30, 0), at + new Vector2(30, 0));
        Touch(at - new Vector2(0, 50), at + new Vector2(0, 50));
        Assert.Equal(size * 100 / 60, piece.LocalScale.X, 0.05f);
        Assert.Equal(90, piece.LocalEuler.Z, 1f);

        void Touch(Vector2 first, Vector2? second)
        {
            Input.Devices.Touches[0] = first;
            if (second is { } other) Input.Devices.Touches[1] = other;
            play.Step(2);
        }
    }

    [Theory, InlineData("Tap End: Ball"), InlineData("Tap End: a toy with a very long name")]
    public void The_box_is_as_long_as_its_words(string words)
    {
        var news = Objects.Find("News")!.Get<TextMesh>()!;
        news.Value = words;
        play.Step(2);
        float end = Objects.Find("Box")!.Transform.Child(2).Position.X;
        Assert.InRange(end - news.WorldBounds.Max.X, 18, 40);
    }

    [Fact]
    public void The_roll_of_names_comes_to_its_end_and_begins_anew()
    {
        bool IsShown(string line) => Objects.FindFirst<Credits>()!.Object.AllInChildren<TextMesh>().Any(text => text.Value == line && Math.Abs(text.Transform.LocalPosition.Y) < 100);
        play.StepUntil(() => IsShown("The toymakers"), seconds: 5);
        play.StepUntil(() => IsShown("All toys have been played with.") && !IsShown("The toymakers"), seconds: 30);
        play.StepUntil(() => IsShown("The toymakers"), seconds: 30);
    }
}
