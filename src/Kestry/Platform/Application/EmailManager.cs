using System.Net;
using System.Text.RegularExpressions;

namespace Kestry.Platforms;

/// <summary>Hands a letter to the user's mail program, where it can still be changed.</summary>
public static partial class EmailManager
{
    /// <param name="receivers">Several are parted by commas.</param>
    /// <param name="hasAttachment">An address cannot carry a file: the letter says where it lies.</param>
    /// <param name="isHtml">Nor can it carry HTML: of that the letter has the words.</param>
    public static void SendEmail(string receivers, string subject, string body, bool hasAttachment, string? attachmentPath, string? attachmentName, string? attachmentMimeType, bool isHtml)
    {
        if (isHtml) body = WebUtility.HtmlDecode(Tag().Replace(body, static tag => tag.Groups["end"].Success ? "\n" : ""));
        if (hasAttachment) body += $"\n\n{attachmentName}: {attachmentPath}";
        var to = string.Join(',', receivers.Split(',', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries).Select(Uri.EscapeDataString));
        // With a second "@" it would be no address to .NET.
        if (to.LastIndexOf("%40", StringComparison.Ordinal) is >= 0 and var at) to = $"{to[..at]}@{to[(at + 3)..]}";
        App.OpenUrl($"mailto:{to}?subject={Uri.EscapeDataString(subject)}&body={Uri.EscapeDataString(body)}");
    }

    [GeneratedRegex("<(?<end>br|/p)?[^>]*>", RegexOptions.IgnoreCase)]
    private static partial Regex Tag();
}
