namespace Kestry.UI;

/// <summary>Lets the operators lead a button elsewhere, or put the question for a grown-up before it.</summary>
public class KestryUIConfiguration : SettingsAsset
{
    public const string ConfigFilename = "KestryUI", ButtonEffects = "ButtonEffects";

    private readonly Dictionary<string, ButtonEffectsSettings> _buttonEffectsSettings = [];

    public Dictionary<string, ButtonEffectsSettings> ButtonEffectsSettings => _buttonEffectsSettings;
}
