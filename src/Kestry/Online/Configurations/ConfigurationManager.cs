using Kestry.Extensions;
using Kestry.Patterns.Singleton;
using Kestry.Serialization.Json;

namespace Kestry.Configurations;

/// <summary>
/// Provides the values of the remote configuration "Configurations", which any code can read by name.
/// </summary>
/// <remarks>Developers can replace this remote configuration with a copy, and change the values in the copy.</remarks>
public sealed class ConfigurationManager : Singleton<ConfigurationManager>
{
    public delegate void ConfigManagerInitialized();

    private ConfigurationManagerConfiguration? _configuration;
    private ConfigurationManagerConfiguration? _customConfiguration;
    private ConfigurationManagerConfiguration? _currentConfiguration;

    static ConfigurationManager() => Statics.Resetting += static () => OnConfigManagerInitialized = null;

    /// <summary>Raised each time the values of the remote configuration have changed.</summary>
    public static event ConfigManagerInitialized? OnConfigManagerInitialized;

    public ConfigurationManagerConfiguration? CurrentConfiguration => _currentConfiguration;
    public bool IsUsingCustomFile => _currentConfiguration is not null && _currentConfiguration == _customConfiguration;

    /// <summary>Loads the remote configuration on the first call.</summary>
    /// <remarks>
    /// Each call also discards the changes of developers: it resets their copy of the configuration, and uses the
    /// original again.
    /// </remarks>
    public override void Initialize()
    {
        _customConfiguration ??= DynamicConfiguration.Create<ConfigurationManagerConfiguration>();
        if (_configuration is null)
        {
            _configuration = DynamicConfiguration.Create<ConfigurationManagerConfiguration>();
            _configuration.Updated += OnConfigurationUpdated;
            _configuration.Load();
        }
        UseGeneralConfiguration();
    }

    // ---- Reading ----

    public T? GetValue<T>(string key, T? defaultValue) =>
        _currentConfiguration is null ? defaultValue : _currentConfiguration.GetValue(key, defaultValue);
    public string? GetStringValue(string key, string? defaultValue) => GetValue(key, defaultValue);
    public int GetIntValue(string key, int defaultValue) => GetValue(key, defaultValue);
    public float GetFloatValue(string key, float defaultValue) => GetValue(key, defaultValue);
    public bool GetBoolValue(string key, bool defaultValue) => GetValue(key, defaultValue);
    public object? GetObjectValue(string key, object? defaultValue) => GetValue(key, defaultValue);

    public override string ToString() => _currentConfiguration?.ToJsonString() ?? "";

    // ---- Developers' copy ----

    public void UseCustomConfigFile(bool enabled) =>
        _currentConfiguration = enabled ? _customConfiguration : _configuration;
    public void UpdateCustomFile(string json) => _currentConfiguration?.FromJsonString(json);
    public void ResetCustomConfigFile() => _customConfiguration?.FromJsonString(_configuration?.ToJsonString());

    private void OnConfigurationUpdated(DynamicConfiguration configuration)
    {
        UseGeneralConfiguration();
        Guard.CallEach(OnConfigManagerInitialized, static handler => handler());
    }

    private void UseGeneralConfiguration()
    {
        _currentConfiguration = _configuration;
        ResetCustomConfigFile();
    }
}

public sealed class ConfigurationManagerConfiguration : FilterableConfiguration
{
    public override string Key => "Configurations";

    public T? GetValue<T>(string key, T? defaultValue) =>
        Configuration is null ? defaultValue : Configuration.Values.GetValue(key, defaultValue);

    public string? ToJsonString() => Configuration?.ToJson();
    public void FromJsonString(string? json) => Configuration?.ParseFromString(json);

    // There is nothing to load, because GetValue() reads the values directly from the document.
    protected override void LoadFromJsonFile(JsonFile document) { }
}
