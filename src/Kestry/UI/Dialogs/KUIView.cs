using Kestry.Flow;

namespace Kestry.UI;

/// <summary>
/// A screen of the framework's widgets. It gives its style to all that lies on it, and listens to fingers and keys only while it is open and
/// nothing lies over it.
/// </summary>
public abstract class KUIView : View
{
    private const string DefaultStylePath = "UI/Styles/DefaultStyle";

    public static class FlowParameterKeys
    {
        /// <summary>A style or its path.</summary>
        public const string Style = "STYLE";
        public const string DisableCamera = "DISABLE_CAMERA";
        public const string CameraSpaceRenderModeCanvas = "CAMERA_SPACE_RENDER_MODE_CANVAS";
    }

    [Authored] private KUIStyleResource? _style = null;
    [Authored] private KUICanvas? _canvas = null;
    [Authored] private KUIEventSystem? _eventSystem = null;

    public KUIStyleResource? Style { get => _style; set => SetStyle(value); }

    /// <summary>Hands a style to everything on the screen, also to what is hidden.</summary>
    public void SetStyle(KUIStyleResource? style)
    {
        if (style == null) return;
        foreach (var stylable in Object.AllInChildren<IKUIStylable>(inactive: true))
            if (!ReferenceEquals(stylable, this)) stylable.Style = style;
    }

    /// <summary>What the flow has told the screen; a value of another type is an error. Buttons and documents can only say "true" and "false" in words.</summary>
    public T? GetParameterValue<T>(string? key)
    {
        if (string.IsNullOrEmpty(key) || !Parameters.TryGetValue(key, out var value)) return default;
        if (value is null && default(T) is not null) throw new InvalidCastException($"the parameter \"{key}\" is no {typeof(T).Name}, but nothing");
        return typeof(T) == typeof(bool) && value is string text && bool.TryParse(text, out bool flag) ? (T)(object)flag : (T?)value;
    }

    public static KUIStyleResource? ParseStyleResource(object? value)
    {
        KUIStyleResource? style = value as KUIStyleResource;
        if (value is string { Length: > 0 } path)
        {
            style = Resources.Load<KUIStyleResource>(path);
            if (style == null) Log.Warning($"Failed to load KUIResource: \"{path}\".");
        }
        if (style == null && KUIStyle.Instance is { } settings) style = settings.Style;
        return style != null ? style : Resources.Load<KUIStyleResource>(DefaultStylePath);
    }

    public static void SetEventSystemActive(KUIEventSystem? eventSystem, bool isActive)
    {
        if (eventSystem != null) eventSystem.Object.SetActive(isActive);
    }

    public static void SetCanvasTouchable(KUICanvas? canvas, bool isTouchable)
    {
        if (canvas != null) canvas.SetIsTouchable(isTouchable);
    }

    // ---- Life ----

    protected override void OnWake()
    {
        SetEventSystemActive(_eventSystem, false);
        base.OnWake();
    }

    protected override void OnStart()
    {
        base.OnStart();
        // Shown alone, to be looked at.
        if (FlowManager.IsInstanceNull) OnViewLoaded(null);
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        _style = ParseStyleResource(GetParameterValue<object>(FlowParameterKeys.Style));
        SetStyle(_style);
        if (_canvas == null) return;
        if (GetParameterValue<bool>(FlowParameterKeys.DisableCamera)) _canvas.DestroyCamera();
        if (GetParameterValue<bool>(FlowParameterKeys.CameraSpaceRenderModeCanvas)) _canvas.SetRenderModeToCameraSpace();
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        if (State == ViewStateId.Opened) Listen(true);       // whoever waited for it may have covered or closed it already
    }

    protected override void OnFocusGain()
    {
        Listen(true);
        base.OnFocusGain();
    }

    protected override void OnFocusLost()
    {
        Listen(false);
        base.OnFocusLost();
    }

    private void Listen(bool isListening)
    {
        SetCanvasTouchable(_canvas, isListening);
        SetEventSystemActive(_eventSystem, isListening);
    }
}
