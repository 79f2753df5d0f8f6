namespace Kestry.UI;

/// <summary>A heading that opens and closes what belongs to it.</summary>
public class KUIExpandableSection : Component, IKUIElement
{
    [Authored] private KUIExpandableLayoutElement? _expandable = null;
    [Authored] private KUIToggleButton? _toggle = null;
    [Authored] private SpriteSwapper? _stateIndicator = null;

    private bool _isOpen;

    /// <summary>A heading that is on from the beginning has it open.</summary>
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

/// <summary>Pictures over a section in the colour of the screen's ground.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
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
