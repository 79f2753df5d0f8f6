using Kestry.Saving;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>
/// Shimmer that was earned and has yet to reach the bar. Whatever comes in between, a program that ends or a child who leaves, it is paid in the place
/// that comes next.
/// </summary>
public static class PromisedShimmer
{
    private const string Key = "PosterActivityOwedShimmers";           // posters were the first to promise some

    public static int Count
    {
        get => SaveManager.IsInstanceNull ? 0 : SaveManager.Instance.Load(Key, 0);
        set
        {
            if (!SaveManager.IsInstanceNull) SaveManager.Instance.Save(Key, Math.Max(0, value));
        }
    }

    /// <summary>One of them.</summary>
    public static void Follow(IToken token) => token.CollectionEnded += OnPaid;

    private static void OnPaid(IToken token)
    {
        token.CollectionEnded -= OnPaid;
        Count--;
    }

    public static void PayAll()
    {
        for (int left = Count; left > 0; left--, Count--) Shimmer.Earn();
    }
}
