namespace Engine;

/// <summary>
/// Defines how much space its rectangle requests in a layout group. If a value is below 0, the image, text or group on
/// the same object determines this size instead.
/// </summary>
public class LayoutElement : Component, ILayoutSource, ILayoutIgnorer
{
    private Vector2 _min = new(-1), _preferred = new(-1), _flexible = new(-1);

    [Authored] public virtual float MinWidth { get => _min.X; set => Change(ref _min.X, value); }
    [Authored] public virtual float MinHeight { get => _min.Y; set => Change(ref _min.Y, value); }
    [Authored] public virtual float PreferredWidth { get => _preferred.X; set => Change(ref _preferred.X, value); }
    [Authored] public virtual float PreferredHeight { get => _preferred.Y; set => Change(ref _preferred.Y, value); }
    [Authored] public virtual float FlexibleWidth { get => _flexible.X; set => Change(ref _flexible.X, value); }
    [Authored] public virtual float FlexibleHeight { get => _flexible.Y; set => Change(ref _flexible.Y, value); }
    [Authored] public virtual int LayoutPriority { get; set; } = 1;

    /// <summary>True if the surrounding layout group neither moves this element nor reserves space for it.</summary>
    [Authored]
    public virtual bool IgnoresLayout
    {
        get;
        set
        {
            if (field == value) return;
            field = value;
            MarkLayout();
        }
    }

    public virtual LayoutSizes SizesAlong(int axis) =>
        axis == 0 ? new(MinWidth, PreferredWidth, FlexibleWidth) : new(MinHeight, PreferredHeight, FlexibleHeight);

    public virtual void CalculateLayoutInputHorizontal() { }
    public virtual void CalculateLayoutInputVertical() { }

    protected internal override void OnEnabled() => MarkLayout();
    protected internal override void OnDisabled() => MarkLayout();

    private void Change(ref float current, float value)
    {
        if (current == value) return;
        current = value;
        MarkLayout();
    }

    protected void MarkLayout()
    {
        if (HasOwner && Transform is LayoutRect rect) Layout.Mark(rect);
    }
}
