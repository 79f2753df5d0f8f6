using Kestry.Core;
using Kestry.Localization;

namespace Kestry.UI.Components.Text;

/// <summary>
/// Keeps a label inside the box collider on the same object: breaks the text into lines, and shrinks the characters
/// until it fits.
/// </summary>
public class BoundedText : Component
{
    [Authored] public bool IsMultiline;
    [Authored] public float CharacterSizeMin = 0.02f;
    /// <summary>The character size is reduced in steps of this size until all lines fit.</summary>
    /// <remarks>Each step is at most a tenth of the current character size.</remarks>
    [Authored] public float MultilineCharacterSizeStep = 0.5f;
    [Authored] public Color TextColor = Color.Black;
    [Authored] public bool IgnoreTextColor;
    [Authored] private bool _cancelRefreshIfTextSizeIsZero = false;

    private TextMesh? _textMesh;
    private TextSizeCalculator? _sizes;
    private bool _isInitialized;

    /// <summary>The character size that is tried first for each new text.</summary>
    public float DefaultCharacterSize { get; set; }
    public string CurrentText { get; private set; } = "";

    public event Action? OnTextRefreshed;

    protected override void OnStart() => Initialize();

    protected override void OnDestroyed() => _sizes = null;

    public void Initialize()
    {
        if (_isInitialized) return;
        _isInitialized = true;
        _textMesh = Get<TextMesh>();
        if (_textMesh is null) return;
        (DefaultCharacterSize, CurrentText) = (_textMesh.CharacterSize, _textMesh.Value);
        _sizes = new TextSizeCalculator(_textMesh);
        Refresh();
        if (!IgnoreTextColor) SetTextColor(TextColor, true);
    }

    /// <summary>Fits the text again if other code has changed the text of the label directly.</summary>
    protected override void LateUpdate()
    {
        if (_textMesh is null || _textMesh.Value == CurrentText) return;
        _textMesh.CharacterSize = DefaultCharacterSize;
        Refresh();
    }

    public virtual void UpdateText(string text)
    {
        Initialize();
        if (_textMesh is null || _textMesh.Value == text) return;
        _textMesh.CharacterSize = DefaultCharacterSize;
        _textMesh.Value = text;
        Refresh();
    }

    public void ForceRefresh() => Refresh();

    public void SetTextColor(Color color, bool useMaterialColor)
    {
        Initialize();
        TextColor = color;
        if (_textMesh is null) return;
        if (!useMaterialColor) _textMesh.Color = color;
        else if (_textMesh.Material is { } material) material.Color = color;
    }

    /// <summary>Never called. Only <see cref="TextArea"/> calls its own method with this name.</summary>
    public virtual string ParseAndReplaceText(string text) => text;

    private void Refresh()
    {
        if (_textMesh is null || _sizes is null) return;
        if (_cancelRefreshIfTextSizeIsZero && _sizes.Width == 0 && _sizes.Height == 0) return;
        if (Get<BoxCollider>() is { } box) Fit(_textMesh, _sizes, Vector3.Abs(box.Size * box.Transform.WorldScale));
        CurrentText = _textMesh.Value;
        Guard.Raise(OnTextRefreshed);
    }

    private void Fit(TextMesh label, TextSizeCalculator sizes, Vector3 available)
    {
        var text = label.Value;
        label.Value = Wrap();
        if (!IsMultiline) label.Value = label.Value.Replace('\n', ' ');
        else if (MultilineCharacterSizeStep > 0)
            while (available.Y < sizes.Height && label.CharacterSize > CharacterSizeMin)
            {
                float step = Math.Min(MultilineCharacterSizeStep, label.CharacterSize / 10);
                label.CharacterSize = Math.Max(CharacterSizeMin, label.CharacterSize - step);
                label.Value = Wrap();
            }
        if (sizes.Width is var width && width > available.X)
            label.CharacterSize = Math.Max(CharacterSizeMin, label.CharacterSize * available.X / width);

        string Wrap() => LocalizedTextUtility.FormatMultiline(text, available.X, sizes.GetTextWidth);
    }
}

/// <summary>A label in the player's language.</summary>
public class LocalizedText : BoundedText
{
    /// <summary>Shown if there is no text for the key.</summary>
    [Authored] public string DefaultText = "";
    [Authored] public string LocalizedKey = "";

    protected override void OnStart()
    {
        Initialize();
        RefreshText();
        if (CoreServices.Get<ILocalizationService>() is { } service) service.LocaleUpdated += OnLocaleUpdated;
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (CoreServices.Get<ILocalizationService>() is { } service) service.LocaleUpdated -= OnLocaleUpdated;
    }

    private void OnLocaleUpdated(Locale locale)
    {
        if (LocalizedKey.Length > 0) RefreshText();          // without a key, keep the text that was set from code
    }

    public virtual void SetKey(string key)
    {
        LocalizedKey = key;
        RefreshText();
    }

    public virtual void RefreshText()
    {
        var text = LocalizedTextUtility.GetLocalizedText(LocalizedKey, LocalizedKey);
        UpdateText(string.IsNullOrEmpty(text) || text == LocalizedKey ? DefaultText : text);
    }
}
