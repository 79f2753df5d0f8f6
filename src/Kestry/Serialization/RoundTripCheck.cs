using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.CompilerServices;
using System.Text;
using Kestry.Serialization.Json;
using Newtonsoft.Json;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization;

/// <summary>
/// Whoever writes asks the reader. What would not come back whole is refused while somebody is there to hear of it, instead of being missed at the next
/// start.
/// </summary>
/// <remarks>
/// A record is whole when all of its fields have come back, or else all that can be seen of it. A collection is whole when all lies in it that lay there.
/// For this each of them is made once more: its constructor must not do anything else.
/// </remarks>
internal sealed class RoundTripCheck
{
    private const string Rule = "A record keeps what is public and can be set, one that is marked as [Serializable] all of its fields, "
        + "and a collection what lies in it. What need not last is marked as [JsonIgnore]";

    private static readonly ConcurrentDictionary<Type, FieldInfo[]> fields = [];

    /// <summary>What was looked at already, what it has become, and what it has lost.</summary>
    private readonly Dictionary<object, (object Read, string? Loss)> met = new(ReferenceEqualityComparer.Instance);

    /// <param name="read">Makes it from what was just written.</param>
    public static void Check(object? saved, Func<object?> read)
    {
        if (new RoundTripCheck().FindLoss(saved, Read(saved, read)) is { } loss) throw new InvalidDataException($"this cannot be saved whole: {saved?.GetType()}{loss}. {Rule}");
    }

    /// <summary>For those who say themselves what is kept of them: somebody has to be able to read that.</summary>
    /// <inheritdoc cref="Check"/>
    public static object? Read(object? saved, Func<object?> read)
    {
        try
        {
            return read();
        }
        catch (Exception e)
        {
            throw new InvalidDataException($"{saved?.GetType()} cannot be saved, since nobody could read it: {e.GetBaseException().Message}", e);
        }
    }

    /// <summary>The way to the first part that differs, and how.</summary>
    private string? FindLoss(object? saved, object? read)
    {
        if (saved == read || saved is null && read is IEnumerable all && !all.Cast<object?>().Any()) return null;            // what cannot be nothing comes back empty
        if (saved is null || read is null || !IsOfItsKind(read, saved.GetType())) return Tell(saved, read);
        if (IsPlain(saved)) return IsEqual(saved, read) ? null : Tell(saved, read);
        if (met.TryGetValue(saved, out var before) && before.Read == read) return before.Loss;
        RuntimeHelpers.EnsureSufficientExecutionStack();
        met[saved] = (read, null);                           // it may lie in itself
        var loss = IsCollection(saved) ? FindLossInCollection(saved, read) : FindLossInRecord(saved, read);
        met[saved] = (read, loss);
        return loss;
    }

    private static string Tell(object? saved, object? read)
    {
        var kind = saved is null || read is null || saved.GetType() == read.GetType() ? "" : $", a {read.GetType()}";
        return $" would not be {saved ?? "nothing"} any more, but {read ?? "nothing"}{kind}";
    }

    // ---- Values ----

    private static bool IsOfItsKind(object read, Type saved) => read.GetType() == saved || read.GetType() == RecordTypes.StoredTypeFor(saved);

    private static bool IsPlain(object value)
    {
        var type = value.GetType();
        return type.IsEnum || value is string || RecordTypes.IsSystem(type) && !type.IsGenericType && value is not IEnumerable;
    }

    private static bool IsEqual(object saved, object read) => saved switch
    {
        string text => text.Equals(read) || InAFile(text).Equals(read),
        DateTime time => IsEqual(time, (DateTime)read),
        _ => saved.Equals(read)
    };

    /// <summary>The hour that summer time leaves out comes back as the next one.</summary>
    private static bool IsEqual(DateTime saved, DateTime read) => saved.Kind == read.Kind && saved.ToUniversalTime() == read.ToUniversalTime();

    /// <summary>A name that was cut short may end with half a letter.</summary>
    private static string InAFile(string text) => Encoding.UTF8.GetString(Encoding.UTF8.GetBytes(text));

    // ---- Records ----

    private string? FindLossInRecord(object saved, object read)
    {
        if (Array.TrueForAll(FieldsOf(saved.GetType()), field => FindLoss(field.GetValue(saved), field.GetValue(read)) is null)) return null;
        var members = RecordContracts.Instance.MembersOf(saved.GetType());
        foreach (var member in members)
            if (FindLoss(ValueOf(member, saved), ValueOf(member, read)) is { } loss) return $".{member.UnderlyingName}{loss}";
        // What nobody sees beside them, as something that was worked out once, need not come back.
        return members.Count > 0 ? null : " would come back empty";
    }

    /// <summary>But for who waits for it now.</summary>
    private static FieldInfo[] FieldsOf(Type type) =>
        fields.GetOrAdd(type, static type => [.. RecordTypes.FieldsOf(type).Where(static field => !field.FieldType.IsSubclassOf(typeof(Delegate)))]);

    /// <summary>Nothing for what is worked out and has no answer, as the best of none.</summary>
    private static object? ValueOf(JsonProperty member, object record)
    {
        try
        {
            return member.ValueProvider!.GetValue(record);
        }
        catch (JsonSerializationException)
        {
            return null;
        }
    }

    // ---- Collections ----

    /// <summary>An own type that can be walked through may be a record all the same.</summary>
    private static bool IsCollection(object value) =>
        value is IEnumerable && (RecordTypes.IsSystem(value.GetType()) || RecordContracts.Instance.ResolveContract(value.GetType()) is not JsonObjectContract);

    private string? FindLossInCollection(object saved, object read)
    {
        if (FindMemberBeside(read.GetType()) is { } member) return $" would have no {member.UnderlyingName} any more";
        if (IgnoresCase(saved) && !IgnoresCase(read)) return " would tell \"a\" from \"A\"";
        if (saved is IDictionary table) return FindLossInTable(table, (IDictionary)read);
        return FindLossInList([.. ((IEnumerable)saved).Cast<object?>()], [.. ((IEnumerable)read).Cast<object?>()]);
    }

    private static JsonProperty? FindMemberBeside(Type collection) =>
        RecordTypes.IsSystem(collection) ? null : RecordContracts.Instance.MembersOf(collection).FirstOrDefault(static member => member.Writable);

    private static bool IgnoresCase(object collection) =>
        collection.GetType().GetProperty("Comparer")?.GetValue(collection) is IEqualityComparer<string> comparer && comparer.Equals("a", "A");

    private string? FindLossInTable(IDictionary saved, IDictionary read)
    {
        if (saved.Count != read.Count) return $" would not have {saved.Count} keys any more, but {read.Count}";
        object[] keys = [.. read.Keys.Cast<object>()];
        int place = 0;
        foreach (DictionaryEntry entry in saved)
        {
            // One that equals only itself lies where it lay.
            var key = read.Contains(entry.Key) ? entry.Key : keys[place];
            if ((FindLoss(entry.Key, key) ?? FindLoss(entry.Value, read[key])) is { } loss) return $"[{entry.Key}]{loss}";
            place++;
        }
        return null;
    }

    private string? FindLossInList(object?[] saved, object?[] read)
    {
        if (saved.Length != read.Length) return $" would not hold {saved.Length} any more, but {read.Length}";
        for (int i = 0; i < saved.Length; i++)
            if (FindLoss(saved[i], read[i]) is { } loss) return $"[{i}]{loss}";
        return null;
    }
}
