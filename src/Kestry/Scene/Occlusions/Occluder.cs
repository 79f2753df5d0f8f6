namespace Kestry.Occlusions;

/// <summary>An object that is notified when it hides others, so that it can fade out.</summary>
public interface IOccluder
{
    event Action<IOccluder>? OcclusionEnded;
    event Action<IOccluder>? OcclusionStarted;
    bool IsOccluding { get; }
    void OnOcclusionEnded();
    void OnOcclusionStarted();
}

/// <remarks>Not used by this app.</remarks>
public sealed class OccluderBehaviour : Component, IOccluder
{
    [Authored] private Listeners<IOccluder> _occlusionEnded = new();
    [Authored] private Listeners<IOccluder> _occlusionStarted = new();

    public event Action<IOccluder>? OcclusionEnded;
    public event Action<IOccluder>? OcclusionStarted;

    public bool IsOccluding { get; private set; }

    public void OnOcclusionStarted()
    {
        IsOccluding = true;
        _occlusionStarted.Invoke(this);
        Guard.Raise(OcclusionStarted, this);
    }

    public void OnOcclusionEnded()
    {
        IsOccluding = false;
        _occlusionEnded.Invoke(this);
        Guard.Raise(OcclusionEnded, this);
    }
}
