namespace Kestry.UI;

/// <summary>A heading with a toggle that expands and collapses its section.</summary>
public class KUIExpandableSection : Component, IKUIElement
{
    [Authored] private KUIExpandableLayoutElement? _expandable = null;
    [Authored] private KUIToggleButton? _toggle = null;
    [Authored] private SpriteSwapper? _stateIndicator = null;

    private bool _isOpen;

    protected override void OnStart() => OnValueChanged(_toggle is { Value: true });

    protected override void OnEnabled()
    {
        if (_toggle != null) _toggle.ValueChanged += OnValueChanged;
    }

    protected override void OnDisabled()
    {
        if (_toggle != null) _toggle.ValueChanged -= OnValueChanged;
    }

    private void OnValueChanged(bool isOpen)
    {
        if (isOpen == _isOpen) return;
        _isOpen = isOpen;
        if (_stateIndicator != null) _stateIndicator.Next();
        if (_expandable == null) return;
        if (isOpen) _expandable.Open();
        else _expandable.Close();
    }
}

/// <summary>Images on top of a section, tinted with the background color of the style.</summary>
/// <remarks>Not used by this app.</remarks>
public class KUIExpandableSectionOverlay : Component, IKUIStylable
{
    [Authored] private List<KUIImage?> _images = [];
    [Authored] private KUIStyleResource? _style = null;
    private Color _color = Color.White;

    public KUIStyleResource? Style { set => SetStyle(value); }
    public Color Color { get => _color; set => SetColor(value); }

    public void SetStyle(KUIStyleResource? style)
    {
        if (style == null) return;
        _style = style;
        SetColor(_style.BackgroundColor);
    }

    public void SetColor(Color color)
    {
        _color = color;
        foreach (var image in _images)
            if (image != null) image.Color = color;
    }
}
