using System.Runtime.CompilerServices;

namespace Engine;

/// <summary>
/// Runs an app in frames of a fixed duration, and plays it with simulated touches. Tests use <c>Play</c>, which also
/// checks the log. The benchmarks and the Gallery compile this file themselves, without the test framework.
/// </summary>
public class Driver
{
    public Driver()
    {
        Hand = new Hand(this);
        SetUp();
    }

    /// <summary>Has to be called again after <see cref="Statics.Reset"/>.</summary>
    protected static void SetUp()
    {
        FrameLoop.WaitsForWork = true;
        WebHosts.Fallback = static _ => HostResponse.Unreachable;    // no access to the internet
    }

    /// <summary>Simulates touches, a mouse and a keyboard. Each change of the input takes one frame.</summary>
    public Hand Hand { get; }

    public void Tap(string name) => Tap(Objects.Find(name) ?? throw new KeyNotFoundException($"There is no active object with the name \"{name}\"."));

    public void Tap(SceneObject o)
    {
        Press(o);
        Hand.Lift();
    }

    public void Press(SceneObject o) => Press(PointOf(o));

    /// <summary>
    /// Holds the touch until it is accepted, because new controls ignore touches for a moment. <see cref="Hand"/> does
    /// not wait.
    /// </summary>
    public void Press(Vector2 point)
    {
        Hand.Press(point);
        StepUntil(static () => Input.IsTouched);
    }

    /// <summary>The center of a UI element or a rendered object, in pixels on the screen.</summary>
    public static Vector2 PointOf(SceneObject o) => o.ActiveInHierarchy && ScreenBounds.Of(o) is { } bounds
        ? bounds.Middle
        : throw new InvalidOperationException($"\"{o.Name}\" is not visible on the screen.");

    public void Step(int frames = 1, float delta = 1 / 60f)
    {
        for (int i = 0; i < frames; i++) FrameLoop.Step(delta);
    }

    public void StepFor(float seconds, float delta = 1 / 60f) => Step((int)MathF.Ceiling(seconds / delta), delta);

    public void StepUntil(
        Func<bool> condition,
        float seconds = 10,
        float delta = 1 / 60f,
        [CallerArgumentExpression(nameof(condition))] string expression = "")
    {
        for (double end = Clock.UnscaledTime + seconds; !condition();)
        {
            if (Clock.UnscaledTime > end)
                throw Timeout($"Timed out after {seconds} s of game time waiting for: {expression}");
            FrameLoop.Step(delta);
        }
    }

    protected virtual Exception Timeout(string message) => new TimeoutException(message);

    /// <summary>Loads a scene and runs its first frame. By default, it replaces all other scenes.</summary>
    public Scene Load(string scene, LoadMode mode = LoadMode.Single)
    {
        var load = Scene.LoadAsync(scene, mode);
        StepUntil(() => load.IsDone);
        return load.Scene ?? throw new FileNotFoundException($"Scene \"{scene}\" was not loaded. The log says why.");
    }
}
