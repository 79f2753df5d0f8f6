using Kestry.Characters;
using Kestry.Core;

namespace Kestry.Vellox.Characters;

public static class CharacterUtilities
{
    private static readonly string[] s_playerCharacterIDs = ["Tansy", "Garrow", "Wrenna", "Coralie", "Brisa"];

    /// <summary>The loaded ones, always in the same order.</summary>
    public static List<ICharacter>? GetStageCharacters() =>
        CoreServices.Get<ICharactersService>() is { } characters ? [.. s_playerCharacterIDs.Select(characters.GetCharacter).OfType<ICharacter>()] : null;
}
