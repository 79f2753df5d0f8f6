using Kestry.Characters;

namespace Kestry.Vellox.Skills;

/// <summary>A friend walks in another way for a while, and gets its own way back, whoever is played by then.</summary>
internal sealed class WalkingManners
{
    private ICharacterNavigator? _who;
    private CharacterNavigatorSettings? _own;

    public void Lend(ICharacter? friend, CharacterNavigatorSettings? manners)
    {
        TakeBack();
        if (manners is null || friend?.GetCachedComponent<ICharacterNavigator>() is not { } who) return;
        (_who, _own) = (who, who.Settings);
        who.Settings = manners;
    }

    public void TakeBack()
    {
        if (_who is { } who && !EngineObject.IsMissing(who)) who.Settings = _own;
        (_who, _own) = (null, null);
    }
}
