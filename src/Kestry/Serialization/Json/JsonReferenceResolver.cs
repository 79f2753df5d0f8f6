using Newtonsoft.Json;
using Newtonsoft.Json.Linq;
using Newtonsoft.Json.Serialization;

namespace Kestry.Serialization.Json;

/// <summary>Resolves references ("$ref") to objects ("$id") during deserialization.</summary>
internal sealed class JsonReferenceResolver(Func<JsonReader> openReader, Newtonsoft.Json.JsonSerializer serializer)
    : IReferenceResolver
{
    private readonly Dictionary<string, object?> _resolved = [];
    private Dictionary<string, JObject>? _savedObjects;

    public void AddReference(object context, string reference, object value) => _resolved[reference] = value;

    public object ResolveReference(object context, string reference)
    {
        if (_resolved.TryGetValue(reference, out var value)) return value!;
        // Prevents endless recursion if the object refers to itself.
        _resolved[reference] = null;
        // An object is skipped if it was saved in a member that the app no longer has. Read it now, because another
        // object refers to it.
        _savedObjects ??= FindObjectsWithId((JContainer)JToken.Load(openReader()));
        if (_savedObjects.TryGetValue(reference, out var json)) value = serializer.Deserialize(json.CreateReader());
        _resolved[reference] = value;
        return value!;
    }

    private static Dictionary<string, JObject> FindObjectsWithId(JContainer json)
    {
        var objects = json.DescendantsAndSelf().OfType<JObject>().Where(static item => item.ContainsKey("$id"));
        return objects.ToDictionary(static item => (string)item["$id"]!);
    }

    // Only needed for writing.
    public string GetReference(object context, object value) => throw new NotSupportedException();
    public bool IsReferenced(object context, object value) => throw new NotSupportedException();
}
