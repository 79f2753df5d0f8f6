using Kestry.Proxies.States;

namespace Kestry.Proxies.GameObjects;

/// <summary>Brings a copy of the template. When there is none to be had it ends without.</summary>
public class GameObjectLoadingAssetsState(string name) : LoadingAssetsState(name)
{
    public Transform? Parent { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (!EngineObject.IsMissing(AssetInstance)) IsDone = true;
        else if (AssetReference is { KeyIsValid: true } reference) reference.Instantiate(Parent).Completed += OnCompleted;
        else Fail("no asset is set");
    }

    private void OnCompleted(Handle<SceneObject> handle)
    {
        if (handle.Result is { } made) Take(made);
        else if (Parent != null) Fail(handle.Error!.Message);
        IsDone = true;
    }

    private void Take(SceneObject made)
    {
        if (made.ActiveSelf) Log.WarnOnce($"{made.Name}: what comes and goes with the view should be inactive in its file, so that it wakes when it is shown");
        made.SetActive(false);
        made.Transform.LocalPosition = Vector3.Zero;
        made.Transform.LocalRotation = Quaternion.Identity;
        made.Transform.LocalScale = Vector3.One;
        AssetInstance = made;
    }

    private void Fail(string why)
    {
        Log.Error($"{Parent?.Name}: {why}; its place stays empty");
        IsDone = true;
    }
}

/// <summary>While the copy is shown, it is found by its own tags, and the proxy is not.</summary>
public class GameObjectActivatingState(string name) : ActivatingState(name)
{
    public ObjectProxy? Proxy { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (AssetInstance is SceneObject instance && instance != null)
        {
            instance.SetActive(true);
            Proxy?.Tags?.UnRegister();
        }
        IsDone = true;
    }
}

public class GameObjectDeactivatingState(string name) : DeactivatingState(name)
{
    public ObjectProxy? Proxy { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (AssetInstance is SceneObject instance && instance != null) instance.SetActive(false);
        Proxy?.Tags?.Register();
        IsDone = true;
    }
}

public class GameObjectUnloadingAssetsState(string name) : UnloadingAssetsState(name)
{
    public ObjectProxy? Proxy { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        Content.ReleaseInstance(AssetInstance as SceneObject);
        Proxy?.Tags?.Register();
        AssetInstance = null;
        IsDone = true;
    }
}
