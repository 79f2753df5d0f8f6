using Kestry.TouchInput;

namespace Kestry.Vellox.Tests;

/// <summary>What moves by itself, and more when a child taps it.</summary>
public sealed class AnsweringPropsTests
{
    [Theory]
    [InlineData("Props/Heights/Whirl", "wheel")]
    [InlineData("Props/Heights/WhirlSmall", "wheel")]
    [InlineData("Props/Heights/FeltSun", "sun")]
    public void A_tap_turns_it_fast_and_then_it_goes_on_as_before(string path, string part)
    {
        using var play = new Play();
        var camera = Objects.New("Camera").Add<Camera>();
        (camera.IsMain, camera.FieldOfView) = (true, 30);
        camera.Transform.Place(new(0, 9.4f, -13), Quaternion.Identity);
        camera.Transform.LookAlong(new(0, -0.72f, 1));
        _ = TouchManager.Instance;
        TouchManager.Instance.AddCamera(camera);
        var prop = Objects.Copy(Resources.Load<SceneObject>(path)!);
        prop.SetActive(true);
        play.StepFor(0.5f);
        var turning = prop.AllInChildren<Transform>().Single(child => child.Name == part);

        float before = Turned();
        play.Hand.Tap(camera.WorldToScreen(turning.Position).XY());
        play.StepFor(0.6f);
        float after = Turned();
        Assert.True(after > before * 3, $"{after} degrees after the tap, {before} before");
        play.StepFor(5);
        Assert.InRange(Turned(), 0.01f, 8);

        float Turned()
        {
            var from = turning.LocalRotation;
            play.StepFor(0.1f);
            return 2 * MathF.Acos(Math.Min(1, MathF.Abs(Quaternion.Dot(from, turning.LocalRotation)))) * 180 / MathF.PI;
        }
    }
}
