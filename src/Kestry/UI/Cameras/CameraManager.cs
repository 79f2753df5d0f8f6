namespace Kestry.Cameras;

/// <summary>Finds cameras by name and fits them to the display.</summary>
/// <remarks>Creates the main camera and the UI camera, which persist across scenes.</remarks>
public sealed class CameraManager : Component
{
    private const string MainCameraName = "MainCamera", GUICameraName = "GUICamera", TemplateFolder = "Prefabs/Cameras/";

    private static CameraManager? s_instance;

    // If several cameras have the same name, the last one is used.
    private readonly List<(string Name, Camera Camera)> _cameras = [];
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
        for (int i = _cameras.Count - 1; i >= 0; i--)        // no LINQ: some callers run this every frame
            if (_cameras[i].Name == cameraName && _cameras[i].Camera != null) return _cameras[i].Camera;
        return null;
    }

    /// <summary>
    /// Returns all cameras except those with the given names. If several cameras have the same name, all of them are
    /// returned, not only the newest.
    /// </summary>
    internal IEnumerable<Camera> GetCamerasExcept(params IEnumerable<string> names)
    {
        var others = _cameras.Where(entry => entry.Camera != null && !names.Contains(entry.Name));
        return others.Select(static entry => entry.Camera);
    }

    public Camera? MainCamera { get; private set; }
    /// <summary>The camera that renders the UI. If it doesn't exist, an error is logged.</summary>
    public Camera? GUICamera => this[GUICameraName];
    public List<string> RegisteredKeys => [.. _cameras.Select(static entry => entry.Name).Distinct()];
    /// <summary>Determines the orthographic size of the cameras for each view.</summary>
    /// <remarks>If null, their size depends only on the display's aspect ratio.</remarks>
    public SceneCameraSetup? CameraSetup { get; set; }

    /// <summary>
    /// Registers a camera under a name. If several cameras have the same name, the newest one is used.
    /// </summary>
    /// <remarks>
    /// When the newest camera is unregistered, for example because a popup has closed, the previous camera with the
    /// same name is used again.
    /// </remarks>
    public void RegisterCamera(string? cameraName, Camera camera, bool applyAspect)
    {
        if (string.IsNullOrEmpty(cameraName))
        {
            Log.Error("Cannot register a camera with a null or empty string name.");
            return;
        }
        _cameras.RemoveAll(static entry => entry.Camera == null);      // destroyed without being unregistered
        _cameras.Add((cameraName, camera));
        if (applyAspect) ApplyAspect(camera);
    }

    public void UnregisterCamera(string cameraName, Camera camera) =>
        _cameras.RemoveAll(entry => entry.Name == cameraName && ReferenceEquals(entry.Camera, camera));

    public void ApplyAspect(Camera camera) => _cameraResizer.ApplyAspect(camera);

    public void RecalculateAspect()
    {
        _cameraResizer.CalculateAspect();
        foreach (var camera in GetCamerasExcept()) ApplyAspect(camera);
    }

    /// <summary>Sets half the height of the area that the main camera and the UI camera show, in world units.</summary>
    public void ChangeOrthographicSize(float size)
    {
        if (MainCamera != null) MainCamera.OrthographicSize = size;
        if (Find(GUICameraName) is { } gui) gui.OrthographicSize = size;
        Guard.Raise(OnOrthograpicCameraSizeChanged);
    }

    public void SetAllCamerasEnabled(bool isEnabled, IEnumerable<string>? excludedKeys = null)
    {
        foreach (var camera in GetCamerasExcept(excludedKeys ?? [])) camera.Enabled = isEnabled;
    }

    /// <summary>
    /// Warns about perspective cameras that also render the UI layer. They show the UI as a huge object in the scene,
    /// which hides everything else.
    /// </summary>
    internal void WarnAboutCamerasSeeingUI()
    {
        if (Find(GUICameraName) is not { } gui) return;
        foreach (var camera in Camera.All)
            if (!camera.Orthographic && (camera.CullingMask & gui.CullingMask) != 0)
                Log.WarnOnce($"{camera.Name}: this camera also renders the UI layer, which hides the scene. Set its \"CullingMask\" to the layers that it should render, such as [\"Default\"]");
    }

    // ---- Lifecycle ----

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
        if (Create(GUICameraName) is { } gui)
            Layers.UIMask = gui.CullingMask & ~(MainCamera?.CullingMask ?? LayerMask.None);
        Guard.Raise(PostAwake);
        RecalculateAspect();
        App.DisplaysChanged += OnDisplaysChanged;
    }

    protected override void OnDestroyed()
    {
        if (s_instance != this) return;                      // a duplicate, which was never set up
        App.DisplaysChanged -= OnDisplaysChanged;
        Guard.Raise(PreDestroy);
        s_instance = null;
        Guard.Raise(PostDestroy);
    }

    /// <summary>Also called when the window is resized.</summary>
    private void OnDisplaysChanged()
    {
        RecalculateAspect();
        CameraSetup?.ReapplySize();
        Guard.Raise(OnOrthograpicCameraSizeChanged);
    }

    private Camera? Create(string name)
    {
        if (Resources.Load<Camera>(TemplateFolder + name) is not { } template)
        {
            Log.Error($"The camera template \"{TemplateFolder}{name}\" does not exist");
            return null;
        }
        var camera = Objects.Copy(template);
        camera.Transform.LocalPosition = new(template.Transform.Position.XY(), template.Transform.LocalPosition.Z);
        camera.Object.KeepAcrossScenes();
        RegisterCamera(name, camera, applyAspect: false);
        return camera;
    }
}
