using Kestry.Configurations;
using Kestry.Extensions;
using Kestry.Localization;
using Kestry.Serialization.Json;
using Kestry.Utilities;

namespace Kestry.Legal;

/// <summary>Remote configuration of the message that informs parents about the legal terms.</summary>
public sealed class LegalPopupConfiguration : FilterableConfiguration
{
    public sealed class ExternalLogo : RatingBoardLogo;

    private bool _isMissingOnServer;
    private float _retryDelay = 5;                           // seconds; doubles after each failure

    public override string Key => "LegalPopup";

    /// <summary>
    /// Whether the publisher has decided about the message: the server has sent this configuration, now or in an
    /// earlier session, or has none.
    /// </summary>
    public bool IsFromServer =>
        DidReceiveDataFromServer || _isMissingOnServer || Configuration is { IsPackaged: false };

    public bool Enabled { get; private set; }
    public string TitleKey { get; private set; } = "";
    /// <summary>Localization key of the message. If the key changes, the message is shown again.</summary>
    public string MessageKey { get; private set; } = "";
    public bool ShowCloseButton { get; private set; }
    public ExternalLogo ESRB { get; private set; } = new();
    public IReadOnlyList<PopupItem> Links { get; private set; } = [];

    protected override void LoadFromJsonFile(JsonFile document)
    {
        Enabled = document.Read("Enabled", false);
        TitleKey = document.Read("TitleKey", "") ?? "";
        MessageKey = document.Read("MessageKey", "") ?? "";
        ShowCloseButton = document.Read("ShowCloseButton", false);
        ESRB = RatingBoardLogo.Read<ExternalLogo>(document, "ESRB");
        var links = document.Values["Links"] as ArrayList ?? [];
        Links = [.. links.OfType<Hashtable>().Select(static link => new PopupItem(link))];
    }

    protected override void OnServerResponseError(DataServerRequest request)
    {
        // If the server has answered, the request is still marked as sent.
        if (request is { IsSent: true, ErrorType: not DataServerRequestError.VerificationError })
            _isMissingOnServer = true;
        else if (request.ErrorType is DataServerRequestError.Unknown or DataServerRequestError.ServerError)
        {
            // A failed request is only repeated together with the next one, which may not be sent in this session.
            DelayCall.BySeconds(_retryDelay, () => Load());
            _retryDelay *= 2;
        }
        base.OnServerResponseError(request);
    }
}

/// <summary>A link in the dialog about the legal terms, as set in the remote configuration.</summary>
public sealed class PopupItem(Hashtable link)
{
    public string TextKey { get; } = link.GetValue("Text", "") ?? "";
    public bool UseAgeGate { get; } = link.GetValue("UseAgeGate", true);
    public LocalizedUrl UrlMap { get; } = new(link["URL"] as Hashtable);
}
