using Kestry.Tagging;
using Kestry.Types;

namespace Kestry.Vellox.Stages;

public sealed class EStageType : TypeSafeEnum
{
    public static readonly EStageType None = new();
    /// <summary>Outdoors, with a character that walks.</summary>
    public static readonly EStageType Adventure = new();
    /// <summary>A room that the player furnishes.</summary>
    public static readonly EStageType Dollhouse = new();

    private EStageType() { }

    public static implicit operator EStageType(string value) => CastedImplicitOperator<EStageType>(value);
}

public sealed class StageTags(string value) : Tag(value)
{
    /// <summary>The parent object of the player characters.</summary>
    public static readonly StageTags CharactersAnchor = new("CharactersAnchor");
    /// <summary>The marker at the destination of the player character.</summary>
    public static readonly StageTags CharacterNavigationMarker = new("CharacterNavigationMarker");
    /// <summary>The character that the player controls now.</summary>
    public static readonly StageTags PlayerCharacter = new("PlayerCharacter");
    public static readonly StageTags Spawn = new("Spawn");
    /// <summary>
    /// The object that collects tokens by touching them: the character that the player currently controls.
    /// </summary>
    public static readonly StageTags TokenLooter = new("TokenLooter");
}
