namespace Kestry.Initialization;

/// <summary>
/// Loads the first scene even if the app starts in a different one, because the first scene initializes the modules.
/// </summary>
public static class InitializationSceneLoader
{
    public const int InitializationSceneBuildIndex = 0;

    public static class PlayerPrefsKeys
    {
        public const string IsEnabled = "Initialization.SceneLoader.IsEnabled";
    }

    public static bool IsEnabled
    {
        get => Preferences.GetInt(PlayerPrefsKeys.IsEnabled, 1) == 1;
        set => Preferences.Set(PlayerPrefsKeys.IsEnabled, value ? 1 : 0);
    }

    /// <summary>Called before <c>OnWake</c> of the objects in the first scene.</summary>
    public static void InitializeOnLoad()
    {
        if (IsEnabled) LoadScene(InitializationSceneBuildIndex, LoadMode.Additive);
    }

    private static void LoadScene(int buildIndex, LoadMode mode)
    {
        if (Scene.Active.BuildIndex != buildIndex) Scene.LoadNow(buildIndex.ToString(), mode);
    }
}
