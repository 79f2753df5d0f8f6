using Kestry.Configurations;
using Kestry.Core;

namespace Kestry.Localization;

/// <summary>A URL for each language. <see cref="UrlMap.Url"/> returns the one for the current language.</summary>
public sealed class LocalizedUrl : UrlMap
{
    public LocalizedUrl() { }
    public LocalizedUrl(Hashtable? table) : base(table) { }

    public override string GetKey() => CoreServices.Get<ILocalizationService>()?.Locale?.ID ?? "";
}
