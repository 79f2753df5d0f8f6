using System.Text;
using Kestry.Collections;
using Kestry.Configurations;
using Kestry.Serialization.Json;
using Newtonsoft.Json;
using JsonSerializer = Kestry.Serialization.Json.JsonSerializer;

namespace Kestry.Inventory.Configurations;

/// <summary>A remote configuration with additional data for items, which is attached to their definitions.</summary>
/// <remarks>There is one for each type of data.</remarks>
public class CustomItemDataConfiguration<T> : FilterableConfiguration where T : class, ICustomItemData
{
    private readonly JsonSerializer _serializer = new();
    private Data? _data;

    public override string Key => "Custom_" + typeof(T).Name;

    protected override void LoadFromJsonFile(JsonFile document)
    {
        try
        {
            _data = _serializer.FromBytes<Data>(Encoding.UTF8.GetBytes(document.ToJson()));
        }
        catch (JsonException e)
        {
            throw new FormatException(e.Message, e);
        }
    }

    /// <summary>Loads the configuration, and adds its data to the definitions.</summary>
    /// <param name="completed">Also called if the request fails, or if the document can't be used.</param>
    public static void AppendCustomItemDataAsync<TConfiguration>(
        GenericKeyedCollection<string, IItemDefinition> definitions, Action? completed)
        where TConfiguration : CustomItemDataConfiguration<T>
    {
        if (definitions.Count == 0)
        {
            Guard.Raise(completed);
            return;
        }
        var configuration = Create<TConfiguration>();
        configuration.Load();
        // Load() reads the document on this device. If there is none that can be used, wait for the server.
        if (configuration._data is not null || configuration.DidReceiveDataServerCallback)
        {
            Finish(configuration);
            return;
        }
        configuration.ServerResponseReceived += Finish;
        configuration.ErrorReceived += Finish;

        void Finish(DynamicConfiguration _)
        {
            configuration.ServerResponseReceived -= Finish;
            configuration.ErrorReceived -= Finish;
            foreach (var (id, data) in configuration._data?.CustomData ?? [])
                if (!definitions.TryGetValue(id, out var definition))
                    definitions.WarnAboutMissing(id, $"document \"{configuration.Key}\"");
                else if (data is not null)
                    Guard.Run(definition.AppendCustomData, data);
            Objects.Destroy(configuration);
            Guard.Raise(completed);
        }
    }

    public static void DetachCustomItemData(GenericKeyedCollection<string, IItemDefinition> definitions)
    {
        foreach (var definition in definitions) definition.DetachCustomData<T>();
    }

    public sealed class Data
    {
        /// <summary>The keys are item IDs. Entries without data are ignored.</summary>
        public Dictionary<string, T?>? CustomData { get; set; }
    }
}
