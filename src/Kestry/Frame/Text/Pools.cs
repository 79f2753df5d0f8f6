using Kestry.Patterns.Pooling;

namespace Kestry.UI;

/// <summary>Lines of text for longer contents.</summary>
public class KUITextPool : GameObjectPool
{
    public const string DefaultInstanceName = "Text";

    [Authored] private FontData _fontData = FontData.Default;
    [Authored] private Color _color = Color.White;
    [Authored] private bool _raycastTarget = false;
    [Authored] private float _fillInterval = 0.1f;
    [Authored] private int _fillCount = 0;
    [Authored] private string _instanceName = DefaultInstanceName;

    public FontData FontData { get => _fontData; set => _fontData = value; }

    protected override void OnWake()
    {
        base.OnWake();
        ContainerName = nameof(KUITextPool);
        ActionOnCreate += Prepare;
        TemporalFill(_fillCount, _fillInterval);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ActionOnCreate -= Prepare;
    }

    private void Prepare(SceneObject? made)
    {
        if (made == null) return;
        made!.Name = _instanceName;
        var text = made.Add<KUIText>();
        (text.AlignByGeometry, text.Alignment) = (_fontData.AlignByGeometry, _fontData.Alignment);
        (text.Font, text.Size, text.FontStyle) = (_fontData.Font, _fontData.Size, _fontData.Style);
        (text.BestFit, text.MinSize, text.MaxSize) = (_fontData.BestFit, _fontData.MinSize, _fontData.MaxSize);
        (text.HorizontalOverflow, text.VerticalOverflow) = (_fontData.HorizontalOverflow, _fontData.VerticalOverflow);
        (text.LineSpacing, text.RichText) = (_fontData.LineSpacing, _fontData.RichText);
        (text.ReceivesRays, text.Color) = (_raycastTarget, _color);
    }
}

/// <summary>Pictures for longer contents.</summary>
public class KUIImagePool : GameObjectPool
{
    public const string DefaultInstanceName = "Image";

    [Authored] private bool _preserveAspect = true, _raycastTarget = false;
    [Authored] private float _fillInterval = 0.1f;
    [Authored] private int _fillCount = 0;
    [Authored] private string _instanceName = DefaultInstanceName;

    protected override void OnWake()
    {
        base.OnWake();
        ContainerName = nameof(KUIImagePool);
        ActionOnCreate += Prepare;
        TemporalFill(_fillCount, _fillInterval);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ActionOnCreate -= Prepare;
    }

    private void Prepare(SceneObject? made)
    {
        if (made == null) return;
        made!.Name = _instanceName;
        var image = made.Add<KUIImage>();
        (image.PreserveAspect, image.ReceivesRays) = (_preserveAspect, _raycastTarget);
    }
}
