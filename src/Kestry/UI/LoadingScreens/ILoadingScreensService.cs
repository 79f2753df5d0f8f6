namespace Kestry.LoadingScreens;

/// <summary>Something that can cover the display while the game loads, such as a screen in its own scene.</summary>
public interface ILoadingScreen
{
    event Action<ILoadingScreen>? Hidden;
    event Action<ILoadingScreen>? Shown;
    string ID { get; }
    void Hide();
    void Show();
}

/// <summary>Shows a loading screen while the player travels from one location to another.</summary>
public interface ILoadingScreensService
{
    /// <summary>
    /// Raised when the loading screen is hidden and its scene is unloaded. If no loading screen was shown, the event is
    /// raised immediately, and the screen is null.
    /// </summary>
    event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenHidden;
    /// <summary>Raised when the loading screen covers the display.</summary>
    /// <remarks>
    /// If there is no loading screen to show, the event is raised anyway, with null as the screen, so that handlers
    /// don't wait forever.
    /// </remarks>
    event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenShown;
    /// <summary>True from the call that shows a loading screen until its scene is unloaded again.</summary>
    bool IsScreenUp { get; }
    void AddScreen(ILoadingScreenDescriptor descriptor);
    void HideScreen();
    void RemoveScreen(string id);
    void ShowScreen();
    void ShowScreen(string id, bool fallbackDefault = true);
}
