using Kestry.TouchInput;

namespace Kestry.LoadingScreens;

/// <summary>Shows one loading screen at a time, each from its own scene, and blocks touches in the meantime.</summary>
public sealed class LoadingScreenService : ILoadingScreensService
{
    private const int LoadPriority = 100;

    private readonly ILoadingScreenDescriptor _defaultDescriptor;
    private readonly Dictionary<string, ILoadingScreenDescriptor> _descriptors = new(StringComparer.OrdinalIgnoreCase);
    // ID of the current loading screen, from the request to show it until its scene is unloaded.
    private string? _activeId;
    private Handle<SceneInstance>? _activeHandle;
    private ILoadingScreen? _activeScreen;
    private bool _isShown, _isHiding;

    public LoadingScreenService(ILoadingScreenDescriptor defaultDescriptor)
    {
        ArgumentNullException.ThrowIfNull(defaultDescriptor);
        _defaultDescriptor = defaultDescriptor;
        AddScreen(defaultDescriptor);
    }

    public event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenHidden;
    public event Action<ILoadingScreensService, ILoadingScreen?>? LoadingScreenShown;

    public bool IsScreenUp => _activeId is not null;

    // ---- Registration ----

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
        if (string.Equals(id, _defaultDescriptor.ID, StringComparison.OrdinalIgnoreCase))
            Log.Warning("Removing the default loading descriptor is disallowed.");
        else
            _descriptors.Remove(id);
    }

    // ---- Show ----

    public void ShowScreen() => ShowScreen(_defaultDescriptor.ID);

    public void ShowScreen(string id, bool fallbackDefault = true)
    {
        ArgumentNullException.ThrowIfNull(id);
        if (_activeId is not null)
            throw new InvalidOperationException($"Attempted to show \"{id}\" while \"{_activeScreen?.ID ?? _activeId}\" is active.");
        if ((GetDescriptor(id) ?? (fallbackDefault ? _defaultDescriptor : null)) is { } descriptor) Load(descriptor);
        else Guard.Raise(LoadingScreenShown, this, null);
    }

    private void Load(ILoadingScreenDescriptor descriptor)
    {
        if (descriptor.SceneReference is not { } reference)
        {
            Log.Warning($"The loading screen \"{descriptor.ID}\" has no scene, so it is not shown");
            Guard.Raise(LoadingScreenShown, this, null);
            return;
        }
        (_activeId, _isShown, _isHiding) = (descriptor.ID, false, false);
        _activeHandle = reference.LoadScene(LoadMode.Additive, activate: true, LoadPriority);
        _activeHandle.Completed += OnLoaded;
    }

    private void OnLoaded(Handle<SceneInstance> handle)
    {
        if (handle.Error is { } error) Log.Exception(error);
        var screens = handle.Result?.Scene?.Roots.Select(static root => root.Get<ILoadingScreen>());
        var screen = screens?.FirstOrDefault(static found => found is not null);
        if (screen is null)
        {
            // Raise the events although no screen is shown. Code that waits for them, such as a journey to another
            // location, could not continue otherwise.
            Log.Error($"The loading screen \"{_activeId}\" cannot be shown: its scene was not loaded, or no root object has an ILoadingScreen");
            Unload(() =>
            {
                bool isHideAsked = _isHiding;
                Guard.Raise(LoadingScreenShown, this, null);
                if (isHideAsked) Guard.Raise(LoadingScreenHidden, this, null);
            });
            return;
        }
        if (!TouchManager.IsInstanceNull) TouchManager.Instance.Block(this);
        _activeScreen = screen;
        screen.Hidden += OnHidden;
        screen.Shown += OnShown;
        // Images that settings refer to are never unloaded, but their pixels are released some time after they were
        // last shown. So read them again first.
        var images = handle.Result!.Scene!.Roots.SelectMany(static root => root.AllInChildren<Image>(inactive: true));
        Texture.ReadReleased(images.Select(static image => image.Texture).OfType<Texture>(), screen.Show);
    }

    private void OnShown(ILoadingScreen screen)
    {
        screen.Shown -= OnShown;
        _isShown = true;
        bool isHideAsked = _isHiding;
        Guard.Raise(LoadingScreenShown, this, screen);
        if (isHideAsked) screen.Hide();
    }

    // ---- Hide ----

    public void HideScreen()
    {
        if (_activeId is null)
        {
            Guard.Raise(LoadingScreenHidden, this, null);
            return;
        }
        if (_isHiding) return;
        _isHiding = true;
        if (_isShown) _activeScreen!.Hide();                 // if the screen is still appearing, OnShown hides it later
    }

    private void OnHidden(ILoadingScreen screen)
    {
        screen.Hidden -= OnHidden;
        Unload(() =>
        {
            if (!TouchManager.IsInstanceNull) TouchManager.Instance.Unblock(this);
            Guard.Raise(LoadingScreenHidden, this, screen);
        });
    }

    private void Unload(Action done)
    {
        if (_activeHandle?.Result is not { } scene)
        {
            Forget();
            return;
        }
        Content.UnloadScene(scene).Completed += _ => Forget();

        void Forget()
        {
            _activeHandle?.Release();
            (_activeHandle, _activeScreen, _activeId) = (null, null, null);
            done();
        }
    }
}
