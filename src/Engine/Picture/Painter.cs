namespace Engine;

/// <summary>
/// Draws immediately, outside the regular order of a frame. This base class draws nothing, because tests have no window; the window replaces
/// <see cref="Current"/>.
/// </summary>
public class Painter
{
    static Painter() => Statics.Resetting += static () => Current = new();

    public static Painter Current { get; set; } = new();

    /// <summary>Renders a camera to its target, even if the camera is disabled.</summary>
    public virtual void Render(Camera camera) { }

    /// <summary>Draws copies of a mesh in the next frame, one for each position and rotation. They are visible to all cameras that draw layer 0.</summary>
    public virtual void DrawCopies(Mesh mesh, Material material, List<Vector3> positions, List<Quaternion> rotations) { }

    /// <summary>Fills a render texture, or the screen if it is null, with another texture. A material can change how the texture is drawn.</summary>
    public virtual void Copy(Texture? from, RenderTexture? to, Material? material = null) { }

    /// <param name="distance">Whatever is drawn afterwards is only visible in front of this depth: 0 is at the camera, 1 at its far plane.</param>
    public virtual void Clear(RenderTexture? target, bool color, bool depth, Color clearColor, float distance = 1) { }

    /// <summary>Copies the rendered pixels, or those of the screen if <paramref name="from"/> is null, to a texture, and resizes it to match.</summary>
    public virtual void Read(RenderTexture? from, Texture into) { }

    /// <summary>Saves the next complete frame as a PNG file in the persistent folder.</summary>
    public virtual void CaptureScreen(string relativeFile) { }
}

/// <summary>Implemented by components beside a camera that change the camera's image before it is displayed.</summary>
public interface ICameraFilter
{
    /// <param name="source">The image after the camera has drawn, including what earlier cameras have drawn there.</param>
    /// <param name="result">Copy a changed image here to display it. If nothing is copied, the image stays as it is.</param>
    void OnRendered(RenderTexture source, RenderTexture result);
}
