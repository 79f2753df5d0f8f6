using Kestry.Debugging;

namespace Kestry.Saving.Cloud;

/// <summary>Tells what cloud saving does, while its document wants that.</summary>
internal sealed class CloudSavingLogger(string tag)
{
    public bool DisplayLogs { get; set; }

    public void Log(string message)
    {
        if (DisplayLogs) Tracewell.Log(tag, message);
    }
}
