using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests.Trials;

/// <summary>Drags and pushes props and kicks the balls for an hour in all.</summary>
/// <remarks>After a restart, the player must still be able to reach each of them.</remarks>
[Trait("Length", "Trial")]
public sealed class PushingTrial(Xunit.Abstractions.ITestOutputHelper output)
{
    private const float Minutes = 15;

    private readonly Random _random = new(1);

    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Props_remain_reachable_after_random_pushing_and_a_restart(string location)
    {
        using var play = new Play();
        EnterLocation(play, location);
        var propNames = GetPropPositions().Keys.Order().ToArray();
        int dragCount = 0;
        for (double end = Clock.Time + Minutes * 60; Clock.Time < end;)
        {
            var props = Objects.FindActive<AdventureModeProp>();
            var prop = props.Length == 0 ? null : props[_random.Next(props.Length)];
            var point = Display.Main.RenderingSize * new Vector2(_random.NextSingle(), _random.NextSingle());
            // The character runs there, and bumps into props on the way.
            if (prop is null || _random.Next(3) > 0)
                Hold(play, point, _random.NextSingle() * 4);
            else if (_random.Next(2) == 0 && prop.Get<Rigidbody>() is { } body)
            {
                var direction = new Vector3(_random.NextSingle() - 0.5f, 0.3f, _random.NextSingle() - 0.5f);
                body.AddImpulse(direction * 12 * body.Mass, prop.Transform.Position);
            }
            else if (ScreenBounds.Of(prop.Object)?.Middle is { } start)
            {
                play.Hand.Drag(start, point, frames: 15);
                play.Hand.Lift();
                dragCount++;
            }
            play.StepFor(_random.NextSingle(), 1 / 30f);
            if (Game.ActiveStage?.Name != location || !FlowManagerIsIdle()) EnterLocation(play, location);
        }
        play.StepFor(5);
        var positionsBefore = GetPropPositions();
        play.Restart();
        EnterLocation(play, location);
        play.StepFor(2);
        var positionsAfter = GetPropPositions();
        output.WriteLine($"{location}: {propNames.Length} props, dragged {dragCount} times");
        foreach (var (name, before) in positionsBefore)
            if (Vector3.Distance(before, positionsAfter[name]) > 0.3f)
                output.WriteLine($"{name} moved from {before:0.0} to {positionsAfter[name]:0.0} during the restart");
        Assert.Equal(propNames, positionsAfter.Keys.Order());
        Assert.All(positionsAfter, static prop =>
        {
            bool isNearGround = Navigation.Nearest(prop.Value, 2.5f, Navigation.AllAreas, out _);
            Assert.True(prop.Value.Y > -0.6f && isNearGround, $"{prop.Key} is out of reach at {prop.Value}");
        });
    }

    private static bool FlowManagerIsIdle() => FlowManager.Instance is { IsBusy: false, CurrentView: Stages.StageView };

    private static Dictionary<string, Vector3> GetPropPositions() =>
        Objects.FindActive<AdventureModePropProxy>().ToDictionary(
            static proxy => $"{proxy.Name} {proxy.ID}",
            static proxy => (proxy.AssetInstance as SceneObject ?? proxy.Object).Transform.Position);

    private static void Hold(Play play, Vector2 point, float seconds)
    {
        play.Hand.Press(point);
        play.StepFor(seconds, 1 / 30f);
        play.Hand.Lift();
    }

    /// <summary>Enters the location, whatever view is open.</summary>
    private static void EnterLocation(Play play, string location)
    {
        if (Game.ActiveStage is null) play.StartIn(location);
        else
        {
            play.StepUntil(static () => FlowManager.Instance is { IsBusy: false } && !Game.IsCovered, seconds: 60);
            while (FlowManager.Instance.CurrentView is not Stages.StageView)
            {
                if (FlowManager.Instance.CurrentView?.Name == "LandingPage") play.Tap("Play");
                else play.Hand.PressKey(Key.Escape);
                play.StepFor(2);
                play.StepUntil(static () => FlowManager.Instance is { IsBusy: false }, seconds: 60);
            }
            // While the player opens a gift, the map button is off the screen.
            play.StepUntil(static () => Driver.PointOf(Objects.Find("MapButton")!).Y < Display.Main.RenderingSize.Y, 60);
            play.StepFor(1);
            if (Game.ActiveStage?.Name != location) play.Travel(location);
        }
        if (CoreServices.Get<ICharactersService>()?.ActiveCharacter is null) play.Tap("Tansy");
        play.StepFor(2);
    }
}
