namespace Kestry.Saving.Cloud;

/// <summary>The log tells what cloud saving does, while its document wants that: never whose values they are, nor the values themselves.</summary>
internal sealed class CloudSavingLogger(string tag)
{
    public bool DisplayLogs { get; set; }

    public void Log(string message)
    {
        if (DisplayLogs) Engine.Log.Info($"-{tag}- {message}");
    }
}
