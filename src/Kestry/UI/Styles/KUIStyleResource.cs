using Kestry.Colors;
using Kestry.Extensions;

namespace Kestry.UI;

/// <summary>The colours of widgets. Most of them can be generated from the primary colour.</summary>
public class KUIStyleResource : SettingsAsset
{
    public static class Defaults
    {
        public static readonly Color32 PrimaryColor = new(0, 0, 0, 255), BackgroundColor = PrimaryColor;
        public static readonly Color32 NeutralColor = new(255, 255, 255, 255), DisabledColor = new(128, 128, 128, 255);
        public static ColorBlock ButtonColors => ColorBlock.Default;
        public static ColorBlock ButtonTextColors => default;
        public static ColorBlock ToggleButtonColors => ColorBlock.Default;
        public static ColorBlock ToggleButtonTextColors => default;
        public static ColorBlock ToggleSwitchColors => ColorBlock.Default;
    }

    public static readonly Color32 ToggleSwitchActiveColor = new(57, 185, 126, 255);
    public static readonly Color32 ToggleSwitchInactiveColor = new(213, 217, 218, 255);

    [Authored] private Color32 _primaryColor = Defaults.PrimaryColor, _neutralColor = Defaults.NeutralColor, _disabledColor = Defaults.DisabledColor;
    [Authored] private Color32 _textColor = Defaults.PrimaryColor;
    /// <summary>
    /// How much darker some of the generated colours are than the primary colour: with 0 they are equal to it, with 1
    /// the darkest are black.
    /// </summary>
    [Authored] public float DarkeningFactor = 0.5f;
    [Authored] private Color32 _backgroundColor = Defaults.BackgroundColor;
    [Authored] private ColorBlock _buttonColors = Defaults.ButtonColors, _buttonTextColors = Defaults.ButtonTextColors;
    [Authored] private ColorBlock _toggleButtonColors = Defaults.ToggleButtonColors, _toggleButtonTextColors = Defaults.ToggleButtonTextColors;
    [Authored] private ColorBlock _toggleSwitchColors = Defaults.ToggleSwitchColors;
    [Authored] private GrayscaleColorBlock _grayscaleColors = GrayscaleColorBlock.DefaultColorBlock;
    [Authored] public Shader? GrayscaleShader;

    public Color32 PrimaryColor { get => _primaryColor; set => _primaryColor = value; }
    public Color32 NeutralColor { get => _neutralColor; set => _neutralColor = value; }
    public Color32 DisabledColor { get => _disabledColor; set => _disabledColor = value; }
    public Color32 TextColor { get => _textColor; set => _textColor = value; }
    public Color32 BackgroundColor { get => _backgroundColor; set => _backgroundColor = value; }
    public ColorBlock ButtonColors { get => _buttonColors; set => _buttonColors = value; }
    public ColorBlock ButtonTextColors { get => _buttonTextColors; set => _buttonTextColors = value; }
    public ColorBlock ToggleButtonColors { get => _toggleButtonColors; set => _toggleButtonColors = value; }
    public ColorBlock ToggleButtonTextColors { get => _toggleButtonTextColors; set => _toggleButtonTextColors = value; }
    /// <summary>
    /// <c>Normal</c> is the colour of a switch that is on, and <c>Disabled</c> that of a switch that is off.
    /// </summary>
    public ColorBlock ToggleSwitchColors { get => _toggleSwitchColors; set => _toggleSwitchColors = value; }
    public GrayscaleColorBlock GrayscaleColors { get => _grayscaleColors; set => _grayscaleColors = value; }
    /// <summary>Tints greyscale images. Null without a <see cref="GrayscaleShader"/>.</summary>
    public Material? GrayscaleMaterial { get; set; }

    public static bool ShouldStyleBackground(KUIStyleMask mask) => mask.HasFlag(KUIStyleMask.Background);
    public static bool ShouldStyleText(KUIStyleMask mask) => mask.HasFlag(KUIStyleMask.Text);

    // ---- Material for greyscale images ----

    protected override void OnEnabled()
    {
        if (GrayscaleShader == null) return;
        GrayscaleMaterial = new Material(GrayscaleShader) { Name = "Grayscale" };
        foreach (var keyword in (string[])["USE_GRAYSCALE_COLORING", "USE_VERTEX_COLORS", "USE_INTERFACE"])
            GrayscaleMaterial.SetKeyword(keyword, true);
        SetColor(GrayscaleMaterial, "_GrayscaleBaseColor", _grayscaleColors.BaseColor);
        SetColor(GrayscaleMaterial, "_GrayscaleHighlightColor", _grayscaleColors.HighlightColor);
        SetColor(GrayscaleMaterial, "_GrayscaleOutlineColor", _grayscaleColors.OutlineColor);
    }

    protected override void OnDisabled()
    {
        if (GrayscaleMaterial != null) Objects.Destroy(GrayscaleMaterial);
        GrayscaleMaterial = null;
    }

    public static void SetColor(Material? material, string propertyName, Color color)
    {
        if (material != null && material.Has(propertyName)) material.Set(propertyName, color);
    }

    // ---- Colour schemes ----

    /// <summary>Generates all other colours from the primary, the neutral and the disabled colour.</summary>
    public void GenerateColorSchemeFromPrimaryColor()
    {
        var (primary, neutral, disabled) = (_primaryColor, _neutralColor, _disabledColor);
        var text = SetCommonColors();
        var black = new Color32(0, 0, 0, 255);
        SetColors(ref _buttonColors, neutral, neutral, Mix(neutral, black, 0.1f), disabled);
        SetColors(ref _buttonTextColors, text, Lighter(primary), primary, Mix(text, disabled, 0.5f));
        SetColors(ref _toggleButtonColors, neutral, neutral, Mix(neutral, primary, 0.5f), disabled);
        SetColors(ref _toggleButtonTextColors, primary, Lighter(primary), text, Mix(primary, disabled, 0.5f));
        _toggleSwitchColors.Highlighted = ToggleSwitchActiveColor.Darken(0.5f);

        static Color32 Lighter(Color32 color) => ((Color)color).Lighten(0.25f);
    }

    /// <summary>
    /// Like <see cref="GenerateColorSchemeFromPrimaryColor"/>, but highlights the selected widget clearly, for use with
    /// a remote control.
    /// </summary>
    public void InitializeAppleTvColors()
    {
        var (primary, neutral, disabled) = (_primaryColor, _neutralColor, _disabledColor);
        var text = SetCommonColors();
        var (selected, pressed) = (primary.Darken(0.25f * DarkeningFactor), primary.Darken(DarkeningFactor));
        SetColors(ref _buttonColors, neutral, selected, pressed, disabled);
        SetColors(ref _buttonTextColors, text, primary, neutral, disabled);
        SetColors(ref _toggleButtonColors, neutral, selected, pressed, disabled);
        SetColors(ref _toggleButtonTextColors, new Color32(0, 0, 0, 255), neutral, neutral, disabled);
        _toggleSwitchColors.Highlighted = ToggleSwitchInactiveColor.Darken(0.5f);
    }

    private Color32 SetCommonColors()
    {
        _textColor = _neutralColor.Invert(includeAlpha: false);
        _backgroundColor = _primaryColor;
        _grayscaleColors = new GrayscaleColorBlock(_primaryColor, Color.White, _primaryColor.Darken(DarkeningFactor));
        _toggleSwitchColors.Normal = ToggleSwitchActiveColor;
        _toggleSwitchColors.Pressed = ToggleSwitchActiveColor.Darken(0.5f);
        _toggleSwitchColors.Disabled = ToggleSwitchInactiveColor;
        return _textColor;
    }

    private static void SetColors(
        ref ColorBlock block, Color32 normal, Color32 highlighted, Color32 pressed, Color32 disabled) =>
        (block.Normal, block.Highlighted, block.Pressed, block.Disabled) = (normal, highlighted, pressed, disabled);

    private static Color32 Mix(Color32 from, Color32 to, float ratio) => Color.Lerp(from, to, ratio);
}

internal static class ColorBlockExtensions
{
    /// <summary>Returns the colour for a state without applying the multiplier, which can be 0 in styles.</summary>
    public static Color WithoutMultiplier(this ColorBlock colors, SelectionState state) =>
        (colors with { Multiplier = 1 }).For(state);
}
