using System.Text.RegularExpressions;
using Kestry.Platforms;

namespace Kestry.Ratings.Distribution;

/// <summary>Asks for ratings with the store's own dialog, if the device has one.</summary>
/// <remarks>Otherwise the app shows its own.</remarks>
public sealed class GooglePlay : AppDistributionPlatform
{
    protected override string IdentifierKey => "id";

    public override void TriggerRating()
    {
        if (Phone.Current.RatingRequest is { } tryRate) tryRate();
        else ShowPrompt();
    }
}

/// <remarks>Not used by this app.</remarks>
public sealed class AmazonAppStore : AppDistributionPlatform
{
    protected override string IdentifierKey => "p";
}

/// <summary>
/// The address of a page in this store contains an ID. Before the app can open the page, it has to request this ID from
/// the store.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed partial class AppleAppStore : AppDistributionPlatform
{
    private static readonly List<string> s_openingApps = [];

    static AppleAppStore() => Statics.Resetting += s_openingApps.Clear;

    protected override string IdentifierKey => "bundleId";

    protected override void OpenPage(string appIdentifier, string query)
    {
        if (s_openingApps.Contains(appIdentifier))
        {
            Log.Warning($"Cannot open {appIdentifier} product page due to it already opening or being open.");
            return;
        }
        if (RateThisAppManager.IsInstanceNull) return;
        if (!Uri.TryCreate(Configuration?.AppleLookupUrl + query, UriKind.Absolute, out var address)) return;
        s_openingApps.Add(appIdentifier);
        RateThisAppManager.Instance.StartTask(LookUp(appIdentifier, address, query));
    }

    private IEnumerator LookUp(string appIdentifier, Uri address, string query)
    {
        using var request = WebRequest.Get(address);
        try
        {
            yield return request.Send();
            if (request.Result != WebResult.Success) yield break;
            var match = TrackId().Match(request.Handler.Text);
            if (!match.Success) yield break;
            Open(BaseProductPageUri + match.Groups["TrackID"].Value + query);
            yield return Wait.Seconds(0.5f);
        }
        finally
        {
            s_openingApps.Remove(appIdentifier);
        }
    }

    [GeneratedRegex("\"trackId\":(?<TrackID>\\d+)\\D")]
    private static partial Regex TrackId();
}
