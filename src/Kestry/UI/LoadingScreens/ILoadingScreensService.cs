namespace Kestry.LoadingScreens;

/// <summary>A screen that can cover the display, such as one in a scene of its own.</summary>
public interface ILoadingScreen
{
    event Action<ILoadingScreen>? Hidden;
    event Action<ILoadingScreen>? Shown;
    string ID { get; }
    void Hide();
    void Show();
}

/// <summary>Covers journeys between places with the loading screen that belongs to them.</summary>
public interface ILoadingScreensService
{
    /// <summary>It has left and its scene is gone. Comes at once, without a screen, when none is up.</summary>
    event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenHidden;
    /// <summary>It covers the display. Comes without a screen when there is none to show, so that nobody waits in vain.</summary>
    event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenShown;
    /// <summary>From the request for one until its scene is gone again.</summary>
    bool IsScreenUp { get; }
    void AddScreen(ILoadingScreenDescriptor descriptor);
    void HideScreen();
    void RemoveScreen(string id);
    void ShowScreen();
    void ShowScreen(string id, bool fallbackDefault = true);
}
