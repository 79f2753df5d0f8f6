namespace Kestry.Characters;

/// <summary>Walks a character.</summary>
public interface ICharacterNavigator
{
    Navigator? Agent { get; }
    /// <summary>Something holds it, such as a bench on which it sits.</summary>
    bool IsOnAnchor { get; }
    CharacterNavigatorSettings? Settings { get; set; }
    void SetEnabled(bool isEnabled);
    void SetPosition(Vector3 position);
    void SetTarget(ICharacterNavigatorTarget? target);
    /// <summary>Asks whoever holds it to let it go.</summary>
    void InvokeDeanchor();
}

/// <summary>Where the child has sent a character.</summary>
public interface ICharacterNavigatorTarget
{
    Vector3 Position { get; }
}

public sealed class CharacterNavigatorSettings : SettingsAsset;

/// <summary>How characters walk at a place.</summary>
public sealed class CharacterNavigatorSettingsProvider : Component
{
    [Authored] private CharacterNavigatorSettings? _settings = null;

    public CharacterNavigatorSettings? Settings => _settings;
}
