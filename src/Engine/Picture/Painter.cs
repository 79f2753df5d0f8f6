namespace Engine;

/// <summary>
/// Drawing commands that code can call at any time, in addition to the regular rendering of the scene.
/// </summary>
/// <remarks>
/// This base class draws nothing, and is used in tests, which have no window. The window sets <see cref="Current"/> to
/// a derived class that draws.
/// </remarks>
public class Painter
{
    static Painter() => Statics.Resetting += static () => Current = new();

    public static Painter Current { get; set; } = new();

    /// <summary>
    /// Prepares the next thing that drawing a stage may need, such as a shader. Returns false when everything is ready.
    /// </summary>
    /// <remarks>
    /// Call this once per frame behind a loading screen. Each call can take a tenth of a second. Without these calls,
    /// the game would stutter whenever something is drawn for the first time.
    /// </remarks>
    public virtual bool PrepareNext() => false;

    /// <summary>Renders a camera to its target, even if the camera is disabled.</summary>
    public virtual void Render(Camera camera) { }

    /// <summary>Draws copies of a mesh in the next frame, one for each position and rotation.</summary>
    /// <remarks>They are visible to all cameras that draw layer 0.</remarks>
    public virtual void DrawCopies(
        Mesh mesh, Material material, List<Vector3> positions, List<Quaternion> rotations) { }

    /// <summary>
    /// Draws a texture over the whole area of a render texture, or of the screen if <paramref name="to"/> is null. A
    /// material can change how it is drawn.
    /// </summary>
    public virtual void Copy(Texture? from, RenderTexture? to, Material? material = null) { }

    /// <param name="distance">
    /// The value that fills the depth buffer, from 0 at the camera to 1 at its far plane. Only what is drawn in front
    /// of this depth is visible afterwards.
    /// </param>
    public virtual void Clear(RenderTexture? target, bool color, bool depth, Color clearColor, float distance = 1) { }

    /// <summary>Copies the rendered pixels to a texture, which is resized to match.</summary>
    /// <remarks>If <paramref name="from"/> is null, copies the screen.</remarks>
    public virtual void Read(RenderTexture? from, Texture into) { }

    /// <summary>Saves the next complete frame as a PNG file in the persistent folder.</summary>
    public virtual void CaptureScreen(string relativeFile) { }
}

/// <summary>Changes the image of the camera on the same object before it is displayed.</summary>
/// <remarks>Implemented by components.</remarks>
public interface ICameraFilter
{
    /// <param name="source">
    /// The image after this camera has drawn. It includes what earlier cameras have drawn in the same area.
    /// </param>
    /// <param name="result">
    /// Receives the changed image. If nothing is copied to this texture, the source is displayed unchanged.
    /// </param>
    void OnRendered(RenderTexture source, RenderTexture result);
}
