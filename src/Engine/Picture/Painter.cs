namespace Engine;

/// <summary>
/// Draws at once, outside the order of a frame. This one draws nothing, since a test has no screen; the window brings its own.
/// </summary>
public class Painter
{
    static Painter() => Statics.Resetting += static () => Current = new();

    public static Painter Current { get; set; } = new();

    /// <summary>The camera's picture, into its own target, whether it is on or not.</summary>
    public virtual void Render(Camera camera) { }

    /// <summary>In the next picture, for all cameras that see the first layer: a mesh many times, at places with turns.</summary>
    public virtual void DrawCopies(Mesh mesh, Material material, List<Vector3> positions, List<Quaternion> rotations) { }

    /// <summary>Fills one picture with another one, drawn with a material where one is given. No target is the screen.</summary>
    public virtual void Copy(Texture? from, RenderTexture? to, Material? with = null) { }

    /// <param name="distance">What is farther is not drawn any more: from 0, where the viewer is, to 1, as far as one sees.</param>
    public virtual void Clear(RenderTexture? target, bool color, bool depth, Color with, float distance = 1) { }

    /// <summary>Brings what was drawn into the pixels of a texture, which takes its size.</summary>
    public virtual void Read(RenderTexture? from, Texture into) { }

    /// <summary>Saves the next complete picture of the screen as a PNG file in the persistent folder.</summary>
    public virtual void CaptureScreen(string relativeFile) { }
}

/// <summary>A component beside a camera that is handed the camera's picture before anybody sees it.</summary>
public interface ICameraFilter
{
    /// <param name="picture">All that is there once the camera has drawn.</param>
    /// <param name="shown">What is copied here is shown in its place; who copies nothing leaves the picture as it is.</param>
    void OnRendered(RenderTexture picture, RenderTexture shown);
}
