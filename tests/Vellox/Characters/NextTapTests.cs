using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Flow;
using Kestry.Rewards;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Minigames.Bubbles;
using Kestry.Vellox.Minigames.Cupcakes;
using Kestry.Vellox.Progression;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Tests;

/// <summary>Whatever the player's character is doing, the next tap has its usual effect.</summary>
/// <remarks>
/// Finds mistakes between two features, such as seats and exits, each of which works by itself. To examine a failure,
/// remove all other <see cref="s_targets"/>.
/// </remarks>
[Trait("Process", "4")]
public sealed class NextTapTests : IDisposable
{
    /// <param name="Standpoint">Roughly where the character is when the target is tapped.</param>
    /// <param name="Point">Where to tap on the screen.</param>
    /// <param name="MaxSeconds">Until the target has to be reached.</param>
    private sealed record Target(
        string Name, Vector3 Standpoint, Func<Vector2> Point, Func<bool> IsReached, float MaxSeconds = 8);

    private static readonly Vector3 s_square = new(0.5f, 0, -3), s_ground = new(1.5f, 0, -1.2f);

    /// <remarks>The bubble machine has to be last, because its game closes the exits.</remarks>
    private static readonly Target[] s_targets =
    [
        new("ground", s_square, static () => OnScreen(s_ground), static () => DistanceTo(s_ground) < 0.5f),
        // After a few seconds, an idle character also laughs by itself.
        new("character", s_square, static () => OnScreen(Position, 0.5f), IsLaughing, MaxSeconds: 1),
        new("friend", s_square, static () => OnScreen(Friend.Position, 0.5f), static () => Navigator.Transform == Friend),
        new("cupcake", s_square, static () => OnScreen(s_ground), static () => Cupcakes.Length == 0),
        new("map", s_square, static () => Play.PointOf(Objects.Find("MapButton")!), static () => IsOpen("WorldMap")),
        new("bench", new(3, 0, -2.4f), static () => OnScreen(Bench, 0.4f), static () => Navigator.IsOnAnchor && DistanceTo(Bench) < 1),
        new("bollard", new(3, 0, -3), static () => OnScreen(Bollard.Transform.Position, 0.3f), static () => Bollard.IsPlaying("Squash")),
        Exit("palace", 0, 13.5f, 0, 18),
        Exit("garden", -15.5f, 14.5f, -16, 19),
        Exit("beach", 19, -14.4f, 18.6f, -11.2f),
        Exit("flight show", -9.6f, -16.6f, -13.4f, -16.2f),
        new("bubble machine", new(13.6f, 0, -3.4f), static () => OnScreen(new(14.8f, 0, -1.2f)), IsMakingBubbles)
    ];

    private readonly Play _play = new();

    public void Dispose() => _play.Dispose();

    private static Target Exit(string name, float fromX, float fromZ, float x, float z) =>
        new(name, new(fromX, 0, fromZ), () => OnScreen(new(x, 0, z)), static () => Game.IsCovered);

    private static ICharactersService Characters => CoreServices.Get<ICharactersService>()!;
    private static CharacterNavigator Navigator => (CharacterNavigator)CharacterUtilities.ActiveNavigator!;
    private static Vector3 Position => Navigator.Transform.Position;
    private static Transform Friend => Characters.GetCharacter("Coralie")!.SceneObject!.Transform;
    private static CupcakeController[] Cupcakes => Objects.FindActive<CupcakeController>();
    private static Vector3 Bench => Objects.Find("SquareBench")!.Transform.Child(0).Position;
    private static KestryAnimator Bollard => Objects.Find("Bollard5")!.InChildren<KestryAnimator>()!;

    private static float DistanceTo(Vector3 point) => (Position - point).WithY(0).Length();
    private static Vector2 OnScreen(Vector3 point, float height = 0) =>
        Camera.Main!.WorldToScreen(point + new Vector3(0, height, 0)).XY();
    private static bool IsOpen(string view) =>
        FlowManager.Instance is { IsBusy: false, CurrentView: { } current } && current.Name == view;
    private static bool IsMakingBubbles() => Objects.FindActive<BubbleMakerMachine>() is [{ IsActive: true }];

    /// <remarks>A sitting character giggles.</remarks>
    private static bool IsLaughing()
    {
        var body = Navigator.Object.Get<ICharacterAnimator>()!.MainAnimator!;
        return Enumerable.Range(0, body.LayerCount).Any(layer => IsIn("HappyDance", layer) || IsIn("Giggle", layer));

        bool IsIn(string state, int layer) =>
            body.Current(layer).Is(state) || body.InTransition(layer) && body.Next(layer).Is(state);
    }

    [Theory]
    [InlineData("standing"), InlineData("walking away"), InlineData("laughing"), InlineData("led elsewhere")]
    [InlineData("sitting"), InlineData("getting up"), InlineData("just chosen")]
    [InlineData("beside a friend"), InlineData("beside a resting hand")]
    // In these states, the target has already been tapped once.
    [InlineData("on its way"), InlineData("stopped by the map"), InlineData("stopped by a gift")]
    public void Next_tap_has_its_usual_effect_if_the_character_is(string state)
    {
        _play.StartIn("SaltmereBay", "Tansy");
        Wait(1);
        var missed = new List<string>();
        foreach (var target in s_targets)
        {
            Log.Info($"{state}, then a tap on {target.Name}");
            Prepare(target);
            Assert.False(target.IsReached(), $"{target.Name} is reached without a tap");
            bool isTapped = Enter(state, target);
            Assert.True(isTapped || !target.IsReached(), $"{target.Name} is reached without a tap");
            if (!target.IsReached()) Tap(target.Point());
            for (float time = 0; time < target.MaxSeconds && !target.IsReached(); time += 0.1f) Wait(0.1f);
            if (!target.IsReached()) missed.Add($"{target.Name}, the character is at {Position:0.0}");
            Leave();
        }
        Assert.True(missed.Count == 0, $"Not reached: {string.Join("; ", missed)}");
    }

    private void Wait(float seconds) => _play.StepFor(seconds, 1 / 30f);

    /// <summary>Taps with one hand. The other one may stay on the screen.</summary>
    private void Tap(Vector2 point)
    {
        Input.Devices.Touches[0] = point;
        _play.Step();
        Input.Devices.EndTouch(0);
        _play.Step();
    }

    // ---- Before the tap ----

    private void Prepare(Target target)
    {
        _play.RemoveStrollers();
        Objects.Find("SquareBall")?.SetActive(false);
        Bring("Coralie", new(-1.5f, 0, -0.5f));
        Place(target.Standpoint);
        if (target.Name != "cupcake") return;
        CoreServices.Get<ICupcakeService>()!.CreateCupcake();
        _play.StepUntil(static () => Cupcakes.Length == 1);
        Cupcakes[0].Transform.Position = s_ground;
    }

    private void Place(Vector3 standpoint)
    {
        Navigator.SetPosition(standpoint);
        Wait(0.3f);
        Stage.SnapToVirtualCamera(Characters.ActiveCharacter!);
        Wait(0.5f);
    }

    private void Bring(string friend, Vector3 position)
    {
        if (Characters.GetCharacter(friend) is null) Characters.Load(friend);
        _play.StepUntil(() => Characters.GetCharacter(friend)?.SceneObject is not null);
        Characters.GetCharacter(friend)!.SceneObject!.SetActive(true);
        _play.Step();
        Stage.SetCharacterPosition(Characters.GetCharacter(friend)!, position);
    }

    /// <returns>True if the target has already been tapped to enter this state.</returns>
    private bool Enter(string state, Target target)
    {
        var start = target.Standpoint;
        var ground = OnScreen(start - new Vector3(0, 0, 1.5f));
        switch (state)
        {
            case "walking away":
                Tap(ground);
                Wait(0.3f);
                Assert.True(Navigator.Agent!.HasPath);
                return false;
            case "on its way":
                Tap(target.Point());
                Wait(0.8f);
                return true;
            case "laughing":
                Tap(OnScreen(Position, 0.5f));
                _play.StepUntil(IsLaughing);
                return target.Name == "character";
            case "led elsewhere":
                _play.Hand.Drag(ground, ground - new Vector2(50, 0), frames: 50);
                _play.Hand.Lift();
                Wait(0.3f);                                 // otherwise, the next tap would continue this touch
                Assert.True(DistanceTo(start) > 0.5f);
                return false;
            case "sitting":
                Sit();
                return false;
            case "getting up":
                Sit();
                Tap(ground);
                Wait(0.2f);
                Assert.True(Navigator.IsOnAnchor);
                return false;
            case "just chosen":
                var before = Characters.ActiveCharacter!.ID;
                _play.ChangeCharacter("Wrenna");
                Bring(before, new(-3, 0, 1));
                Place(start);
                return false;
            case "stopped by the map":
                Sit();
                Tap(target.Point());
                if (target.IsReached()) return true;
                _play.OpenMap();                            // while the character is still getting up
                CloseMap();
                Wait(3);
                return true;
            case "stopped by a gift":
                GetGift(() => Tap(target.Point()));
                return true;
            case "beside a friend":
                Bring("Brisa", start - new Vector3(1, 0, 0));
                return false;
            case "beside a resting hand":
                Input.Devices.Touches[5] = OnScreen(start - new Vector3(1.5f, 0, 1.5f));
                Wait(0.3f);
                return false;
            default:
                return false;
        }
    }

    /// <summary>Puts a bench beside the character, which sits down there.</summary>
    private void Sit()
    {
        var position = Position - new Vector3(1.2f, 0, 0);
        var rotation = Maths.Rotation(180, Vector3.UnitY);
        var template = Resources.Load<SceneObject>("Props/Bench")!;
        var bench = Objects.Copy(template, position, rotation, Game.ActiveStage!.Transform);
        bench.Name = "SpareBench";
        bench.SetActive(true);
        Wait(0.4f);
        _play.Tap(bench);
        _play.StepUntil(static () => Navigator.IsOnAnchor);
        Wait(2);
    }

    /// <param name="tap">Called while the shimmer bar is shrinking, just before the gift appears.</param>
    private void GetGift(Action tap)
    {
        CoreServices.Get<IRewardsService>()!.GetCounter(Shimmer.CounterID)!.Value = 20;
        var gifts = CoreServices.Get<IShimmerPayoffService>()!;
        _play.StepUntil(() => gifts.IsPayoffRunning);
        tap();
        Wait(0.6f);
        for (; gifts.IsPayoffRunning; Wait(0.6f)) Tap(Display.Main.RenderingSize / 2);
        Wait(0.5f);
    }

    // ---- After the tap ----

    private void CloseMap()
    {
        Wait(0.7f);
        _play.TapOnMap("Back");
        _play.AwaitView("SaltmereBay_Stage");
    }

    /// <summary>Returns to the town, and lets the character stand up.</summary>
    private void Leave()
    {
        _play.Hand.Lift();
        _play.StepUntil(static () => !IsLaughing());
        if (IsOpen("WorldMap")) CloseMap();
        if (Game.IsCovered)
        {
            _play.StepUntil(static () => !Game.IsCovered, seconds: 30);
            _play.EnterDirectly("SaltmereBay");
        }
        if (Navigator.IsOnAnchor) Navigator.InvokeDeanchor();
        if (Objects.Find("SpareBench") is { } bench) Objects.Destroy(bench);
        Characters.ActiveCharacter = Characters.GetCharacter("Tansy") ?? Characters.ActiveCharacter;
        _play.Step();
    }
}
