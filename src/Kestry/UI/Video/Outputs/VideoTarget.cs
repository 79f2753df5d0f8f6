namespace Kestry.Video;

/// <summary>Where the image of a video is shown.</summary>
/// <remarks>Adapts to the size of the video when its first frame is ready.</remarks>
public abstract class VideoTarget : Component
{
    protected VideoAspect AspectRatio;
    /// <summary>Size of the video, in pixels.</summary>
    protected Vector2 Size;

    public event Action<VideoTarget>? Modified;

    public abstract VideoRenderMode RenderMode { get; }

    public virtual void Resize(Vector2 sourceSize, VideoAspect mode)
    {
        (AspectRatio, Size) = (mode, sourceSize);
        if (ScalingMethods.GetMethod(mode) is { } scale) SetScaledSize(scale(sourceSize, GetTargetSize()));
    }

    /// <summary>Returns the size of the area into which the video is fitted.</summary>
    /// <remarks>Each type of target has its own unit, such as pixels for a texture.</remarks>
    protected abstract Vector2 GetTargetSize();
    protected abstract void SetScaledSize(Vector2 size);

    public void NotifyModified() => Guard.Raise(Modified, this);
}
