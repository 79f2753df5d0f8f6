using Kestry.Extensions;

namespace Kestry.UI;

[Flags]
public enum LayoutComponentMask
{
    AspectRatioFitter = 1,
    /// <remarks>Has no effect.</remarks>
    CanvasScalar = 2,
    ContentSizeFitter = 4,
    LayoutElement = 8,
    LayoutGroup = 16,
    Default = int.MaxValue
}

/// <summary>
/// Disables the layout components once the first layout is complete, for views whose layout never changes afterwards.
/// </summary>
public class LayoutFinalizer : Component
{
    [Authored] private LayoutComponentMask _componentsMask = LayoutComponentMask.Default;
    [Authored] private bool _includeChildren = false, _includeSelf = true;
    [Authored] private NavigationLayout? _navigationLayout = null;
    private CanvasElementEvents _canvasElementEvents = null!;

    protected override void OnWake()
    {
        _canvasElementEvents = Object.GetOrAddComponent<CanvasElementEvents>();
        if (_navigationLayout != null) _navigationLayout.Initialize(_canvasElementEvents);
    }

    protected override void OnEnabled() => _canvasElementEvents.LayoutCompleted += FinalizeLayout;
    protected override void OnDisabled() => _canvasElementEvents.LayoutCompleted -= FinalizeLayout;

    public void FinalizeLayout()
    {
        Disable<AspectRatioFitter>(LayoutComponentMask.AspectRatioFitter);
        Disable<ContentSizeFitter>(LayoutComponentMask.ContentSizeFitter);
        Disable<LayoutElement>(LayoutComponentMask.LayoutElement);
        Disable<LayoutGroup>(LayoutComponentMask.LayoutGroup);
    }

    private void Disable<T>(LayoutComponentMask kind) where T : Component
    {
        if (IsFlagSet(_componentsMask, kind)) SetBehavioursEnabled<T>(Object, false, _includeChildren, _includeSelf);
    }

    public static bool IsFlagSet(LayoutComponentMask mask, LayoutComponentMask flag) => (mask & flag) == flag;

    public static void SetBehavioursEnabled<T>(SceneObject root, bool isEnabled, bool includeChildren, bool includeSelf)
        where T : Component
    {
        foreach (var part in includeChildren ? root.AllInChildren<T>(inactive: true) : root.GetAll<T>())
            if (includeSelf || part.Object != root) part.Enabled = isEnabled;
    }
}
