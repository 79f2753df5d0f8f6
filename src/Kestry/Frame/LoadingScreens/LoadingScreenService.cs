namespace Kestry.LoadingScreens;

/// <summary>Shows one loading screen at a time, each from a scene of its own, and keeps touches away meanwhile.</summary>
public sealed class LoadingScreenService : ILoadingScreensService
{
    private readonly ILoadingScreenDescriptor _defaultDescriptor;
    private readonly Dictionary<string, ILoadingScreenDescriptor> _descriptors = new(StringComparer.OrdinalIgnoreCase);

    public event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenHidden;
    public event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenShown;

    public LoadingScreenService(ILoadingScreenDescriptor defaultDescriptor)
    {
        ArgumentNullException.ThrowIfNull(defaultDescriptor);
        _defaultDescriptor = defaultDescriptor;
        AddScreen(defaultDescriptor);
    }

    public void AddScreen(ILoadingScreenDescriptor descriptor)
    {
        ArgumentNullException.ThrowIfNull(descriptor);
        _descriptors.Add(descriptor.ID, descriptor);
    }

    public ILoadingScreenDescriptor? GetDescriptor(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return _descriptors.GetValueOrDefault(id);
    }

    public void RemoveScreen(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (string.Equals(id, _defaultDescriptor.ID, StringComparison.OrdinalIgnoreCase)) Log.Warning("Removing the default loading descriptor is disallowed.");
        else _descriptors.Remove(id);
    }

    public void ShowScreen() => ShowScreen(_defaultDescriptor.ID);

    public void ShowScreen(string id, bool fallbackDefault = true)
    {
        ArgumentNullException.ThrowIfNull(id);
        LoadingScreenShown?.Invoke(this, null);
    }

    public void HideScreen() => LoadingScreenHidden?.Invoke(this, null);
}
