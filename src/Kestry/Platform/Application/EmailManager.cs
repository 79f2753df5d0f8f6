namespace Kestry.Platforms;

/// <summary>Hands a letter to the user's mail program, where it can still be changed.</summary>
public static class EmailManager
{
    /// <param name="receivers">Several are parted by commas.</param>
    /// <param name="hasAttachment">An address cannot carry a file: the letter says where it lies.</param>
    public static void SendEmail(string receivers, string subject, string body, bool hasAttachment, string? attachmentPath, string? attachmentName, string? attachmentMimeType, bool isHtml)
    {
        if (hasAttachment) body += $"\n\n{attachmentName}: {attachmentPath}";
        var to = receivers.Split(',', StringSplitOptions.RemoveEmptyEntries | StringSplitOptions.TrimEntries).Select(receiver => Uri.EscapeDataString(receiver).Replace("%40", "@"));
        App.OpenUrl($"mailto:{string.Join(',', to)}?subject={Uri.EscapeDataString(subject)}&body={Uri.EscapeDataString(body)}");
    }
}
