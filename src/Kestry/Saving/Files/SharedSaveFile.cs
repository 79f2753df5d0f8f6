using Kestry.Saving.Analytics;
using Kestry.Saving.Exceptions;

namespace Kestry.Saving.FileStorage;

/// <summary>
/// The one signed save file, for all who keep values in it. Each with a copy of its own would wipe out what the others saved.
/// </summary>
internal static class SharedSaveFile
{
    public const string LogType = "SignedSaveFile";

    private static readonly Dictionary<string, SignedSaveFile> open = [];

    static SharedSaveFile() => Statics.Resetting += open.Clear;

    public static string? Location => Android.AndroidFileStorage.GetDataDirectoryPath() is null ? null
        : Path.Combine(Android.AndroidFileStorage.GetInternalFilesPath(), SaveManager.SaveFileDirectoryName, SaveManager.EncryptedSaveFileName + SaveManager.SignedSaveFileExtension);

    /// <summary>From the file or its backup; null when what is there cannot be used. Only a good backup takes the file's place.</summary>
    public static SignedSaveFile? Open()
    {
        if (Location is { } path && open.TryGetValue(path, out var known)) return known;
        var file = Attempt(Location);
        if (file is not { IsTrusted: true })
        {
            var backup = Path.ChangeExtension(Location, SaveManager.SignedSaveFileBackupExtension);
            var second = Attempt(Location, File.Exists(backup) ? backup : null);
            if (second is { IsTrusted: true }) PutBack(file = second);
            else if (second is null) file = null;
        }
        if (file is null) Log.WarnOnce($"{Location} cannot be used, and it has no good backup: it stays as it is, and what is saved meanwhile lies among the preferences");
        return file is null ? null : open[file.FilePath] = file;
    }

    /// <summary>The identifier that it is signed with comes first.</summary>
    public static bool Write(SignedSaveFile file)
    {
        App.KeepDeviceId();
        return file.Save();
    }

    public static void WriteBackup(SignedSaveFile file)
    {
        if (File.Exists(file.FilePath)) SafeFile.Write(Path.ChangeExtension(file.FilePath, SaveManager.SignedSaveFileBackupExtension), File.ReadAllBytes(file.FilePath));
    }

    private static SignedSaveFile? Attempt(string? path, string? copy = null)
    {
        try
        {
            var file = new SignedSaveFile(path ?? throw new DirectoryNotFoundException("there is no folder for save files"), App.DeviceId);
            file.LoadFrom(copy ?? path);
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

    private static void PutBack(SignedSaveFile file)
    {
        try
        {
            Write(file);
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            // What was read counts, and the next save tries again.
            SaveManagerTelemetry.LogException(LogType, SavingTelemetryEventType.SaveFileWriteException, e);
        }
    }
}
