using System.Text.RegularExpressions;
using Kestry.Platforms;

namespace Kestry.Ratings.Distribution;

/// <summary>It asks for ratings in its own way; where it does not, the game's dialog does.</summary>
public sealed class GooglePlay : AppDistributionPlatform
{
    protected override string IdentifierKey => "id";

    public override void TriggerRating()
    {
        if (Phone.Current.RatingRequest is { } tryRate) tryRate();
        else ShowPrompt();
    }
}

public sealed class AmazonAppStore : AppDistributionPlatform
{
    protected override string IdentifierKey => "p";
}

/// <summary>Its pages go by a number, which it has to be asked for first.</summary>
public sealed partial class AppleAppStore : AppDistributionPlatform
{
    private static readonly List<string> s_opening = [];

    static AppleAppStore() => Statics.Resetting += s_opening.Clear;

    protected override string IdentifierKey => "bundleId";

    protected override void OpenPage(string appIdentifier, string query)
    {
        if (s_opening.Contains(appIdentifier))
        {
            Log.Warning($"Cannot open {appIdentifier} product page due to it already opening or being open.");
            return;
        }
        if (RateThisAppManager.IsInstanceNull || !Uri.TryCreate(Configuration?.AppleLookupUrl + query, UriKind.Absolute, out var address)) return;
        s_opening.Add(appIdentifier);
        RateThisAppManager.Instance.StartTask(LookUp(appIdentifier, address, query));
    }

    private IEnumerator LookUp(string appIdentifier, Uri address, string query)
    {
        using var request = WebRequest.Get(address);
        try
        {
            yield return request.Send();
            if (request.Result != WebResult.Success || TrackId().Match(request.Handler.Text) is not { Success: true } match) yield break;
            Open(BaseProductPageUri + match.Groups["TrackID"].Value + query);
            yield return Wait.Seconds(0.5f);
        }
        finally
        {
            s_opening.Remove(appIdentifier);
        }
    }

    [GeneratedRegex("\"trackId\":(?<TrackID>\\d+)\\D")]
    private static partial Regex TrackId();
}
