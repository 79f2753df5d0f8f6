using Kestry.Advertisements;

namespace Kestry.KestryNetwork;

public static class GraphicExtensions
{
    /// <summary>All of it, a pixel a unit, with its middle as the pivot.</summary>
    public static Sprite SpriteFromTexture(this Texture texture) => Sprite.Of(texture);
}

/// <summary>A developer's menu. Its button shows what happens to advertisements.</summary>
public sealed class KNWDebug : Component
{
    [Authored] private SceneObject? _debugMenu = null;
    [Authored] private Button? _showAdConsole = null;

    protected override void OnWake()
    {
        _debugMenu?.SetActive(false);
        _showAdConsole?.Click.Add(static () => AdvertisementConsole.ToggleGUIConsole(true));
    }
}
