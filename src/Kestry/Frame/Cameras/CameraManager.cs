namespace Kestry.Cameras;

/// <summary>Knows the program's cameras by name, and fits each of them to the screen.</summary>
public sealed class CameraManager : Component
{
    private static CameraManager? s_instance;

    private readonly Dictionary<string, Camera> _cameras = [];

    static CameraManager() => Statics.Resetting += static () =>
    {
        s_instance = null;
        OnOrthograpicCameraSizeChanged = null;
    };

    public static event Action? OnOrthograpicCameraSizeChanged;
    public event Action? PreAwake;
    public event Action? PostAwake;
    public event Action? PreDestroy;
    public event Action? PostDestroy;

    public static bool IsInstanceNull => s_instance == null;

    public static CameraManager Instance
    {
        get
        {
            Init();
            return s_instance!;
        }
    }

    public static void Init() => throw new NotImplementedException("on its way");

    public Camera? this[string cameraName] => throw new NotImplementedException("on its way");
    public Camera? MainCamera => throw new NotImplementedException("on its way");
    /// <summary>The one that screens are laid out for.</summary>
    public Camera? GUICamera => this["GUICamera"];
    public List<string> RegisteredKeys => [.. _cameras.Keys];
    public SceneCameraSetup? CameraSetup { get; set; }

    public void RegisterCamera(string? cameraName, Camera camera, bool applyAspect) => throw new NotImplementedException("on its way");
    public void UnregisterCamera(string cameraName) => throw new NotImplementedException("on its way");
    public void ApplyAspect(Camera camera) => throw new NotImplementedException("on its way");
    public void RecalculateAspect() => throw new NotImplementedException("on its way");
    public void ChangeOrthographicSize(float size) => OnOrthograpicCameraSizeChanged?.Invoke();

    public void SetAllCamerasEnabled(bool isEnabled, IEnumerable<string>? excludedKeys = null)
    {
        PreAwake?.Invoke();
        PostAwake?.Invoke();
        PreDestroy?.Invoke();
        PostDestroy?.Invoke();
    }
}
