namespace Kestry.Cameras;

/// <summary>Knows the program's cameras by name, fits each of them to the screen, and makes the two that stand in every place.</summary>
public sealed class CameraManager : Component
{
    private const string MainCameraName = "MainCamera", GUICameraName = "GUICamera", TemplateFolder = "Prefabs/Cameras/";

    private static CameraManager? s_instance;

    private readonly List<(string Name, Camera Camera)> _cameras = [];        // of one name the last one has it
    private readonly CameraSizeCalculator _cameraResizer = new();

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

    public static void Init()
    {
        if (IsInstanceNull) Objects.New(nameof(CameraManager)).Add<CameraManager>().Object.KeepAcrossScenes();
    }

    // ---- Cameras ----

    public Camera? this[string cameraName]
    {
        get
        {
            if (Find(cameraName) is { } camera) return camera;
            Log.Error("Camera is not registered");
            return null;
        }
    }

    internal Camera? Find(string cameraName)
    {
        for (int i = _cameras.Count - 1; i >= 0; i--)        // some ask in each frame
            if (_cameras[i].Name == cameraName && _cameras[i].Camera != null) return _cameras[i].Camera;
        return null;
    }

    /// <summary>Also those whose name a newer one has taken.</summary>
    internal IEnumerable<Camera> AllBut(params IEnumerable<string> names) => _cameras.Where(one => one.Camera != null && !names.Contains(one.Name)).Select(static one => one.Camera);

    public Camera? MainCamera { get; private set; }
    /// <summary>The one that screens are laid out for.</summary>
    public Camera? GUICamera => this[GUICameraName];
    public List<string> RegisteredKeys => [.. _cameras.Select(static one => one.Name).Distinct()];
    /// <summary>How much each screen sees; none leaves it to the screen's shape.</summary>
    public SceneCameraSetup? CameraSetup { get; set; }

    /// <summary>The next screen comes before the last one goes, and a popup goes before what it covers: until then the newest one has the name.</summary>
    public void RegisterCamera(string? cameraName, Camera camera, bool applyAspect)
    {
        if (string.IsNullOrEmpty(cameraName))
        {
            Log.Error("Cannot register a camera with a null or empty string name.");
            return;
        }
        _cameras.RemoveAll(static one => one.Camera == null);          // gone without a word
        _cameras.Add((cameraName, camera));
        if (applyAspect) ApplyAspect(camera);
    }

    public void UnregisterCamera(string cameraName, Camera camera) => _cameras.RemoveAll(one => one.Name == cameraName && ReferenceEquals(one.Camera, camera));

    public void ApplyAspect(Camera camera) => _cameraResizer.ApplyAspect(camera);

    public void RecalculateAspect()
    {
        _cameraResizer.CalculateAspect();
        foreach (var camera in AllBut()) ApplyAspect(camera);
    }

    /// <summary>Of the two standing cameras.</summary>
    public void ChangeOrthographicSize(float size)
    {
        if (MainCamera != null) MainCamera.OrthographicSize = size;
        if (Find(GUICameraName) is { } gui) gui.OrthographicSize = size;
        Guard.Raise(OnOrthograpicCameraSizeChanged);
    }

    public void SetAllCamerasEnabled(bool isEnabled, IEnumerable<string>? excludedKeys = null)
    {
        foreach (var camera in AllBut(excludedKeys ?? [])) camera.Enabled = isEnabled;
    }

    /// <summary>Screens stand in the world, too, as large as hills: who looks at a place and sees them soon sees nothing else.</summary>
    internal void WarnAboutCamerasSeeingUI()
    {
        if (Find(GUICameraName) is not { } gui) return;
        foreach (var camera in Camera.All)
            if (!camera.Orthographic && (camera.CullingMask & gui.CullingMask) != 0)
                Log.WarnOnce($"{camera.Name}: this camera also sees the screens, which hide the place from it. Its \"CullingMask\" says what it sees, such as [\"Default\"]");
    }

    // ---- Life ----

    protected override void OnWake()
    {
        if (!IsInstanceNull)
        {
            Log.Warning("CameraManager has already been initialized.");
            return;
        }
        s_instance = this;
        CameraSetup = SceneCameraSetup.GetCameraSetup();
        _cameraResizer.CalculateAspect();
        Guard.Raise(PreAwake);
        MainCamera = Create(MainCameraName);
        if (Create(GUICameraName) is { } gui) Layers.UIMask = gui.CullingMask & ~(MainCamera?.CullingMask ?? LayerMask.None);
        Guard.Raise(PostAwake);
        RecalculateAspect();
        App.DisplaysChanged += FollowScreen;
    }

    protected override void OnDestroyed()
    {
        if (s_instance != this) return;                      // a second one, which never did anything
        App.DisplaysChanged -= FollowScreen;
        Guard.Raise(PreDestroy);
        s_instance = null;
        Guard.Raise(PostDestroy);
    }

    /// <summary>A window may get another shape at any time.</summary>
    private void FollowScreen()
    {
        RecalculateAspect();
        CameraSetup?.FollowWindow();
        Guard.Raise(OnOrthograpicCameraSizeChanged);
    }

    private Camera? Create(string name)
    {
        if (Resources.Load<Camera>(TemplateFolder + name) is not { } template)
        {
            Log.Error($"There is no camera \"{TemplateFolder}{name}\"");
            return null;
        }
        var camera = Objects.Copy(template);
        camera.Transform.LocalPosition = new(template.Transform.Position.XY(), template.Transform.LocalPosition.Z);
        camera.Object.KeepAcrossScenes();
        RegisterCamera(name, camera, applyAspect: false);
        return camera;
    }
}
