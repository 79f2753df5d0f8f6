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

    /// <summary>Replaces the shader in all materials of the object and its children.</summary>
    /// <remarks>Does nothing if one of the shaders is null.</remarks>
    public static void ReplaceShader(this SceneObject self, Shader? originalShader, Shader? newShader)
    {
        if (originalShader is null || newShader is null) return;
        foreach (var material in MaterialsOf(self))
            if (material.Shader == originalShader) material.Shader = newShader;
    }

    public static void ChangeShaderMainColor(this SceneObject self, Color color)
    {
        foreach (var material in MaterialsOf(self)) material.Color = color;
    }

    private static IEnumerable<Material> MaterialsOf(SceneObject self) =>
        self.AllInChildren<Renderer>(inactive: true)
            .SelectMany(static renderer => renderer.Materials)
            .Where(static material => material != null);
}

public static class TransformExtensions
{
    /// <summary>Sets the scale in world space.</summary>
    public static void SetLossyScale(this Transform self, Vector3 lossyScale) =>
        self.LocalScale = lossyScale * self.LocalScale / self.WorldScale;
}

/// <remarks>Not used by this app.</remarks>
public static class VectorExtensions
{
    public static Vector3 Mul(this Vector3 self, Vector3 other) => self * other;
    public static Vector3 Div(this Vector3 self, Vector3 other) => self / other;
}

public static class Color32Extensions
{
    public static Color32 Invert(this Color32 self, bool includeAlpha = false)
    {
        byte alpha = includeAlpha ? (byte)(255 - self.A) : self.A;
        return new((byte)(255 - self.R), (byte)(255 - self.G), (byte)(255 - self.B), alpha);
    }
}
