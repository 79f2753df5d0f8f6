using Kestry.Characters;

namespace Kestry.Vellox.Skills;

/// <summary>A friend walks in another way for a while, and gets its own way back, whoever is played by then.</summary>
internal sealed class NavigatorSettingsOverride
{
    private ICharacterNavigator? _who;
    private CharacterNavigatorSettings? _own;

    public void Apply(ICharacter? friend, CharacterNavigatorSettings? manners)
    {
        Restore();
        if (manners is null || friend?.GetCachedComponent<ICharacterNavigator>() is not { } who) return;
        (_who, _own) = (who, who.Settings);
        who.Settings = manners;
    }

    public void Restore()
    {
        if (_who is { } who && !EngineObject.IsMissing(who)) who.Settings = _own;
        (_who, _own) = (null, null);
    }
}
