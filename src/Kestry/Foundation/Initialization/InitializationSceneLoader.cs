namespace Kestry.Initialization;

/// <summary>A run that begins in some other scene gets the first one loaded beside it, so that the modules start there, too.</summary>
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

    /// <summary>Before the first scene's objects wake.</summary>
    public static void InitializeOnLoad()
    {
        if (IsEnabled) LoadScene(InitializationSceneBuildIndex, LoadMode.Additive);
    }

    private static void LoadScene(int buildIndex, LoadMode mode)
    {
        if (Scene.Active.BuildIndex != buildIndex) Scene.LoadNow(buildIndex.ToString(), mode);
    }
}
