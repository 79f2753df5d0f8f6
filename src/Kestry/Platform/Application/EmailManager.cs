using System.Net;
using System.Text.RegularExpressions;

namespace Kestry.Platforms;

/// <summary>Opens a draft in the user's email program, where it can still be edited.</summary>
public static partial class EmailManager
{
    /// <param name="receivers">Email addresses, separated by commas.</param>
    /// <param name="hasAttachment">
    /// Adds the name and path of the attachment to the text, because a "mailto:" URL cannot contain a file.
    /// </param>
    /// <param name="isHtml">
    /// Converts the body from HTML to plain text, because a "mailto:" URL cannot contain HTML.
    /// </param>
    public static void SendEmail(
        string receivers,
        string subject,
        string body,
        bool hasAttachment,
        string? attachmentPath,
        string? attachmentName,
        string? attachmentMimeType,
        bool isHtml)
    {
        if (isHtml)
            body = WebUtility.HtmlDecode(Tag().Replace(body, static tag => tag.Groups["end"].Success ? "\n" : ""));
        if (hasAttachment) body += $"\n\n{attachmentName}: {attachmentPath}";
        const StringSplitOptions options = StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries;
        var to = string.Join(',', receivers.Split(',', options).Select(Uri.EscapeDataString));
        // .NET rejects a "mailto:" URL that contains several "@" characters. Only the last one is written as "@", all
        // others stay escaped as "%40".
        if (to.LastIndexOf("%40", StringComparison.Ordinal) is >= 0 and var at) to = $"{to[..at]}@{to[(at + 3)..]}";
        App.OpenUrl($"mailto:{to}?subject={Uri.EscapeDataString(subject)}&body={Uri.EscapeDataString(body)}");
    }

    [GeneratedRegex("<(?<end>br|/p)?[^>]*>", RegexOptions.IgnoreCase)]
    private static partial Regex Tag();
}
