using Kestry.Proxies.States;

namespace Kestry.Proxies.Scenes;

/// <summary>
/// A proxy for a whole scene, which is loaded in addition to the scenes that are already open. Its state is not saved.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class SceneProxy : ObjectProxy<ObjectProxyData>
{
    private SceneLoadingAssetsState? _loadingAssetsState;

    public SceneInstance? SceneInstance { get; set; }
    public override bool IsStored => false;
    public override bool IsLoaded => SceneInstance is { Scene.IsLoaded: true };

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        if (SceneInstance is { } instance) Content.UnloadScene(instance);
        SceneInstance = null;
    }

    public override void SetPriority(int priority)
    {
        base.SetPriority(priority);
        if (_loadingAssetsState is { } loading) loading.Priority = priority;
    }

    public override void SaveData(string path) { }

    protected override LoadingAssetsState CreateLoadingAssetsState(string name) =>
        _loadingAssetsState = new SceneLoadingAssetsState(name) { Proxy = this };
    protected override ActivatingState CreateActivatingState(string name) =>
        new SceneActivatingState(name) { Proxy = this };
    protected override DeactivatingState CreateDeactivatingState(string name) =>
        new SceneDeactivatingState(name) { Proxy = this };

    protected override UnloadingAssetsState CreateUnloadingAssetsState(string name)
    {
        var state = new SceneUnloadingAssetsState(name) { Proxy = this };
        state.Exited += OnUnloadingAssetsStateExited;
        return state;
    }
}

/// <summary>Loads the scene of a <see cref="SceneProxy"/>.</summary>
/// <remarks>If that fails, logs an error, and the proxy has no scene.</remarks>
public sealed class SceneLoadingAssetsState(string name) : LoadingAssetsState(name)
{
    public int Priority { get; set; }
    public SceneProxy? Proxy { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (AssetReference is { KeyIsValid: true } reference)
            Content.LoadScene(reference, priority: Priority).Completed += OnCompleted;
        else
            Fail("no scene reference is set");
    }

    private void OnCompleted(Handle<SceneInstance> handle)
    {
        if (handle.Result is not { } loaded) Fail(handle.Error!.Message);
        else if (Proxy == null) Content.UnloadScene(loaded); // the proxy was destroyed in the meantime
        else Proxy.SceneInstance = loaded;
        IsDone = true;
    }

    private void Fail(string reason)
    {
        if (Proxy != null) Log.ErrorOnce($"{Proxy.Name} cannot be loaded: {reason}");
        IsDone = true;
    }
}

public sealed class SceneActivatingState(string name) : ActivatingState(name)
{
    public SceneProxy? Proxy { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (Proxy?.SceneInstance?.Scene is { IsLoaded: true } scene) SetActive(scene.Roots, true);
        IsDone = true;
    }

    public static void SetActive(IReadOnlyList<SceneObject> gameObjects, bool isActive)
    {
        ArgumentNullException.ThrowIfNull(gameObjects);
        Guard.CallEach(gameObjects, gameObject => gameObject.SetActive(isActive));
    }
}

public sealed class SceneDeactivatingState(string name) : DeactivatingState(name)
{
    public SceneProxy? Proxy { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (Proxy?.SceneInstance?.Scene is { IsLoaded: true } scene) SetActive(scene.Roots, false);
        IsDone = true;
    }

    public static void SetActive(IReadOnlyList<SceneObject> gameObjects, bool isActive) =>
        SceneActivatingState.SetActive(gameObjects, isActive);
}

public sealed class SceneUnloadingAssetsState(string name) : UnloadingAssetsState(name)
{
    public SceneProxy? Proxy { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (Proxy?.SceneInstance is { } loaded) Content.UnloadScene(loaded).Completed += _ => Finish();
        else Finish();
    }

    private void Finish()
    {
        if (Proxy != null) Proxy.SceneInstance = null;
        IsDone = true;
    }
}
