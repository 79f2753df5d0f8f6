using Kestry.Saving;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>
/// Shimmer that the player has earned, but that has not reached the bar yet. If the player leaves the stage or quits the game in the meantime, the shimmer is
/// granted in the next stage.
/// </summary>
public static class PendingShimmer
{
    private const string Key = "PosterActivityOwedShimmers";           // an old name in the save files of players: posters were the first activity with pending shimmer
    /// <summary>
    /// Far more than a player can have pending when a stage is left. A damaged save file could contain any number, and granting 100,000 shimmers would
    /// freeze the game while the next stage loads.
    /// </summary>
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

    /// <summary>Removes pending shimmers that have been granted, or that other code has added a second time.</summary>
    public static void Remove(int count) => Count -= count;

    /// <summary>Removes one pending shimmer when the token has been collected, because the token adds its point to the bar itself.</summary>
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
