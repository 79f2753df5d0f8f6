using Kestry.Saving.Analytics;
using Kestry.Saving.Android;
using Kestry.Saving.FileStorage;

namespace Kestry.Saving;

// Carries the save file of earlier versions over. Nobody asks for it yet: it takes the place of all that the signed file holds.
public sealed partial class SaveManager
{
    /// <summary>The old file, not yet read; null when there is none.</summary>
    public static EncryptedSaveFile? LoadEncryptedSaveFile()
    {
        foreach (var folder in (string?[])[AndroidFileStorage.GetInternalFilesPath(), AndroidFileStorage.GetExternalFilesPath()])
            if (!string.IsNullOrEmpty(folder) && AndroidFileStorage.FileExists(Path.Combine(folder, SaveFileDirectoryName, EncryptedSaveFileName + EncryptedSaveFileExtension)))
                return new(SaveFileDirectoryName, EncryptedSaveFileName);
        return null;
    }

    /// <summary>The old file goes once all that it held is proved to lie in the new one.</summary>
    public static void AttemptFileFormatUpgrade(EncryptedSaveFile? source, SignedSaveFile? destination)
    {
        if (source is null) return;
        bool isDone = false;
        try
        {
            if (source.CopyData().Count == 0) source.Load();
            var data = source.CopyData();
            if (destination is not null && data.Count > 0)
            {
                destination.SetSignedData(data);
                destination.Save();
                destination.Load();
                isDone = data.Keys.Cast<string>().All(destination.ContainsKey);
                if (isDone) SharedSaveFile.Replace(destination.FilePath, data);
            }
        }
        catch (Exception e) when (e is IOException or FormatException or OverflowException or Exceptions.InvalidSignatureException)
        {
            SaveManagerTelemetry.LogException(SharedSaveFile.LogType, SavingTelemetryEventType.ModuleUpdateFailure, e);
        }
        SaveManagerTelemetry.LogEvent(SharedSaveFile.LogType, isDone ? SavingTelemetryEventType.ModuleUpdateSuccess : SavingTelemetryEventType.ModuleUpdateFailure);
        if (isDone) source.Delete();
    }
}
