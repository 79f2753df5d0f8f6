namespace Kestry.Initialization;

/// <summary>The screen that the player sees while the app starts.</summary>
/// <remarks><see cref="AppInitializer"/> destroys it when it has been hidden.</remarks>
public class InitializationScreen : Component
{
    [Authored] private SceneObject? _root = null;

    public event Action<InitializationScreen>? Shown;
    public event Action<InitializationScreen>? Hidden;

    public virtual void Hide()
    {
        if (_root != null) _root.SetActive(false);
        OnHidden();
    }

    public virtual void Show()
    {
        if (_root != null) _root.SetActive(true);
        OnShown();
    }

    public void Destroy() => Objects.Destroy(Object);

    protected virtual void OnHidden() => Guard.Raise(Hidden, this);
    protected virtual void OnShown() => Guard.Raise(Shown, this);
}

public sealed class InitializationSettings : ModuleSettings
{
    [Authored] private InitializationScreen? _initializationScreen = null;

    public InitializationScreen? InitializationScreen => _initializationScreen;
}

/// <summary>
/// Shows the initialization screen. This must not be the last module in the list: <see cref="AppInitializer"/> waits
/// until the last module reports success, but this module never does.
/// </summary>
public sealed class InitializationInitializer : ModuleInitializer<InitializationSettings>
{
    public override bool IsModuleInitialized => true;

    protected override void InitializeModule()
    {
        if (Settings?.InitializationScreen.OrNull() is { } template) AppInitializer.Show(template);
    }
}
