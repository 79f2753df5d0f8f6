namespace Kestry.Extensions;

public static class RendererExtensions
{
    /// <summary>Adds the materials that the renderer does not have yet.</summary>
    public static void AddSharedMaterials(this Renderer self, IList<Material> materials)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(materials);
        var all = self.SharedMaterials.ToList();
        foreach (var material in materials)
            if (!all.Contains(material)) all.Add(material);
        self.SharedMaterials = [.. all];
    }

    public static void RemoveSharedMaterials(this Renderer self, IList<Material> materials)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(materials);
        var all = self.SharedMaterials.ToList();
        foreach (var material in materials) all.Remove(material);
        self.SharedMaterials = [.. all];
    }
}

public static class Texture2DExtensions
{
    /// <summary>Returns a sprite that shows the whole texture.</summary>
    public static Sprite ToSprite(this Texture self)
    {
        ArgumentNullException.ThrowIfNull(self);
        return Sprite.Of(self);
    }
}

public static class RectTransformExtensions
{
    public static void SetSize(this LayoutRect self, Vector2 size)
    {
        ArgumentNullException.ThrowIfNull(self);
        self.SetSize(0, size.X);
        self.SetSize(1, size.Y);
    }
}
