using Kestry.Saving.Analytics;
using Kestry.Saving.Exceptions;

namespace Kestry.Saving.FileStorage;

/// <summary>Opens the signed save file only once and shares it between all classes that store values in it.</summary>
/// <remarks>
/// If each class opened the file itself, they would overwrite each other's changes. Changes are written to disk shortly
/// afterwards.
/// </remarks>
internal static class SharedSaveFile
{
    public const string LogType = "SignedSaveFile";

    private static readonly Dictionary<string, SignedSaveFile> s_openFiles = [];
    private static bool s_hasWriteFailed;

    static SharedSaveFile() => Statics.Resetting += static () =>
    {
        s_openFiles.Clear();
        s_hasWriteFailed = false;
    };

    public static string? Location
    {
        get
        {
            if (Android.AndroidFileStorage.GetDataDirectoryPath() is null) return null;
            var folder = Android.AndroidFileStorage.GetInternalFilesPath();
            const string file = SaveManager.EncryptedSaveFileName + SaveManager.SignedSaveFileExtension;
            return Path.Combine(folder, SaveManager.SaveFileDirectoryName, file);
        }
    }

    /// <summary>
    /// Opens the save file. If the file is missing or cannot be used, replaces it with its backup, which must have a
    /// valid signature. Returns null if neither can be used.
    /// </summary>
    public static SignedSaveFile? Open()
    {
        if (Location is { } path && s_openFiles.TryGetValue(path, out var openFile)) return openFile;
        var file = TryLoad(Location);
        if (file is not { IsTrusted: true })
        {
            var backup = BackupOf(Location);
            var fromBackup = TryLoad(Location, File.Exists(backup) ? backup : null);
            if (fromBackup is { IsTrusted: true }) Write(file = fromBackup);
            else if (fromBackup is null) file = null;
        }
        if (file is null)
        {
            Log.WarnOnce($"{Location} cannot be used, and there is no valid backup; the file is left unchanged, and new values are saved in the preferences");
            return null;
        }
        Action save = () => Write(file);
        file.ValueSet += (_, _) => Scribe.SaveSoon(save);
        file.KeyRemoved += (_, _) => Scribe.SaveSoon(save);
        return s_openFiles[file.FilePath] = file;
    }

    /// <summary>Replaces the values of a save file that is open, and writes them to disk.</summary>
    /// <remarks>
    /// Call this after other code has rewritten the whole file. Otherwise, the old values in memory would soon
    /// overwrite the new ones.
    /// </remarks>
    public static void Replace(string path, Hashtable data)
    {
        if (!s_openFiles.TryGetValue(path, out var file)) return;
        file.SetSignedData(data);
        Write(file);
    }

    /// <summary>Writes the file and its backup on another thread.</summary>
    /// <remarks>Errors are reported to telemetry, and writing is retried.</remarks>
    public static void Write(SignedSaveFile? file)
    {
        try
        {
            if (file is null) throw new IOException("There is no save file to write.");
            Scribe.Write(file.FilePath, file.Sign(), WriteWithBackup);
        }
        catch (IOException e)
        {
            ReportFailure(e);
        }
    }

    private static void WriteWithBackup(string path, ReadOnlySpan<byte> bytes)
    {
        try
        {
            // The signature includes the device ID: if that is lost, the file can never be used again.
            App.KeepDeviceId();
            SafeFile.Write(path, bytes);
            SafeFile.Write(BackupOf(path), bytes);
            s_hasWriteFailed = false;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            if (!s_hasWriteFailed) FrameLoop.Post(() => ReportFailure(e));
            s_hasWriteFailed = true;
            throw;
        }
    }

    private static void ReportFailure(Exception e) =>
        SaveManagerTelemetry.LogException(LogType, SavingTelemetryEventType.SaveFileWriteException, e);
    private static string BackupOf(string? path) =>
        Path.ChangeExtension(path, SaveManager.SignedSaveFileBackupExtension)!;

    private static SignedSaveFile? TryLoad(string? path, string? backup = null)
    {
        try
        {
            var file = new SignedSaveFile(path ?? throw new DirectoryNotFoundException("There is no folder for save files."), App.DeviceId);
            file.LoadFrom(backup ?? path);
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
}
