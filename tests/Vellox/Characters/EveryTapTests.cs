using Kestry.Animations;
using Kestry.Cameras;
using Kestry.Characters;
using Kestry.Core;
using Kestry.TouchInput;
using Kestry.Vellox.Minigames.Posters;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Props;
using Kestry.Vellox.Props.Audio;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Tests;

/// <summary>Small children tap everywhere on the screen, and every tap should have an effect.</summary>
public sealed class EveryTapTests : IDisposable
{
    private const int Columns = 9, Rows = 6;

    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private static ICharacter Character => CoreServices.Get<ICharactersService>()!.ActiveCharacter!;
    private static Navigator Agent => Character.GetCachedComponent<ICharacterNavigator>()!.Agent!;
    private static Animator? MainAnimator => Character.GetCachedComponent<ICharacterAnimator>()!.MainAnimator;
    private static bool IsHopping => MainAnimator?.Current(0).Is("HappyDance") == true;
    private static bool IsShakingMane => MainAnimator is { } body
        && (body.Current(3).Is("ShakeMane") || body.InTransition(3) && body.Next(3).Is("ShakeMane"));

    [Theory, InlineData("SaltmereBay"), InlineData("Beach"), InlineData("Garden"), InlineData("NimbrelHeights")]
    public void Every_tap_moves_the_character_or_makes_it_react(string location)
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.StepFor(1.5f);
        if (location != "SaltmereBay") _play.Travel(location);

        var ignoredTaps = new List<string>();
        var arrival = Agent.Transform.Position;
        foreach (var (x, z) in ((float, float)[])[(0, 0), (-9, 5), (10, 8), (-4, 14)])
        {
            Agent.Warp(arrival + new Vector3(x, 0, z));
            _play.StepFor(2, 0.1f);                         // the camera follows
            var standpoint = Agent.Transform.Position;
            for (int i = 0; i < Columns * Rows; i++)
            {
                var relativePoint = new Vector2((i % Columns + 0.5f) / Columns, (i / Columns + 0.5f) / Rows);
                var point = Display.Main.RenderingSize * relativePoint;
                if (!HasEffect(point, standpoint)) ignoredTaps.Add($"{relativePoint} on {Touched} from {standpoint}");
                if (Game.ActiveStage?.Name != location) Assert.Fail($"a tap at {relativePoint} led away");
            }
        }
        Assert.True(ignoredTaps.Count == 0, $"{ignoredTaps.Count} of {4 * Columns * Rows}:\n{string.Join("\n", ignoredTaps)}");
    }

    [Theory, InlineData("Weathercock(Clone)"), InlineData("TreePink(Clone)")]
    public void Pole_hidden_to_show_the_character_receives_no_touches(string name)
    {
        _play.StartIn("SaltmereBay", "Tansy");
        _play.StepFor(1.5f);
        var pole = Objects.Find(name)!.Transform.Position;
        Objects.Find("YarnStall1")!.SetActive(false);        // its roof hides the foot of the tree
        Agent.Warp(pole + new Vector3(0, 0, 1.6f));
        _play.StepFor(2, 0.1f);
        var point = Camera.Main!.WorldToScreen(pole + new Vector3(0, 0.5f, 0)).XY();
        var touched = TouchManager.Instance.FindFirst(point)!;
        Assert.True(touched.Get<CameraTouchHandler>() is not null, $"{touched.Name} in {touched.Transform.Parent?.Name} receives the touch");
        Camera.Main.Get<CameraBrain>()!.Enabled = false;     // the camera stays where it is
        Agent.Warp(pole + new Vector3(2, 0, 1.6f));
        _play.StepFor(2, 0.1f);
        Assert.Equal(name, TouchManager.Instance.FindFirst(point)!.Name);
    }

    private bool HasEffect(Vector2 point, Vector3 standpoint)
    {
        if (IsOverButton(point)) return true;
        Agent.Warp(standpoint);
        // A quest giver may have stopped the character.
        _play.StepUntil(() => !IsShakingMane && Character.GetCachedComponent<ICharacterNavigator>()!.IsControllable);
        _play.Hand.Tap(point);
        for (int i = 0; i < 40; i++)
        {
            if (IsObjectReacting || IsNPCGiggling || IsShakingMane || IsHopping) return true;
            if (Vector3.Distance(Agent.Transform.Position, standpoint) > 0.1f) return true;
            _play.Step(delta: 1 / 30f);
        }
        return Objects.FindActive<TapToOpenInteraction>().Any();    // a gift that has just appeared stops the character
    }

    private static string? Touched =>
        TouchManager.Instance.GetRaycastHitsList(0).FirstOrDefault().ColliderTransform?.Name;

    private static bool IsNPCGiggling =>
        TouchManager.Instance.GetRaycastHitsList(0).FirstOrDefault().ColliderTransform?.Object is { } touched
        && touched.Get<TownsfolkTouch>() is not null
        && touched.InParents<NonPlayableTrotling>()?.Get<CharacterAnimator>()?.MainAnimator is { } body
        && (body.Current(3).Is("Giggle") || body.InTransition(3) && body.Next(3).Is("Giggle"));

    // Returns whether the touched object reacts to taps. A draggable prop makes a sound when it is picked up. A gift
    // also reacts to every tap, and may appear because this test taps so many props. An NPC that is far away passes the
    // touch on to an object that is visible beside it, or to the ground.
    private static bool IsObjectReacting
    {
        get
        {
            var hits = TouchManager.Instance.GetRaycastHitsList(0);
            var firstHit = hits.Find(static hit => hit.ColliderTransform.Get<TownsfolkTouch>() is null);
            if (firstHit.ColliderTransform?.Object is not { } touched) return false;
            if (touched.Get<TapReaction>() is not null || touched.Get<PropAudioReaction>() is not null) return true;
            return touched.Get<TapToOpenInteraction>() is not null || touched.Get<PosterInteractable>() is not null;
        }
    }

    private static bool IsOverButton(Vector2 point)
    {
        var found = new List<RayResult>();
        EventSystem.Current!.RaycastAll(new PointerEvent { Position = point }, found);
        return found.Count > 0;
    }
}
