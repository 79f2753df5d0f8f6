using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Tests;

/// <summary>Adds a character as described in "src/Vellox/README.md".</summary>
public sealed class NewCharacterTests
{
    [Fact]
    public void Character_added_as_in_the_guide_can_be_chosen_and_walks()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Follow("Add a friend", ("Pip", "Quill"));
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        play.ChangeCharacter("Quill");

        var character = CharacterUtilities.ActiveCharacter!.SceneObject!.Transform;
        var goal = character.Position + new Vector3(0, 0, -3);
        play.LeadCharacter(() => goal, until: () => Vector3.Distance(character.Position, goal) < 1);
    }

    [Fact]
    public void Character_with_a_duplicate_ID_is_logged_and_ignored()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("quill/Friends/Known/Quill.asset.json", """{"type": "CharacterDescriptorAsset", "_data": {"_id": "Tansy", "_template": "Friends/Tansy"}}""");
        using var play = new Play();
        play.StartIn("SaltmereBay", "Tansy");
        Assert.Contains(play.LogLines, static line => line.Contains("\"Quill\"", StringComparison.Ordinal));
    }
}
