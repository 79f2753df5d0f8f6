using Kestry.Core;
using Kestry.Localization;
using Kestry.Sprites;

namespace Kestry.UI.Components;

/// <summary>Shows the sprite whose name ends with the code of the player's language.</summary>
/// <remarks>Not used by this app.</remarks>
public class LocalizedSprite : Component
{
    [Authored] private string _spriteBaseName = "";
    [Authored] private string _fallbackLanguage = "";

    public KestrySprite? Sprite { get; private set; }
    public string SpriteBaseName => _spriteBaseName;

    protected override void OnWake()
    {
        Sprite = Get<KestrySprite>();
        Localize(null);
    }

    /// <param name="spriteName">
    /// Name of the sprite without the language code at its end. If null or empty, the previous name is used again.
    /// </param>
    public void Localize(string? spriteName)
    {
        if (!string.IsNullOrEmpty(spriteName)) _spriteBaseName = spriteName;
        if (Sprite == null || _spriteBaseName.Length == 0) return;
        var name = GetLocalizedName(_spriteBaseName, useOldLocale: true);
        if (Sprite.AtlasData.OrNull() is { } atlas && !atlas.Sprites.Contains(name))
        {
            name = GetLocalizedName(_spriteBaseName, useOldLocale: false);
            if (!atlas.Sprites.Contains(name) && _fallbackLanguage.Length > 0)
                name = _spriteBaseName + _fallbackLanguage;
        }
        Sprite.SwitchSprite(name);
    }

    /// <param name="useOldLocale">
    /// Whether to use the codes of <see cref="XmlContentProvider"/>, such as "EN" and "ES_LA", instead of
    /// <c>Locale.ID</c>.
    /// </param>
    public static string GetLocalizedName(string spriteBaseName, bool useOldLocale)
    {
        if (CoreServices.Get<ILocalizationService>()?.Locale is not { } locale) return spriteBaseName;
        return spriteBaseName + (useOldLocale ? XmlContentProvider.GetKestryLocaleID(locale) : locale.ID);
    }
}
