using Kestry.Proxies.States;

namespace Kestry.Proxies.GameObjects;

/// <summary>A proxy for an object that is a copy of a template. The copy is loaded below the proxy.</summary>
/// <remarks>
/// The template's root has to be inactive, so that <c>OnWake</c> of the copy is not called before the copy is shown.
/// </remarks>
public abstract class GameObjectProxy<T> : ObjectProxy<T> where T : ObjectProxyData, new()
{
    /// <summary>An object that is moved by less than this still counts as resting. In metres and degrees.</summary>
    private const float RestingDistance = 0.01f, RestingAngle = 1;

    // The loaded object. It is copied together with the proxy, so that the new proxy has something to show until its
    // own object is loaded.
    [Authored] private SceneObject? _shown;

    private SceneObject? Instance => (AssetInstance as SceneObject).OrNull();

    public override bool IsLoaded => !IsMissing(AssetInstance);

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Content.ReleaseInstance(Instance);
    }

    protected override void OnInstanceCreated(object instance)
    {
        base.OnInstanceCreated(instance);
        bool isReplaced = _shown != null && _shown != Instance;
        if (isReplaced && _shown!.Transform.Parent == Transform) Objects.Destroy(_shown);
        _shown = Instance;
    }

    protected override ActivatingState CreateActivatingState(string name) =>
        new GameObjectActivatingState(name) { Proxy = this };
    protected override DeactivatingState CreateDeactivatingState(string name) =>
        new GameObjectDeactivatingState(name) { Proxy = this };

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
            // The player may have moved the loaded object. Move the proxy to the same position, so that the object
            // appears there when it is loaded again.
            if (Data.SerializeData) UpdateProxyPosition();
        };
        state.Exited += OnUnloadingAssetsStateExited;
        return state;
    }

    /// <summary>Saves the position of the instance, relative to the proxy's parent.</summary>
    /// <remarks>The player moves the instance, not the proxy.</remarks>
    public override void SetSaveData()
    {
        var (savedPosition, savedRotation) = (Data.Position, Data.Rotation);
        base.SetSaveData();
        if (Instance is { } instance)
        {
            var parent = Transform.Parent;
            Data.Position = parent is null ? instance.Transform.Position : parent.ToLocal(instance.Transform.Position);
            var rotation = instance.Transform.Rotation;
            if (parent is not null) rotation = Quaternion.Conjugate(parent.Rotation) * rotation;
            Data.Rotation = rotation.ToEuler();
        }
        // Physics slightly moves resting objects during each visit. If their saved position changed each time, all
        // files would be written again.
        float distance = Vector3.Distance(savedPosition, Data.Position);
        float angle = Maths.Angle(Maths.FromEuler(savedRotation), Maths.FromEuler(Data.Rotation));
        if (distance < RestingDistance && angle < RestingAngle)
            (Data.Position, Data.Rotation) = (savedPosition, savedRotation);
    }

    public override void UpdateProxyPosition()
    {
        if (Instance is not { } instance) return;
        Transform.Place(instance.Transform.Position, instance.Transform.Rotation);
        ResetInstancePlacement();
    }

    /// <summary>Called when the proxy has moved to its saved position.</summary>
    /// <remarks>Moves its object to the same position if it is already loaded.</remarks>
    protected override void OnRecordRead() => ResetInstancePlacement();

    private void ResetInstancePlacement()
    {
        if (Instance is not { } instance) return;
        instance.Transform.LocalPosition = Vector3.Zero;
        instance.Transform.LocalRotation = Quaternion.Identity;
    }
}

public class GameObjectProxy : GameObjectProxy<ObjectProxyData>;
