namespace Kestry.Cameras;

public static class VirtualCameraFramingExtensions
{
    /// <summary>Sets how slowly the camera follows its target, with the same value for all axes.</summary>
    public static void SetDamping(this Framing self, float value)
    {
        ArgumentNullException.ThrowIfNull(self);
        self.DampingX = self.DampingY = self.DampingZ = value;
    }
}
