namespace Kestry.UI;

/// <summary>Loads the configuration of the widgets before the first scene, and tells all effects of its changes.</summary>
public static class KUIInitializer
{
    public static KestryUIConfiguration? Configuration { get; private set; }
    public static event Action<KestryUIConfiguration>? ConfigurationUpdated;

    private static void OnConfigurationUpdated(KestryUIConfiguration configuration) => ConfigurationUpdated?.Invoke(configuration);

    static KUIInitializer() => Statics.Resetting += static () =>
    {
        Configuration = null;
        ConfigurationUpdated = null;
    };
}
