namespace Kestry.KestryNetwork;

/// <summary>Why the shelf of the maker's other programs opens.</summary>
public enum eHubTrigger { NONE = 0, AUTOMATIC = 1, HUB_BUTTON_TAPPED = 2 }

public static class KestryNetworkHubWrapper
{
    static KestryNetworkHubWrapper() => Statics.Resetting += static () => HubTrigger = eHubTrigger.NONE;

    public static eHubTrigger HubTrigger { get; set; }
}
