namespace Kestry.Serialization.MessagePack;

/// <summary>Contains each supported kind of collection, to test the formatters.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class MessagePackSerializerTestsDataContract
{
    public Dictionary<int, float>? DictionaryIntFloat { get; set; }
    public IDictionary<int, float>? IDictionaryIntFloat { get; set; }
    public float[]? FloatArray { get; set; }
    public int[]? IntArray { get; set; }
    public List<string>? ListString { get; set; }
}
