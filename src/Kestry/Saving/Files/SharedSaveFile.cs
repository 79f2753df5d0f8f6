using Kestry.Saving.Analytics;
using Kestry.Saving.Exceptions;

namespace Kestry.Saving.FileStorage;

/// <summary>
/// The one signed save file, for all who keep values in it. Each with a copy of its own would wipe out what the others saved.
/// </summary>
internal static class SharedSaveFile
{
    public const string DirectoryName = "SaveManager", FileName = "appSaveFile", Extension = ".ssf", BackupExtension = ".ssfbackup", LogType = "SignedSaveFile";

    private static readonly Dictionary<string, SignedSaveFile> open = [];

    static SharedSaveFile() => Statics.Resetting += open.Clear;

    public static string? Location => Android.AndroidFileStorage.GetDataDirectoryPath() is null ? null
        : Path.Combine(Android.AndroidFileStorage.GetInternalFilesPath(), DirectoryName, FileName + Extension);

    /// <summary>From the file or its backup; null when both are there but cannot be used.</summary>
    public static SignedSaveFile? Open()
    {
        if (Location is { } path && open.TryGetValue(path, out var known)) return known;
        var file = Attempt(Location);
        if (file is not { IsTrusted: true })
        {
            RestoreBackup(Location);
            file = Attempt(Location);
        }
        return file is null ? null : open[file.FilePath] = file;
    }

    public static void WriteBackup(SignedSaveFile file)
    {
        if (File.Exists(file.FilePath)) SafeFile.Write(Path.ChangeExtension(file.FilePath, BackupExtension), File.ReadAllBytes(file.FilePath));
    }

    private static SignedSaveFile? Attempt(string? path)
    {
        try
        {
            var file = new SignedSaveFile(path ?? throw new DirectoryNotFoundException("there is no folder for save files"), App.DeviceId);
            file.Load();
            return file;
        }
        catch (InvalidSignatureException e)
        {
            SaveManagerTelemetry.LogException(LogType, e);
        }
        catch (IOException e)
        {
            SaveManagerTelemetry.LogException(LogType, SavingTelemetryEventType.SaveFileReadException, e);
        }
        return null;
    }

    private static void RestoreBackup(string? path)
    {
        var backup = Path.ChangeExtension(path, BackupExtension);
        if (!File.Exists(backup)) return;
        try
        {
            SafeFile.Write(path!, File.ReadAllBytes(backup));
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            SaveManagerTelemetry.LogException(LogType, SavingTelemetryEventType.SaveFileReadException, e);
        }
    }
}
