namespace Kestry.Video;

/// <summary>Where the picture of a film is shown. It takes the film's shape with the first frame.</summary>
public abstract class VideoTarget : Component
{
    protected VideoAspect AspectRatio;
    /// <summary>Of the film, in pixels.</summary>
    protected Vector2 Size;

    public event Action<VideoTarget>? Modified;

    public abstract VideoRenderMode RenderMode { get; }

    public virtual void Resize(Vector2 sourceSize, VideoAspect mode)
    {
        (AspectRatio, Size) = (mode, sourceSize);
        if (ScalingMethods.GetMethod(mode) is { } scale) SetScaledSize(scale(sourceSize, GetTargetSize()));
    }

    /// <summary>The room that there is.</summary>
    protected abstract Vector2 GetTargetSize();
    protected abstract void SetScaledSize(Vector2 size);

    public void NotifyModified() => Guard.Raise(Modified, this);
}
