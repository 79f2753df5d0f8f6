using Kestry.Saving.Analytics;
using Kestry.Saving.Android;
using Kestry.Saving.FileStorage;

namespace Kestry.Saving;

// Migrates the save file of earlier versions. Not used by this app yet. Caution: it replaces everything in the signed
// file.
public sealed partial class SaveManager
{
    /// <summary>
    /// Finds the save file of an earlier version of the app. Returns an object for this file, which has not loaded any
    /// values yet. Returns null if there is no such file.
    /// </summary>
    public static EncryptedSaveFile? LoadEncryptedSaveFile()
    {
        const string file = EncryptedSaveFileName + EncryptedSaveFileExtension;
        string?[] folders = [AndroidFileStorage.GetInternalFilesPath(), AndroidFileStorage.GetExternalFilesPath()];
        foreach (var folder in folders)
        {
            if (string.IsNullOrEmpty(folder)) continue;
            var path = Path.Combine(folder, SaveFileDirectoryName, file);
            if (AndroidFileStorage.FileExists(path)) return new(SaveFileDirectoryName, EncryptedSaveFileName);
        }
        return null;
    }

    /// <summary>Copies the values of the old file into the signed one.</summary>
    /// <remarks>Deletes the old file only after the new file was read back with all keys.</remarks>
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
        catch (Exception e)
            when (e is IOException or FormatException or OverflowException or Exceptions.InvalidSignatureException)
        {
            SaveManagerTelemetry.LogException(SharedSaveFile.LogType, SavingTelemetryEventType.ModuleUpdateFailure, e);
        }
        var result = isDone
            ? SavingTelemetryEventType.ModuleUpdateSuccess
            : SavingTelemetryEventType.ModuleUpdateFailure;
        SaveManagerTelemetry.LogEvent(SharedSaveFile.LogType, result);
        if (isDone) source.Delete();
    }
}
