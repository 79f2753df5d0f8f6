using Kestry.Proxies.States;

namespace Kestry.Proxies.GameObjects;

/// <summary>Stands for a template, whose copy hangs below it. The template's root is inactive, so that the copy wakes when it is shown.</summary>
public abstract class GameObjectProxy<T> : ObjectProxy<T> where T : ObjectProxyData, new()
{
    [Authored] private SceneObject? _shown;                  // a copy has that of the original, until its own comes

    private SceneObject? Instance => AssetInstance is SceneObject instance && instance != null ? instance : null;

    public override bool IsLoaded => !IsMissing(AssetInstance);

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Content.ReleaseInstance(Instance);
    }

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        if (_shown is { } before && before != null && before != Instance && before.Transform.Parent == Transform) Objects.Destroy(before);
        _shown = Instance;
    }

    protected override ActivatingState CreateActivatingState(string name) => new GameObjectActivatingState(name) { Proxy = this };
    protected override DeactivatingState CreateDeactivatingState(string name) => new GameObjectDeactivatingState(name) { Proxy = this };

    protected override LoadingAssetsState CreateLoadingAssetsState(string name)
    {
        var state = new GameObjectLoadingAssetsState(name) { Parent = Transform };
        state.Exited += OnLoadingAssetsStateExited;
        return state;
    }

    protected override UnloadingAssetsState CreateUnloadingAssetsState(string name)
    {
        var state = new GameObjectUnloadingAssetsState(name) { Proxy = this };
        state.Entered += _ =>
        {
            if (Data.SerializeData) UpdateProxyPosition();   // the next copy shall stand where this one was left
        };
        state.Exited += OnUnloadingAssetsStateExited;
        return state;
    }

    /// <summary>The child moves the copy, not the proxy: what is stored is where the copy stands, as the proxy's parent sees it.</summary>
    public override void SetSaveData()
    {
        base.SetSaveData();
        if (Instance is not { } instance) return;
        var parent = Transform.Parent;
        Data.Position = parent is null ? instance.Transform.Position : parent.ToLocal(instance.Transform.Position);
        Data.Rotation = (parent is null ? instance.Transform.Rotation : Quaternion.Conjugate(parent.Rotation) * instance.Transform.Rotation).ToEuler();
    }

    public override void UpdateProxyPosition()
    {
        if (Instance is not { } instance) return;
        Transform.Place(instance.Transform.Position, instance.Transform.Rotation);
        BringInstanceBack();
    }

    /// <summary>It may be read again while its copy is there, which then goes with it.</summary>
    protected override void OnRecordRead() => BringInstanceBack();

    private void BringInstanceBack()
    {
        if (Instance is not { } instance) return;
        instance.Transform.LocalPosition = Vector3.Zero;
        instance.Transform.LocalRotation = Quaternion.Identity;
    }
}

public class GameObjectProxy : GameObjectProxy<ObjectProxyData>;
