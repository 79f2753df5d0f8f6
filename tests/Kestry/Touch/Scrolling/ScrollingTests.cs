using Kestry.UI.Scrollers;

namespace Kestry.Tests.Touch.Scrolling;

public sealed class ScrollingTests
{
    /// <summary>How the list is moved, and what is seen of it afterwards.</summary>
    [Theory]
    [InlineData("nothing", "0 1 2 3 4 @-195")]
    [InlineData("a finger's rest", "0 1 2 3 4 @-195")]
    [InlineData("back a little", "0 1 2 3 4 @-195")]
    [InlineData("on by two", "2 3 4 5 6 @-195")]
    [InlineData("on by two and back again", "0 1 2 3 4 @-195")]
    [InlineData("on for ever", "15 16 17 18 19 @-205")]
    [InlineData("against the end and back by one", "14 15 16 17 18 @-205")]
    [InlineData("across", "0 1 2 3 4 @-195")]
    [InlineData("to an item", "8 9 10 11 12 @-200")]
    [InlineData("to an item in slow frames", "8 9 10 11 12 @-200")]
    [InlineData("to an item at once", "12 13 14 15 16 @-195")]
    [InlineData("to an item at once, then to another", "8 9 10 11 12 @-200")]
    public void A_list_ends_up_where_it_was_sent(string how, string view)
    {
        foreach (bool isVertical in (bool[])[false, true])
        {
            using var play = new Play();
            var tray = new Tray<ScrollItemController>(play, isVertical: isVertical);
            switch (how)
            {
                case "a finger's rest": tray.Swipe(0, 8); break;
                case "back a little": tray.Swipe(0, 60); break;
                case "on by two": tray.Swipe(100, -100); break;
                case "on by two and back again":
                    play.Hand.Drag(tray.Point(100), tray.Point(-100));
                    play.Hand.Move(tray.Point(100));
                    play.Hand.Lift();
                    break;
                case "on for ever":
                    for (int i = 0; i < 8; i++) tray.Swipe(200, -200);
                    break;
                case "against the end and back by one":
                    for (int i = 0; i < 8; i++) tray.Swipe(200, -200);
                    play.Hand.Drag(tray.Point(0), tray.Point(-200));
                    play.Hand.Drag(tray.Point(-200), tray.Point(-100));
                    play.Hand.Lift();
                    break;
                case "across":
                    play.Hand.Drag(tray.Point(0), tray.Point(-40, 50));
                    play.Hand.Lift();
                    break;
                case "to an item":
                    tray.List.ScrollTo(1136, "10", true, false);
                    tray.Rest();
                    break;
                case "to an item in slow frames":
                    tray.List.ScrollTo(1136, "10", true, false);
                    play.Step(10, 1 / 2f);
                    Assert.False(tray.List.IsScrolling);
                    break;
                case "to an item at once": tray.List.SnapToItem("12"); break;
                case "to an item at once, then to another":
                    tray.Swipe(100, -100);
                    tray.List.SnapToItem("12");
                    tray.List.ScrollTo(1136, "10", true, false);
                    tray.Rest();
                    break;
            }
            Assert.Equal((isVertical, view), (isVertical, tray.View()));
        }
    }
}
