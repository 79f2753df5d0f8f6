namespace Kestry.Benchmarking;

/// <summary>Hides the scenes of benchmarks.</summary>
public sealed class BenchmarkingSplashScreen : Component
{
    private const float Delay = 1;

    [Authored] private SceneObject _root = null!;

    public void Show() => _root.SetActive(true);
    public void Hide() => _root.SetActive(false);

    /// <summary>After a second, in which the next screen comes.</summary>
    public void Destroy() => Objects.Destroy(Object, Delay);
}
