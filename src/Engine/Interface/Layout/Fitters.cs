namespace Engine;

public enum Fit { Unconstrained, MinSize, PreferredSize }

/// <summary>Resizes its rectangle to the minimum or preferred size of its content.</summary>
public class ContentSizeFitter : Component, ILayoutController
{
    [Authored] public virtual Fit HorizontalFit { get; set => Change(ref field, value); }
    [Authored] public virtual Fit VerticalFit { get; set => Change(ref field, value); }

    public bool DrivesChildren => false;
    public virtual void SetLayoutHorizontal() => FitAlong(0, HorizontalFit);
    public virtual void SetLayoutVertical() => FitAlong(1, VerticalFit);

    private void FitAlong(int axis, Fit fit)
    {
        if (fit == Fit.Unconstrained || Transform is not LayoutRect rect) return;
        var sizes = Layout.SizesOf(rect, axis);
        rect.SetSize(axis, fit == Fit.MinSize ? sizes.Min : sizes.Preferred);
    }

    private void Change(ref Fit current, Fit value)
    {
        if (current == value) return;
        current = value;
        if (HasOwner) OnEnabled();
    }

    protected internal override void OnEnabled()
    {
        if (Transform is LayoutRect rect) Layout.Mark(rect);
    }
}

/// <summary>FitInParent makes the rectangle as large as its parent allows.</summary>
/// <remarks>EnvelopeParent makes it just large enough to cover the whole parent.</remarks>
public enum AspectMode { None, WidthControlsHeight, HeightControlsWidth, FitInParent, EnvelopeParent }

/// <summary>Keeps the aspect ratio (width divided by height) of its rectangle.</summary>
public class AspectRatioFitter : Component, ILayoutController
{
    [Authored] public virtual AspectMode Mode { get; set => Change(ref field, value); }
    [Authored] public virtual float AspectRatio { get; set => Change(ref field, Math.Clamp(value, 0.001f, 1000)); } = 1;

    public bool DrivesChildren => false;
    public virtual void SetLayoutHorizontal() => Adjust();
    public virtual void SetLayoutVertical() => Adjust();

    protected internal override void OnEnabled() => Adjust();
    protected internal override void OnRectChanged() => Adjust();

    private void Change<T>(ref T current, T value)
    {
        if (EqualityComparer<T>.Default.Equals(current, value)) return;
        current = value;
        if (HasOwner) Adjust();
    }

    private void Adjust()
    {
        if (!IsActiveAndEnabled || Transform is not LayoutRect rect) return;
        switch (Mode)
        {
            case AspectMode.WidthControlsHeight: rect.SetSize(1, rect.Size.X / AspectRatio); break;
            case AspectMode.HeightControlsWidth: rect.SetSize(0, rect.Size.Y * AspectRatio); break;
            case AspectMode.FitInParent or AspectMode.EnvelopeParent when rect.ParentRect is { } parent:
                var available = parent.Size;
                bool byHeight = available.X > available.Y * AspectRatio == (Mode == AspectMode.FitInParent);
                var size = byHeight
                    ? new Vector2(available.Y * AspectRatio, available.Y)
                    : new Vector2(available.X, available.X / AspectRatio);
                rect.Set(Vector2.Zero, Vector2.One, Vector2.Zero, size - available);
                break;
        }
    }
}
