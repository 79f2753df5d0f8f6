using System.Diagnostics.CodeAnalysis;

namespace Kestry.Extensions;

/// <remarks>Not used by this app.</remarks>
public static class IListExtensions
{
    public static T? GetRandom<T>(this IList<T> self)
    {
        if (self is null) throw new ArgumentOutOfRangeException(nameof(self));
        return self.Count == 0 ? default : self[Dice.Range(0, self.Count)];
    }

    public static bool IsNullOrEmpty<T>([NotNullWhen(false)] this IList<T>? self) => self is null or { Count: 0 };

    public static void Shuffle<T>(this IList<T> self, Random random)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(random);
        for (int n = self.Count; n > 1;)
        {
            int k = random.Next(n--);
            (self[k], self[n]) = (self[n], self[k]);
        }
    }

    public static void Sort<T>(this IList<T> self, IComparer<T>? comparer = null)
    {
        ArgumentNullException.ThrowIfNull(self);
        var sorted = new List<T>(self);
        sorted.Sort(comparer);
        self.Clear();
        foreach (var element in sorted) self.Add(element);
    }

    public static T[] ToArray<T>(this IList<T> self)
    {
        if (self is null) throw new ArgumentOutOfRangeException(nameof(self));
        var array = new T[self.Count];
        self.CopyTo(array, 0);
        return array;
    }
}

public static class EnumerableExtensions
{
    public static void ForEach<T>(this IEnumerable<T> ie, Action<T> action)
    {
        foreach (var element in ie) action(element);
    }
}

public static class DelegateExtensions
{
    public static void SafeInvoke(this Action? action) => Guard.Raise(action);
    public static void SafeInvoke<T>(this Action<T>? action, T value) => Guard.Raise(action, value);
    public static void SafeInvoke<T0, T1>(this Action<T0, T1>? action, T0 obj0, T1 obj1) =>
        Guard.Raise(action, obj0, obj1);
}
