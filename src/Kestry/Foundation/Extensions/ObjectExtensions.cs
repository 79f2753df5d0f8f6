namespace Kestry.Extensions;

public static class ObjectExtensions
{
    public static void Destroy(this EngineObject self)
    {
        ArgumentNullException.ThrowIfNull(self);
        Objects.Destroy(self);
    }
}

public static class GameObjectExtensions
{
    public static T GetOrAddComponent<T>(this SceneObject self) where T : Component, new()
    {
        ArgumentNullException.ThrowIfNull(self);
        return self.Get<T>() ?? self.Add<T>();
    }
}

public static class TransformExtensions
{
    public static void SetLossyScale(this Transform self, Vector3 lossyScale) => self.LocalScale = lossyScale * self.LocalScale / self.WorldScale;
}

public static class VectorExtensions
{
    public static Vector3 Mul(this Vector3 self, Vector3 other) => self * other;
    public static Vector3 Div(this Vector3 self, Vector3 other) => self / other;
}

public static class Color32Extensions
{
    public static Color32 Invert(this Color32 self, bool includeAlpha = false) =>
        new((byte)(255 - self.R), (byte)(255 - self.G), (byte)(255 - self.B), includeAlpha ? (byte)(255 - self.A) : self.A);
}
