using Kestry.Saving;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>Shimmer that the player has earned, but that has not reached the bar yet.</summary>
/// <remarks>
/// If the player leaves the stage or quits the game too early, the shimmer is added to the bar in the next stage.
/// </remarks>
public static class PendingShimmer
{
    // An old name in the save files of players: posters were the first activity that saved shimmers which the player
    // had not collected yet.
    private const string Key = "PosterActivityOwedShimmers";
    /// <summary>Maximum number of pending shimmers. Players have far fewer when they leave a stage.</summary>
    /// <remarks>
    /// A damaged save file could contain any number. Granting 100,000 shimmers would freeze the game while the next
    /// stage loads.
    /// </remarks>
    private const int MaxCount = 200;

    private static int Count
    {
        get => SaveManager.IsInstanceNull ? 0 : Math.Clamp(SaveManager.Instance.Load(Key, 0), 0, MaxCount);
        set
        {
            if (!SaveManager.IsInstanceNull) SaveManager.Instance.Save(Key, value);
        }
    }

    public static void Add(int count) => Count += count;

    /// <summary>
    /// Call this method when shimmers have been granted, or when two classes have passed the same shimmers to
    /// <see cref="Add"/>.
    /// </summary>
    public static void Remove(int count) => Count -= count;

    /// <summary>
    /// Removes one pending shimmer when the player has collected this token. The token itself adds the shimmer to the
    /// shimmer bar, so it must not be granted again.
    /// </summary>
    public static void RemoveWhenCollected(IToken token) => token.CollectionEnded += OnCollected;

    private static void OnCollected(IToken token)
    {
        token.CollectionEnded -= OnCollected;
        Remove(1);
    }

    /// <summary>Adds the shimmers to the bar immediately, without an animation.</summary>
    public static void Grant(int count)
    {
        Remove(count);
        for (int i = 0; i < count; i++) Shimmer.Earn();
    }

    public static void GrantAll() => Grant(Count);
}
