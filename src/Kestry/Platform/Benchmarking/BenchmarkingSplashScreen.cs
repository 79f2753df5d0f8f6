namespace Kestry.Benchmarking;

/// <summary>Covers the screen while benchmarks are running, so that their scenes are not visible.</summary>
public sealed class BenchmarkingSplashScreen : Component
{
    private const float Delay = 1;

    [Authored] private SceneObject _root = null!;

    public void Show() => _root.SetActive(true);
    public void Hide() => _root.SetActive(false);

    /// <summary>
    /// Destroys the splash screen after a second, so that it still covers the screen while the next view appears.
    /// </summary>
    public void Destroy() => Objects.Destroy(Object, Delay);
}
