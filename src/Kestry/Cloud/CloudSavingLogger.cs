namespace Kestry.Saving.Cloud;

/// <summary>Logs what cloud saving does, if remote configuration enables it.</summary>
/// <remarks>Messages must contain neither user IDs nor saved values.</remarks>
internal sealed class CloudSavingLogger(string tag)
{
    public bool DisplayLogs { get; set; }

    public void Log(string message)
    {
        if (DisplayLogs) Engine.Log.Info($"-{tag}- {message}");
    }
}
