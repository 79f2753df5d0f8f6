using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>
/// What others refer to by its number while a text is read. An update may have taken away the member in which it was written: then it is looked up in the text.
/// </summary>
internal sealed class JsonReferenceResolver(Func<JsonReader> open, Newtonsoft.Json.JsonSerializer mapper) : IReferenceResolver
{
    private readonly Dictionary<string, object?> known = [];
    private Dictionary<string, JObject>? written;

    public void AddReference(object context, string reference, object value) => known[reference] = value;

    public object ResolveReference(object context, string reference)
    {
        if (known.TryGetValue(reference, out var record)) return record!;
        known[reference] = null;                             // it may refer to itself
        written ??= FindNumbered((JContainer)JToken.Load(open()));
        return (known[reference] = written.TryGetValue(reference, out var text) ? mapper.Deserialize(text.CreateReader()) : null)!;
    }

    private static Dictionary<string, JObject> FindNumbered(JContainer text) =>
        text.DescendantsAndSelf().OfType<JObject>().Where(static one => one.ContainsKey("$id")).ToDictionary(static one => (string)one["$id"]!);

    // Whoever writes has others.
    public string GetReference(object context, object value) => throw new NotSupportedException();
    public bool IsReferenced(object context, object value) => throw new NotSupportedException();
}
