namespace Kestry.Cameras;

/// <remarks>Nobody in this program uses it.</remarks>
public static class VirtualCameraFramingExtensions
{
    /// <summary>How slowly the camera follows, the same in all directions.</summary>
    public static void SetDamping(this Framing self, float value)
    {
        ArgumentNullException.ThrowIfNull(self);
        self.DampingX = self.DampingY = self.DampingZ = value;
    }
}
