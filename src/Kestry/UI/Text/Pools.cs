using Kestry.Patterns.Pooling;

namespace Kestry.UI;

/// <summary>A pool of objects for the lines and images of longer texts. Can be filled in advance.</summary>
public abstract class TextContentPool(string instanceName) : GameObjectPool
{
    [Authored] protected bool _raycastTarget = false;
    [Authored] private float _fillInterval = 0.1f;
    [Authored] private int _fillCount = 0;
    [Authored] private string _instanceName = instanceName;

    protected abstract void Prepare(SceneObject instance);

    protected override void OnWake()
    {
        base.OnWake();
        ContainerName = GetType().Name;
        ActionOnCreate += OnCreated;
        TemporalFill(_fillCount, _fillInterval);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        ActionOnCreate -= OnCreated;
    }

    private void OnCreated(SceneObject? instance)
    {
        if (instance == null) return;
        instance.Name = _instanceName;
        Prepare(instance);
    }
}

public class KUITextPool() : TextContentPool(DefaultInstanceName)
{
    public const string DefaultInstanceName = "Text";

    [Authored] private FontData _fontData = FontData.Default;
    [Authored] private Color _color = Color.White;

    public FontData FontData { get => _fontData; set => _fontData = value; }

    protected override void Prepare(SceneObject instance)
    {
        var text = instance.Add<KUIText>();
        (text.AlignByGeometry, text.Alignment) = (_fontData.AlignByGeometry, _fontData.Alignment);
        (text.Font, text.Size, text.FontStyle) = (_fontData.Font, _fontData.Size, _fontData.Style);
        (text.BestFit, text.MinSize, text.MaxSize) = (_fontData.BestFit, _fontData.MinSize, _fontData.MaxSize);
        (text.HorizontalOverflow, text.VerticalOverflow) = (_fontData.HorizontalOverflow, _fontData.VerticalOverflow);
        (text.LineSpacing, text.RichText) = (_fontData.LineSpacing, _fontData.RichText);
        (text.ReceivesRays, text.Color) = (_raycastTarget, _color);
    }
}

public class KUIImagePool() : TextContentPool(DefaultInstanceName)
{
    public const string DefaultInstanceName = "Image";

    [Authored] private bool _preserveAspect = true;

    protected override void Prepare(SceneObject instance)
    {
        var image = instance.Add<KUIImage>();
        (image.PreserveAspect, image.ReceivesRays) = (_preserveAspect, _raycastTarget);
    }
}
