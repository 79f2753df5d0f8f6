using Kestry.Saving;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>
/// Shimmer that was earned and has yet to reach the bar. Whatever comes in between, a program that ends or a child who leaves, it is paid in the place
/// that comes next.
/// </summary>
public static class PendingShimmer
{
    private const string Key = "PosterActivityOwedShimmers";           // posters were the first to promise some
    /// <summary>Nobody is owed more between two places, but a stored number may be any: a hundred thousand would hold up the next place for ever.</summary>
    private const int Most = 200;

    private static int Count
    {
        get => SaveManager.IsInstanceNull ? 0 : Math.Clamp(SaveManager.Instance.Load(Key, 0), 0, Most);
        set
        {
            if (!SaveManager.IsInstanceNull) SaveManager.Instance.Save(Key, value);
        }
    }

    public static void Add(int count) => Count += count;

    /// <summary>Somebody else promises them from now on, or has paid them.</summary>
    public static void Remove(int count) => Count -= count;

    /// <summary>One of them pays itself when it arrives.</summary>
    public static void RemoveWhenCollected(IToken token) => token.CollectionEnded += OnPaid;

    private static void OnPaid(IToken token)
    {
        token.CollectionEnded -= OnPaid;
        Remove(1);
    }

    /// <summary>They reach the bar at once.</summary>
    public static void Grant(int count)
    {
        Remove(count);
        for (int i = 0; i < count; i++) Shimmer.Earn();
    }

    public static void GrantAll() => Grant(Count);
}
