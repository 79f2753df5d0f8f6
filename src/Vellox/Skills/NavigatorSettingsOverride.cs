using Kestry.Characters;

namespace Kestry.Vellox.Skills;

/// <summary>
/// Replaces the navigator settings of a character for some time. Restores the settings of that character even if the
/// player has switched to another one.
/// </summary>
internal sealed class NavigatorSettingsOverride
{
    private ICharacterNavigator? _navigator;
    private CharacterNavigatorSettings? _originalSettings;

    public void Apply(ICharacter? character, CharacterNavigatorSettings? settings)
    {
        Restore();
        if (settings is null || character?.GetCachedComponent<ICharacterNavigator>() is not { } navigator) return;
        (_navigator, _originalSettings) = (navigator, navigator.Settings);
        navigator.Settings = settings;
    }

    public void Restore()
    {
        if (_navigator is { } navigator && !EngineObject.IsMissing(navigator)) navigator.Settings = _originalSettings;
        (_navigator, _originalSettings) = (null, null);
    }
}
