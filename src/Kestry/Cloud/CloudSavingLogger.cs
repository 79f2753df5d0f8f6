namespace Kestry.Saving.Cloud;

/// <summary>Logs what cloud saving does, if remote configuration enables it. Messages must contain neither user IDs nor saved values.</summary>
internal sealed class CloudSavingLogger(string tag)
{
    public bool DisplayLogs { get; set; }

    public void Log(string message)
    {
        if (DisplayLogs) Engine.Log.Info($"-{tag}- {message}");
    }
}
