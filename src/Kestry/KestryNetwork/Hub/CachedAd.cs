using Kestry.Advertisements;
using Kestry.Extensions;
using Kestry.Video;

namespace Kestry.KestryNetwork;

/// <summary>A preloaded ad for one of the publisher's other apps.</summary>
/// <remarks>It is shown at most once in the hub, the view that lists these apps.</remarks>
public sealed class CachedAd(AdConfig.AdEntry adEntry, LocationEntry campaign)
{
    public AdConfig.AdEntry AdEntry { get; set; } = adEntry;
    /// <summary>
    /// The campaign to which the ad belongs. Looked up on each call, because remote configuration replaces all
    /// <see cref="LocationEntry"/> objects when it is read again.
    /// </summary>
    public LocationEntry CurrentServingRequest =>
        KestryNetworkHubAdService.Configuration?.GetLocationByType(campaign.Type) ?? campaign;
    /// <summary>The app that the campaign promotes next.</summary>
    public AppMetadata? App { get; init; }
    public Layout Layout { get; init; } = new(eLayout.LargeIcons, []);
    /// <summary>
    /// The view that shows the ad. Null before it is created and after it is closed.
    /// <see cref="KestryNetworkHubAdService"/> destroys the view and the <see cref="Image"/> when the ad is no longer
    /// needed.
    /// </summary>
    public KestryNetworkHubMoreKestry? MoreAppsView { get => field.OrNull(); set; }
    public Texture? Image { get; set; }
    public VideoResource? Video { get; set; }
    public IconMetadata? TappedIcon { get; set; }
    public int NbDownloadTapped { get; set; }

    /// <summary>Name of the ad location. If it ends with "HubButton", this suffix is removed.</summary>
    internal string PlacementName =>
        (AdEntry.Location ?? "").Replace(KestryNetworkHubAdService.HubButton, "", StringComparison.Ordinal);
    internal bool IsPopup => Layout.Name is eLayout.ImagePopup or eLayout.VideoPopup;
}

public enum eLayout { VideoPopup = 0, ImagePopup = 1, LargeIcons = 2 }

/// <param name="Sections">
/// Names of the templates for the sections of the hub, in the order in which they are shown.
/// </param>
public sealed record Layout(eLayout Name, string[] Sections)
{
    public static Layout FromHashtable(Hashtable table) =>
        new(table.GetValue("Name", eLayout.VideoPopup), [.. (table["Sections"] as ArrayList)?.OfType<string>() ?? []]);
}

/// <summary>An ad location that only supports certain layouts of the hub.</summary>
/// <remarks>At all other locations, the layout depends on the type of the ad.</remarks>
public sealed record TargetedLocation(string Location, IReadOnlyList<eLayout> SupportedLayouts)
{
    /// <summary>Ignores unknown layouts.</summary>
    public static TargetedLocation FromHashtable(Hashtable table)
    {
        var names = (table["SupportedLayouts"] as ArrayList)?.OfType<string>() ?? [];
        var knownNames = names.Where(static name => Enum.IsDefined(typeof(eLayout), name));
        return new(table.GetValue("Location", "")!, [.. knownNames.Select(Enum.Parse<eLayout>)]);
    }
}

/// <summary>Defines the layouts of the hub, and which of them are suitable for an ad type or a location.</summary>
public sealed class KestryNetworkHubLayoutConfiguration
{
    public IReadOnlyList<Layout> Layouts { get; } =
    [
        new(eLayout.VideoPopup, ["VideoPopupTrigger"]),
        new(eLayout.ImagePopup, ["ImagePopup"]),
        new(eLayout.LargeIcons, ["LargeIcons"])
    ];
    public List<TargetedLocation> TargetedLocations { get; } = [];

    /// <summary>Chooses one of the suitable layouts at random.</summary>
    public Layout GetRandomLayout(AdConfig.AdEntry adEntry, AdConfig.AdType adType)
    {
        var targeted = TargetedLocations.FindLast(target => target.Location == adEntry.Location);
        var suitable = targeted?.SupportedLayouts ?? LayoutsOf(adType);
        var name = suitable.Count > 0 ? Dice.Pick(suitable) : eLayout.VideoPopup;
        return Layouts.First(layout => layout.Name == name);
    }

    public static bool IsValidLayout(Layout layout, AdConfig.AdType adType) =>
        layout is not null && LayoutsOf(adType).Contains(layout.Name);

    private static eLayout[] LayoutsOf(AdConfig.AdType adType) => adType switch
    {
        AdConfig.AdType.Interstitial => [eLayout.ImagePopup],
        AdConfig.AdType.HubButton => [eLayout.LargeIcons],
        _ => [eLayout.VideoPopup]
    };
}
