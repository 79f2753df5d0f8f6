using Kestry.Saving.Analytics;
using Kestry.Saving.Exceptions;

namespace Kestry.Saving.FileStorage;

/// <summary>
/// The one signed save file, for all who keep values in it: each with a copy of its own would wipe out what the others saved. Whatever changes in it is
/// written soon.
/// </summary>
internal static class SharedSaveFile
{
    public const string LogType = "SignedSaveFile";

    private static readonly Dictionary<string, SignedSaveFile> open = [];
    private static bool isRefused;

    static SharedSaveFile() => Statics.Resetting += static () =>
    {
        open.Clear();
        isRefused = false;
    };

    public static string? Location => Android.AndroidFileStorage.GetDataDirectoryPath() is null ? null
        : Path.Combine(Android.AndroidFileStorage.GetInternalFilesPath(), SaveManager.SaveFileDirectoryName, SaveManager.EncryptedSaveFileName + SaveManager.SignedSaveFileExtension);

    /// <summary>From the file or its backup; null when what is there cannot be used. Only a good backup takes the file's place.</summary>
    public static SignedSaveFile? Open()
    {
        if (Location is { } path && open.TryGetValue(path, out var known)) return known;
        var file = Attempt(Location);
        if (file is not { IsTrusted: true })
        {
            var backup = BackupOf(Location);
            var second = Attempt(Location, File.Exists(backup) ? backup : null);
            if (second is { IsTrusted: true }) Write(file = second);
            else if (second is null) file = null;
        }
        if (file is null)
        {
            Log.WarnOnce($"{Location} cannot be used, and it has no good backup: it stays as it is, and what is saved meanwhile lies among the preferences");
            return null;
        }
        Action save = () => Write(file);
        file.ValueSet += (_, _) => Scribe.SaveSoon(save);
        file.KeyRemoved += (_, _) => Scribe.SaveSoon(save);
        return open[file.FilePath] = file;
    }

    /// <summary>Somebody has written all of that file anew: whoever has it open would soon wipe that out.</summary>
    public static void Replace(string path, Hashtable data)
    {
        if (!open.TryGetValue(path, out var file)) return;
        file.SetSignedData(data);
        Write(file);
    }

    /// <summary>With its backup. What goes wrong is told to the telemetry, and tried again.</summary>
    public static void Write(SignedSaveFile? file)
    {
        try
        {
            if (file is null) throw new IOException("there is no save file that could be written");
            Scribe.Write(file.FilePath, file.Sign(), WriteTwice);
        }
        catch (IOException e)
        {
            TellFailure(e);
        }
    }

    private static void WriteTwice(string path, ReadOnlySpan<byte> bytes)
    {
        try
        {
            App.KeepDeviceId();                              // signed with a lost one, it would be refused for ever
            SafeFile.Write(path, bytes);
            SafeFile.Write(BackupOf(path), bytes);
            isRefused = false;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            if (!isRefused) FrameLoop.Post(() => TellFailure(e));
            isRefused = true;
            throw;
        }
    }

    private static void TellFailure(Exception e) => SaveManagerTelemetry.LogException(LogType, SavingTelemetryEventType.SaveFileWriteException, e);
    private static string BackupOf(string? path) => Path.ChangeExtension(path, SaveManager.SignedSaveFileBackupExtension)!;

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
}
