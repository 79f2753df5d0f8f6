using Kestry.Proxies.States;

namespace Kestry.Proxies.GameObjects;

/// <summary>The state in which a proxy loads a template and creates a copy of it.</summary>
/// <remarks>If this fails, the state ends without a copy.</remarks>
public class GameObjectLoadingAssetsState(string name) : LoadingAssetsState(name)
{
    public Transform? Parent { get; set; }

    public override void Enter()
    {
        base.Enter();
        BeginWork();
        if (!EngineObject.IsMissing(AssetInstance))
            IsDone = true;
        else if (AssetReference is { KeyIsValid: true } reference)
            reference.Instantiate(Parent).Completed += OnCompleted;
        else
            Fail("no asset reference is set");
    }

    private void OnCompleted(Handle<SceneObject> handle)
    {
        if (handle.Result is { } instance) SetInstance(instance);
        else if (Parent != null) Fail(handle.Error!.Message);
        IsDone = true;
    }

    private void SetInstance(SceneObject instance)
    {
        if (instance.ActiveSelf)
            Log.WarnOnce($"{instance.Name}: the root of a template that is loaded by a proxy should be inactive, or OnWake is called before it is shown");
        instance.SetActive(false);
        instance.Transform.LocalPosition = Vector3.Zero;
        instance.Transform.LocalRotation = Quaternion.Identity;
        instance.Transform.LocalScale = Vector3.One;
        AssetInstance = instance;
    }

    private void Fail(string reason)
    {
        Log.ErrorOnce($"{Parent?.Name} cannot be loaded: {reason}");
        IsDone = true;
    }
}

/// <summary>The state in which a proxy shows its loaded object.</summary>
/// <remarks>While the object is visible, searches by tag find it instead of the proxy.</remarks>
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
