using Kestry.Flow;

namespace Kestry.UI;

/// <summary>
/// A view that is built from the framework's widgets. Applies its style to all of them. Accepts touches and keys only
/// while it is open and no other view covers it.
/// </summary>
public abstract class KUIView : View
{
    private const string DefaultStylePath = "UI/Styles/DefaultStyle";

    public static class FlowParameterKeys
    {
        /// <summary>Key of the parameter for the view's style. Its value is a style or the path of one.</summary>
        public const string Style = "STYLE";
        /// <summary>Key of a bool parameter.</summary>
        /// <remarks>If true, the canvas destroys its own camera, and the shared GUI camera displays the view.</remarks>
        public const string DisableCamera = "DISABLE_CAMERA";
        public const string CameraSpaceRenderModeCanvas = "CAMERA_SPACE_RENDER_MODE_CANVAS";
    }

    [Authored] private KUIStyleResource? _style = null;
    [Authored] private KUICanvas? _canvas = null;
    [Authored] private KUIEventSystem? _eventSystem = null;

    /// <summary>The style with which the view was loaded.</summary>
    /// <remarks>Setting another one only applies it to the widgets, and doesn't change this value.</remarks>
    public KUIStyleResource? Style { get => _style; set => SetStyle(value); }

    /// <summary>Applies a style to all widgets in the view, including inactive ones.</summary>
    public void SetStyle(KUIStyleResource? style)
    {
        if (style == null) return;
        foreach (var stylable in Object.AllInChildren<IKUIStylable>(inactive: true))
            if (!ReferenceEquals(stylable, this)) stylable.Style = style;
    }

    /// <summary>Returns a parameter of this view, or the default value if it is missing.</summary>
    /// <remarks>Throws if the parameter has another type.</remarks>
    public T? GetParameterValue<T>(string? key)
    {
        if (string.IsNullOrEmpty(key) || !Parameters.TryGetValue(key, out var value)) return default;
        if (value is null && default(T) is not null)
            throw new InvalidCastException($"The parameter \"{key}\" must be a {typeof(T).Name}, but is null.");
        // Convert "true" and "false" to bool, because buttons and remote configuration can only pass strings.
        if (typeof(T) == typeof(bool) && value is string text && bool.TryParse(text, out bool flag))
            return (T)(object)flag;
        return (T?)value;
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

    // ---- Lifecycle ----

    protected override void OnWake()
    {
        SetEventSystemActive(_eventSystem, false);
        base.OnWake();
    }

    protected override void OnStart()
    {
        base.OnStart();
        // A developer can start the scene of this view alone, to preview it. Then there is no flow manager that would
        // call OnViewLoaded.
        if (FlowManager.IsInstanceNull) OnViewLoaded(null);
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        _style = ParseStyleResource(GetParameterValue<object>(FlowParameterKeys.Style));
        SetStyle(_style);
        if (_canvas == null) return;
        if (GetParameterValue<bool>(FlowParameterKeys.DisableCamera)) _canvas.DestroyCamera();
        if (GetParameterValue<bool>(FlowParameterKeys.CameraSpaceRenderModeCanvas))
            _canvas.SetRenderModeToCameraSpace();
    }

    protected override void OnViewOpened()
    {
        base.OnViewOpened();
        // A handler of the opened event may already have covered or closed the view.
        if (State == ViewStateId.Opened) SetInputEnabled(true);
    }

    protected override void OnFocusGain()
    {
        SetInputEnabled(true);
        base.OnFocusGain();
    }

    protected override void OnFocusLost()
    {
        SetInputEnabled(false);
        base.OnFocusLost();
    }

    private void SetInputEnabled(bool isEnabled)
    {
        SetCanvasTouchable(_canvas, isEnabled);
        SetEventSystemActive(_eventSystem, isEnabled);
    }
}
