namespace Engine;

/// <summary>An object that belongs to no scene: a texture, a sound, the mesh of a model, a settings file.</summary>
public abstract class Asset : EngineObject
{
    /// <summary>The data that the renderer keeps on the GPU for this asset.</summary>
    internal IDisposable? GpuResource { get; set; }

    /// <summary>Returns a new asset of the same type and content. Objects that it refers to are shared.</summary>
    protected internal virtual Asset MakeCopy()
    {
        var copy = (Asset)KnownTypes.Create(GetType());
        copy.Name = Name;
        Copier.CopyMembers(this, copy);
        return copy;
    }

    internal override void End()
    {
        GpuResource?.Dispose();
        GpuResource = null;
    }
}

/// <summary>
/// Settings from a content file. All users of a file share one instance, which keeps its runtime state during the whole
/// session, across scenes.
/// </summary>
public abstract class SettingsAsset : Asset
{
    /// <summary>Finds the content files whose paths are stored in this asset.</summary>
    protected internal ContentResolver Home { get; internal set; } = ContentResolver.App;

    /// <summary>Called after the loader has set the fields, and before <see cref="OnWake"/>.</summary>
    protected internal virtual void OnFieldsRestored() { }
    protected internal virtual void OnWake() { }
    protected internal virtual void OnEnabled() { }
    protected internal virtual void OnDisabled() { }
    protected internal virtual void OnDestroyed() { }

    protected internal override Asset MakeCopy()
    {
        var copy = (SettingsAsset)base.MakeCopy();
        copy.Home = Home;
        copy.Begin();
        return copy;
    }

    internal void Begin()
    {
        Guard.Run(OnFieldsRestored, this);
        Guard.Run(OnWake, this);
        Guard.Run(OnEnabled, this);
    }

    internal override void End()
    {
        Guard.Run(OnDisabled, this);
        Guard.Run(OnDestroyed, this);
    }
}
