namespace Kestry.Platforms;

/// <summary>Hands a letter to the user's mail program, where it can still be changed. An attachment's path is named in the letter: a mail address cannot carry a file.</summary>
public static class EmailManager
{
    public static void SendEmail(string receivers, string subject, string body, bool hasAttachment, string? attachmentPath, string? attachmentName, string? attachmentMimeType, bool isHtml)
    {
        if (hasAttachment) body += $"\n\n{attachmentName ?? Path.GetFileName(attachmentPath)}: {attachmentPath}";
        App.OpenUrl($"mailto:{string.Join(',', receivers.Split([',', ';', ' '], StringSplitOptions.RemoveEmptyEntries).Select(Uri.EscapeDataString))}?subject={Uri.EscapeDataString(subject)}&body={Uri.EscapeDataString(body)}");
    }
}
