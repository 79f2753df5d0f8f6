namespace Kestry.Proxies;

/// <summary>Writes and reads serialized objects on other threads.</summary>
/// <remarks>Each object has its own file. Reading always returns what was written last.</remarks>
internal static class RecordFiles
{
    private const string UnreadableExtension = ".unreadable";

    /// <summary>
    /// Serializes the object immediately, so the caller can change it while the file is still being written.
    /// </summary>
    public static void Write<T>(string path, T record) =>
        Scribe.Write(path, ObjectProxy.Serializer.ToBytes(record), SafeFile.Write);

    /// <summary>Calls either <paramref name="done"/> or <paramref name="failed"/> in a later frame.</summary>
    /// <remarks>If a file cannot be read, it is renamed and kept.</remarks>
    /// <param name="failed">
    /// Called with true if the unreadable file still has its name, for example because it is locked. The caller must
    /// not overwrite this file.
    /// </param>
    public static void Read<T>(string path, Action<T> done, Action<bool> failed) where T : class
    {
        FrameLoop.Work(ReadRecord, done, OnFailed);

        T ReadRecord()
        {
            var bytes = SafeFile.RetryIfLocked(() => SafeFile.Read(path));
            return ObjectProxy.Serializer.FromBytes<T>(bytes) ?? throw new InvalidDataException("The file is empty.");
        }

        void OnFailed(Exception e)
        {
            bool isLocked = File.Exists(path) && (e is IOException or UnauthorizedAccessException || !TryRename(path));
            Log.Warning($"{path} cannot be read ({e.Message}), so the object is reset{(isLocked ? "" : $", and the file is kept as \"{Path.GetFileName(path)}{UnreadableExtension}\"")}");
            failed(isLocked);
        }
    }

    private static bool TryRename(string path)
    {
        try
        {
            File.Move(path, path + UnreadableExtension, overwrite: true);
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return false;
        }
    }
}
