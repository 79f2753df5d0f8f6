using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Tests;

/// <summary>Whoever follows "src/Vellox/README.md" has another friend.</summary>
public sealed class NextFriendTests
{
    [Fact]
    public void The_sixth_friend_is_chosen_out_of_the_tray_and_walks()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Follow("A new friend", ("Pip", "Quill"));
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter is not null);
        play.Change("Quill");

        var friend = CharacterUtilities.ActiveCharacter!.SceneObject!.Transform;
        var goal = friend.Position + new Vector3(0, 0, -3);
        play.Lead(() => goal, until: () => Vector3.Distance(friend.Position, goal) < 1);
    }

    [Fact]
    public void A_copy_with_the_id_of_another_friend_is_told_and_takes_nobody_away()
    {
        using var content = new TestContent().IncludeGameContent();
        content.Write("quill/Friends/Known/Quill.asset.json", """{"type": "CharacterDescriptorAsset", "_data": {"_id": "Tansy", "_template": "Friends/Tansy"}}""");
        using var play = new Play();
        play.StartIn("SaltmereBay");
        play.Tap("Tansy");
        play.StepUntil(static () => CharacterUtilities.ActiveCharacter is not null);
        Assert.Contains(play.LogLines, static line => line.Contains("\"Quill\"", StringComparison.Ordinal));
    }
}
