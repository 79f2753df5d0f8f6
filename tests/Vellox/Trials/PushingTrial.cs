using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Vellox.Props;

namespace Kestry.Vellox.Tests.Trials;

/// <summary>A child carries and pushes things about, and kicks the balls, for an hour in all. On the next day each lies where one gets at it.</summary>
[Trait("Length", "Trial")]
public sealed class PushingTrial(Xunit.Abstractions.ITestOutputHelper told)
{
    private const float Minutes = 15;

    private readonly Random whim = new(1);

    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Nothing_is_lost(string place)
    {
        using var play = new Play();
        Come(play, place);
        var known = Things().Keys.Order().ToArray();
        int carried = 0;
        for (double end = Clock.Time + Minutes * 60; Clock.Time < end;)
        {
            var things = Objects.FindActive<AdventureModeProp>();
            var thing = things.Length == 0 ? null : things[whim.Next(things.Length)];
            var at = Display.Main.RenderingSize * new Vector2(whim.NextSingle(), whim.NextSingle());
            if (thing is null || whim.Next(3) > 0) Hold(play, at, whim.NextSingle() * 4);     // she runs there, and into what stands in the way
            else if (whim.Next(2) == 0 && thing.Get<Rigidbody>() is { } body) body.AddImpulse(new Vector3(whim.NextSingle() - 0.5f, 0.3f, whim.NextSingle() - 0.5f) * 12 * body.Mass, thing.Transform.Position);
            else if (ScreenBounds.Of(thing.Object)?.Middle is { } grip)
            {
                play.Hand.Drag(grip, at, frames: 15);
                play.Hand.Lift();
                carried++;
            }
            play.StepFor(whim.NextSingle(), 1 / 30f);
            if (Game.Place?.Name != place || !FlowManagerIsIdle()) Come(play, place);
        }
        play.StepFor(5);
        var evening = Things();
        play.Restart();
        Come(play, place);
        play.StepFor(2);
        var morning = Things();
        told.WriteLine($"{place}: {known.Length} things, carried {carried} times");
        foreach (var (thing, lay) in evening)
            if (Vector3.Distance(lay, morning[thing]) > 0.3f) told.WriteLine($"{thing} lay at {lay:0.0} in the evening, and lies at {morning[thing]:0.0} in the morning");
        Assert.Equal(known, morning.Keys.Order());
        Assert.All(morning, static thing => Assert.True(thing.Value.Y > -0.6f && Navigation.Nearest(thing.Value, 2.5f, Navigation.AllAreas, out _), $"{thing.Key} lies at {thing.Value}"));
    }

    private static bool FlowManagerIsIdle() => FlowManager.Instance is { IsBusy: false, CurrentView: Stages.StageView };

    private static Dictionary<string, Vector3> Things() => Objects.FindActive<AdventureModePropProxy>().ToDictionary(static proxy => $"{proxy.Name} {proxy.ID}", static proxy => (proxy.AssetInstance as SceneObject ?? proxy.Object).Transform.Position);

    private static void Hold(Play play, Vector2 at, float seconds)
    {
        play.Hand.Press(at);
        play.StepFor(seconds, 1 / 30f);
        play.Hand.Lift();
    }

    /// <summary>From wherever the child has come to.</summary>
    private static void Come(Play play, string place)
    {
        if (Game.Place is null) play.StartIn(place);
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
            if (Game.Place?.Name != place) play.Travel(place);
        }
        if (CoreServices.Get<ICharactersService>()?.ActiveCharacter is null) play.Tap("Tansy");
        play.StepFor(2);
    }
}
