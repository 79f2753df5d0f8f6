using Kestry.Advertisements;
using Kestry.Extensions;
using Kestry.Video;

namespace Kestry.KestryNetwork;

/// <summary>What was made ready for one showing of the shelf.</summary>
public sealed class CachedAd(AdConfig.AdEntry adEntry, LocationEntry campaign)
{
    public AdConfig.AdEntry AdEntry { get; set; } = adEntry;
    /// <summary>As the documents have it now: they may have been read anew since.</summary>
    public LocationEntry CurrentServingRequest => KestryNetworkHubAdService.Configuration?.GetLocationByType(campaign.Type) ?? campaign;
    /// <summary>The toy whose turn it is.</summary>
    public AppMetadata? App { get; init; }
    public Layout Layout { get; init; } = new(eLayout.LargeIcons, []);
    /// <summary>Null before it was made, and after it was closed. It belongs to this, as does the picture of a popup.</summary>
    public KestryNetworkHubMoreKestry? MoreAppsView { get => field != null ? field : null; set; }
    public Texture? Image { get; set; }
    public VideoResource? Video { get; set; }
    public IconMetadata? TappedIcon { get; set; }
    public int NbDownloadTapped { get; set; }

    /// <summary>Where in the game it stands.</summary>
    internal string PlacementName => (AdEntry.Location ?? "").Replace(KestryNetworkHubAdService.HubButton, "", StringComparison.Ordinal);
    internal bool IsPopup => Layout.Name is eLayout.ImagePopup or eLayout.VideoPopup;
}

public enum eLayout { VideoPopup = 0, ImagePopup = 1, LargeIcons = 2 }

/// <param name="Sections">Names of templates, in their order.</param>
public sealed record Layout(eLayout Name, string[] Sections)
{
    public static Layout FromHashtable(Hashtable table) => new(table.GetValue("Name", eLayout.VideoPopup), [.. (table["Sections"] as ArrayList)?.OfType<string>() ?? []]);
}

/// <summary>A place with looks of its own.</summary>
public sealed record TargetedLocation(string Location, IReadOnlyList<eLayout> SupportedLayouts)
{
    /// <summary>Looks that there are not are left out.</summary>
    public static TargetedLocation FromHashtable(Hashtable table) => new(table.GetValue("Location", "")!,
        [.. from name in (table["SupportedLayouts"] as ArrayList)?.OfType<string>() ?? [] where Enum.IsDefined(typeof(eLayout), name) select Enum.Parse<eLayout>(name)]);
}

/// <summary>Which looks belong to which kind of advertisement, and to which place.</summary>
public sealed class KestryNetworkHubLayoutConfiguration
{
    public IReadOnlyList<Layout> Layouts { get; } = [new(eLayout.VideoPopup, ["VideoPopupTrigger"]), new(eLayout.ImagePopup, ["ImagePopup"]), new(eLayout.LargeIcons, ["LargeIcons"])];
    public List<TargetedLocation> TargetedLocations { get; } = [];

    /// <summary>Any of those that fit.</summary>
    public Layout GetRandomLayout(AdConfig.AdEntry adEntry, AdConfig.AdType adType)
    {
        var fitting = TargetedLocations.FindLast(place => place.Location == adEntry.Location)?.SupportedLayouts ?? LayoutsOf(adType);
        var name = fitting.Count > 0 ? Dice.Pick(fitting) : eLayout.VideoPopup;
        return Layouts.First(layout => layout.Name == name);
    }

    public static bool IsValidLayout(Layout layout, AdConfig.AdType adType) => layout is not null && LayoutsOf(adType).Contains(layout.Name);

    private static eLayout[] LayoutsOf(AdConfig.AdType adType) => adType switch
    {
        AdConfig.AdType.Interstitial => [eLayout.ImagePopup],
        AdConfig.AdType.HubButton => [eLayout.LargeIcons],
        _ => [eLayout.VideoPopup]
    };
}
