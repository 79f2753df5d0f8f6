namespace Engine;

/// <summary>Something that stands in no scene: a picture, a sound, a model's mesh, a settings file.</summary>
public abstract class Asset : EngineObject
{
    /// <summary>What the drawing floor keeps for it in the graphics card.</summary>
    internal IDisposable? GpuResource { get; set; }

    /// <summary>An asset of the same kind and content; what it refers to is shared.</summary>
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
/// Settings that content authors. One file is one shared instance for the whole run, which keeps its run-time state across scenes.
/// </summary>
public abstract class SettingsAsset : Asset
{
    /// <summary>Where it looks for what it names by a path.</summary>
    protected internal ContentHome Home { get; internal set; } = ContentHome.App;

    /// <summary>After the loader has filled the fields, before the steps below.</summary>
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
