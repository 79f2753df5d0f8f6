using Kestry.Configurations;

namespace Kestry.UI;

/// <summary>
/// Loads the remote configuration of the widgets before the first scene, and notifies all button effects when it
/// changes.
/// </summary>
public static class KUIInitializer
{
    public const string OverrideConfigPath = "DynamicConfigs/KestryUI";

    static KUIInitializer() => Statics.Resetting += static () =>
    {
        Configuration = null;
        ConfigurationUpdated = null;
    };

    public static KestryUIConfiguration? Configuration { get; private set; }
    public static event Action<KestryUIConfiguration>? ConfigurationUpdated;

    public static void OnApplicationLaunch() => LaunchActions();

    public static void LaunchActions()
    {
        Configuration = Load<KestryUIConfiguration>(OverrideConfigPath);
        Configuration.Updated += static updated => Guard.Raise(ConfigurationUpdated, (KestryUIConfiguration)updated);
    }

    /// <summary>
    /// Loads the configuration asset at the path, or creates one with default values. Then reads the values in the
    /// configuration's JSON file.
    /// </summary>
    public static T Load<T>(string resourcePath) where T : DynamicConfiguration
    {
        var configuration = Resources.Load<T>(resourcePath) ?? DynamicConfiguration.Create<T>();
        configuration.Load();
        return configuration;
    }
}
