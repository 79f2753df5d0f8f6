namespace Kestry.Serialization.MessagePack;

/// <summary>One of each kind of collection, to try the formatters on.</summary>
public sealed class MessagePackSerializerTestsDataContract
{
    public Dictionary<int, float>? DictionaryIntFloat { get; set; }
    public IDictionary<int, float>? IDictionaryIntFloat { get; set; }
    public float[]? FloatArray { get; set; }
    public int[]? IntArray { get; set; }
    public List<string>? ListString { get; set; }
}
