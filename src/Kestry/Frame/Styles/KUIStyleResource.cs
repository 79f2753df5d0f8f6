using Kestry.Colors;

namespace Kestry.UI;

/// <summary>The colours of a family of screens. All of them can be made from the primary one.</summary>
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

    public static readonly Color32 ToggleSwitchActiveColor = new(57, 185, 126, 255), ToggleSwitchInactiveColor = new(213, 217, 218, 255);

    [Authored] private Color32 _primaryColor = Defaults.PrimaryColor, _neutralColor = Defaults.NeutralColor, _disabledColor = Defaults.DisabledColor;
    [Authored] private Color32 _textColor = Defaults.PrimaryColor;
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
    public ColorBlock ToggleSwitchColors { get => _toggleSwitchColors; set => _toggleSwitchColors = value; }
    public GrayscaleColorBlock GrayscaleColors { get => _grayscaleColors; set => _grayscaleColors = value; }
    /// <summary>Tints grey pictures; there is none without a shader.</summary>
    public Material? GrayscaleMaterial { get; set; }

    public static bool ShouldStyleBackground(KUIStyleMask mask) => mask.HasFlag(KUIStyleMask.Background);
    public static bool ShouldStyleText(KUIStyleMask mask) => mask.HasFlag(KUIStyleMask.Text);
}
