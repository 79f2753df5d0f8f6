using Kestry.Animations;
using Kestry.Cameras;
using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Minigames.Posters;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Props.Audio;

namespace Kestry.Vellox.Tests;

/// <summary>A small child taps everywhere, and is never left without an answer.</summary>
public sealed class EveryTapTests : IDisposable
{
    private const int Columns = 9, Rows = 6;

    private readonly Play play = new();

    public void Dispose() => play.Dispose();

    private static ICharacter Friend => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static Navigator Agent => Friend.GetCachedComponent<ICharacterNavigator>()!.Agent!;
    private static bool Hops => Friend.GetCachedComponent<ICharacterAnimator>()!.MainAnimator?.Current(0).Is("HappyDance") == true;
    private static bool ShakesEars => Friend.GetCachedComponent<ICharacterAnimator>()!.MainAnimator is { } body && (body.Current(3).Is("ShakeMane") || body.InTransition(3) && body.Next(3).Is("ShakeMane"));

    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Sends_the_friend_somewhere_or_makes_her_shake_her_ears(string place)
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(1.5f);
        if (place != "SaltmereBay") play.Travel(place);

        var dead = new List<string>();
        var arrival = Agent.Transform.Position;
        foreach (var (x, z) in ((float, float)[])[(0, 0), (-9, 5), (10, 8), (-4, 14)])
        {
            Agent.Warp(arrival + new Vector3(x, 0, z));
            play.StepFor(2, 0.1f);                          // the camera follows
            var standpoint = Agent.Transform.Position;
            for (int i = 0; i < Columns * Rows; i++)
            {
                var share = new Vector2((i % Columns + 0.5f) / Columns, (i / Columns + 0.5f) / Rows);
                if (!IsAnswered(Display.Main.RenderingSize * share, standpoint)) dead.Add($"{share} on {Touched} from {standpoint}");
                if (Game.Place?.Name != place) Assert.Fail($"a tap at {share} led away");
            }
        }
        Assert.True(dead.Count == 0, $"{dead.Count} of {4 * Columns * Rows}:\n{string.Join("\n", dead)}");
    }

    [Theory, InlineData("Weathercock(Clone)"), InlineData("TreePink(Clone)")]
    public void On_a_pole_or_trunk_through_which_the_friend_is_seen_means_what_is_behind(string name)
    {
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CoreServices.Get<ICharactersService>()?.ActiveCharacter is not null);
        play.StepFor(1.5f);
        var pole = Objects.Find(name)!.Transform.Position;
        Agent.Warp(pole + new Vector3(0, 0, 1.6f));
        play.StepFor(2, 0.1f);
        var foot = Camera.Main!.WorldToScreen(pole + new Vector3(0, 0.5f, 0)).XY();
        Assert.NotNull(TouchManager.Instance.FindFirst(foot)!.Get<CameraTouchHandler>());
        Agent.Warp(pole + new Vector3(2, 0, 1.6f));
        Assert.Equal(name, TouchManager.Instance.FindFirst(foot)!.Name);
    }

    private bool IsAnswered(Vector2 point, Vector3 standpoint)
    {
        if (IsOverButton(point)) return true;
        Agent.Warp(standpoint);
        play.StepUntil(() => !ShakesEars && Friend.GetCachedComponent<ICharacterNavigator>()!.IsControllable);             // somebody may hold her up to ask for help
        play.Hand.Tap(point);
        for (int i = 0; i < 40; i++)
        {
            if (ThingAnswers || ShakesEars || Hops || Vector3.Distance(Agent.Transform.Position, standpoint) > 0.1f) return true;
            play.Step(delta: 1 / 30f);
        }
        return Objects.FindActive<TapToOpenInteraction>().Any();        // she stops for a gift that comes meanwhile
    }

    private static string? Touched => TouchManager.Instance.GetRaycastHitsList(0).FirstOrDefault().ColliderTransform?.Name;

    // What can be carried is heard as it is taken, and so many taps on things may bring a gift, which any tap opens a little.
    private static bool ThingAnswers => TouchManager.Instance.GetRaycastHitsList(0).FirstOrDefault().ColliderTransform?.Object is { } thing
        && (thing.Get<TapReaction>() is not null || thing.Get<PropAudioReaction>() is not null || thing.Get<TapToOpenInteraction>() is not null || thing.Get<PosterInteractable>() is not null);

    private static bool IsOverButton(Vector2 point)
    {
        var found = new List<RayResult>();
        EventSystem.Current!.RaycastAll(new PointerEvent { Position = point }, found);
        return found.Count > 0;
    }
}
