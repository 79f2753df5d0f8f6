using Kestry.Proxies;
using Kestry.Proxies.Configurations;
using Kestry.Saving;
using Kestry.Scenes;
using Kestry.Tagging;
using Kestry.Theatre;

namespace Kestry.Serialization.MessagePack.AOT;

// Never change the order of the values in this file, because the save files of all players contain the values in this
// order. The numbers in the class names distinguish the formatters of types with the same name, such as "Data".

/// <summary>Writes the nine values that all proxy data has in common.</summary>
/// <remarks>Derived formatters write their own values after these.</remarks>
public abstract class ProxyDataFormatter<T> : RecordFormatter<T> where T : ObjectProxyData, new()
{
    protected ProxyDataFormatter(params Member[] more) : base(
    [
        new Member<AssetReference?>("AssetReference", r => r.AssetReference, (r, v) => r.AssetReference = v),
        new Member<Box>("Bounds", r => r.Bounds, (r, v) => r.Bounds = v),
        new Member<SerializableGuid?>("ID", r => r.ID, (r, v) => r.ID = v),
        new Member<string?>("Name", r => r.Name, (r, v) => r.Name = v),
        new Member<Vector3>("Position", r => r.Position, (r, v) => r.Position = v),
        new Member<Vector3>("Rotation", r => r.Rotation, (r, v) => r.Rotation = v),
        new Member<Vector3>("Scale", r => r.Scale, (r, v) => r.Scale = v),
        new Member<bool>("SerializeData", r => r.SerializeData, (r, v) => r.SerializeData = v),
        new Member<IList<string>?>("Tags", r => r.Tags, (r, v) => r.Tags = v),
        .. more
    ])
    { }
}

public sealed class ObjectProxyDataFormatter3800177434 : ProxyDataFormatter<ObjectProxyData>;

public sealed class ProxyEntryFormatter3493849639() : RecordFormatter<ProxyEntry>(
    new Member<string?>("ProxyObjectType", r => r.ProxyObjectType, (r, v) => r.ProxyObjectType = v),
    new Member<string?>("AssemblyName", r => r.AssemblyName, (r, v) => r.AssemblyName = v),
    new Member<string?>("ID", r => r.ID, (r, v) => r.ID = v));

public sealed class StageDataFormatter838878632()
    : RecordFormatter<StageData>(new Member<List<ProxyEntry>?>("Proxies", r => r.Proxies, (r, v) => r.Proxies = v));

public sealed class DataFormatter2281185697() : RecordFormatter<ProxyResetConfiguration.Data>(
    new Member<ProxyResetConfiguration.Request[]?>("Requests", r => r.Requests, (r, v) => r.Requests = v));

public sealed class RequestFormatter1338718706() : RecordFormatter<ProxyResetConfiguration.Request>(
    new Member<string?>("ID", r => r.ID, (r, v) => r.ID = v),
    new Member<string[]?>("ProxyGuids", r => r.ProxyGuids, (r, v) => r.ProxyGuids = v));

public sealed class SceneLoadSettingsFormatter3631428682() : RecordFormatter<SceneLoadSettings>(
    new Member<bool>("ActivateOnLoad", r => r.ActivateOnLoad, (r, v) => r.ActivateOnLoad = v),
    new Member<string?>("Key", r => r.Key, (r, v) => r.Key = v),
    new Member<LoadMode>("LoadMode", r => r.LoadMode, (r, v) => r.LoadMode = v),
    new Member<int>("Priority", r => r.Priority, (r, v) => r.Priority = v));

public sealed class SerializableTypeFormatter1314258040() : RecordFormatter<SerializableType>(
    new Member<string?>("AssemblyName", r => r.AssemblyName, (r, v) => r.AssemblyName = v),
    new Member<string?>("TypeName", r => r.TypeName, (r, v) => r.TypeName = v));

public sealed class SaveKeyMetadataFormatter649411748() : RecordFormatter<SaveKeyMetadata>(
    new Member<string?>("Description", r => r.Description, (r, v) => r.Description = v),
    new Member<string?>("Key", r => r.Key, (r, v) => r.Key = v),
    new Member<string?>("LastSaveDate", r => r.LastSaveDate, (r, v) => r.LastSaveDate = v));

public sealed class MessagePackSerializerTestsDataContractFormatter2044987320()
    : RecordFormatter<MessagePackSerializerTestsDataContract>(
    new Member<Dictionary<int, float>?>("DictionaryIntFloat", r => r.DictionaryIntFloat, (r, v) => r.DictionaryIntFloat = v),
    new Member<IDictionary<int, float>?>("IDictionaryIntFloat", r => r.IDictionaryIntFloat, (r, v) => r.IDictionaryIntFloat = v),
    new Member<float[]?>("FloatArray", r => r.FloatArray, (r, v) => r.FloatArray = v),
    new Member<int[]?>("IntArray", r => r.IntArray, (r, v) => r.IntArray = v),
    new Member<List<string>?>("ListString", r => r.ListString, (r, v) => r.ListString = v));

public sealed class SerializableGuidFormatter1212472134()
    : ImmutableRecordFormatter<SerializableGuid, SerializableGuidFormatter1212472134.Values>(new ValuesFormatter())
{
    public sealed class Values
    {
        public string? Value;
    }

    protected override Values GetValues(SerializableGuid record) => new() { Value = record.Value };
    protected override SerializableGuid Build(Values values) => new(values.Value!);

    internal sealed class ValuesFormatter()
        : RecordFormatter<Values>(new Member<string?>("Value", r => r.Value, (r, v) => r.Value = v));
}

public sealed class TagFormatter2302540263()
    : ImmutableRecordFormatter<Tag, TagFormatter2302540263.Values>(new ValuesFormatter())
{
    public sealed class Values
    {
        public string? Value;
        public bool? IsReadOnly;
    }

    protected override Values GetValues(Tag record) => new() { Value = record.Value, IsReadOnly = record.IsReadOnly };

    protected override Tag Build(Values values)
    {
        var tag = new Tag(values.Value!);
        if (values.IsReadOnly is { } isReadOnly) tag.IsReadOnly = isReadOnly;
        return tag;
    }

    internal sealed class ValuesFormatter() : RecordFormatter<Values>(
        new Member<string?>("Value", r => r.Value, (r, v) => r.Value = v),
        new Member<bool>("IsReadOnly", r => r.IsReadOnly ?? false, (r, v) => r.IsReadOnly = v));
}
