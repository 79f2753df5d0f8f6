using Kestry.TouchInput;
using Kestry.UI.Components.Text;
using Kestry.UI.Scrollers;

namespace Kestry.Vellox.Tests;

/// <summary>Tests the scene "Trays", which shows trays, lists and text in world space.</summary>
public sealed class TraySceneTests : IDisposable
{
    private readonly Play _play = new();
    private readonly ScrollItemController _tray;

    public TraySceneTests()
    {
        _play.Load("Trays");
        _ = TouchManager.Instance;
        _tray = Objects.Find("Tray")!.Get<ScrollItemController>()!;
        var data = _tray.ScrollData!;
        int kinds = data.ComponentList.Count;
        for (int i = kinds; i < 200; i++)
        {
            var toy = Objects.Copy(data.Transform.Child(i % kinds).Object, data.Transform);
            toy.Name = $"Toy{i:000}";
        }
        _tray.ScrollData = data;
        _play.Step(2);
    }

    public void Dispose() => _play.Dispose();

    private static Vector2 OnScreen(Vector3 point) => Camera.Main!.WorldToScreen(point).XY();
    private int Last => _tray.ItemContainers.Max(holder =>
        _tray.ScrollData!.ComponentList.IndexOf(holder.Need<ItemContainer>().ScrollDataItem!));

    [Fact]
    public void Tray_reuses_ten_containers_and_dragged_out_items_can_be_scaled_and_rotated()
    {
        Assert.Equal((200, 10), (_tray.ScrollData!.ComponentList.Count, _tray.ItemContainers.Count));
        var center = OnScreen(_tray.Transform.Position);
        for (int i = 0; i < 60 && Last < 199; i++)
        {
            _play.Hand.Drag(center + new Vector2(400, 0), center - new Vector2(400, 0), frames: 8);
            _play.Hand.Lift();
            _play.StepFor(0.3f);
        }
        Assert.Equal(199, Last);

        var container = _tray.ItemContainers.MinBy(holder => Math.Abs(holder.Transform.Position.X))!;
        var start = OnScreen(container.Transform.Position);
        _play.Hand.Drag(start, start + new Vector2(0, 300), frames: 10);
        _play.Hand.Lift();
        _play.Step(2);
        var piece = Objects.Find("Table")!.Transform.Child(0);
        Assert.Equal(0, Vector2.Distance(start + new Vector2(0, 300), OnScreen(piece.Position)), 30f);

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
            _play.Step(2);
        }
    }

    [Theory, InlineData("Tap End: Ball"), InlineData("Tap End: a toy with a very long name")]
    public void Text_box_is_as_long_as_its_text(string text)
    {
        var label = Objects.Find("News")!.Get<TextMesh>()!;
        label.Value = text;
        _play.Step(2);
        float boxEnd = Objects.Find("Box")!.Transform.Child(2).Position.X;
        Assert.InRange(boxEnd - label.WorldBounds.Max.X, 18, 40);
    }

    [Fact]
    public void Credits_scroll_to_their_end_and_restart()
    {
        bool IsShown(string line)
        {
            var lines = Objects.FindFirst<Credits>()!.Object.AllInChildren<TextMesh>();
            return lines.Any(text => text.Value == line && Math.Abs(text.Transform.LocalPosition.Y) < 100);
        }
        _play.StepUntil(() => IsShown("The toymakers"), seconds: 5);
        _play.StepUntil(() => IsShown("All toys have been played with.") && !IsShown("The toymakers"), seconds: 30);
        _play.StepUntil(() => IsShown("The toymakers"), seconds: 30);
    }
}
