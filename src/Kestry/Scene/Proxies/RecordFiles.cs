namespace Kestry.Proxies;

/// <summary>Records in files of their own, written and read on other threads. Whoever reads gets what was written last.</summary>
internal static class RecordFiles
{
    private const string Unreadable = ".unreadable";

    /// <summary>The record as it is now; it may change while that is written.</summary>
    public static void Write<T>(string path, T record) => Scribe.Write(path, ObjectProxy.Serializer.ToBytes(record), SafeFile.Write);

    /// <summary>One of both comes in a later frame. What cannot be understood is kept beside the file that will take its place.</summary>
    /// <param name="failed">Whether the file still lies there and must not be written over.</param>
    public static void Read<T>(string path, Action<T> done, Action<bool> failed) where T : class =>
        FrameLoop.Work(() => ObjectProxy.Serializer.FromBytes<T>(SafeFile.RetryIfLocked(() => SafeFile.Read(path))) ?? throw new InvalidDataException("it holds nothing"), done, e =>
        {
            bool isLocked = File.Exists(path) && (e is IOException or UnauthorizedAccessException || !TrySetAside(path));
            Log.Warning($"{path} cannot be read: {e.Message}; what it belongs to begins anew{(isLocked ? "" : $", and the file is kept as \"{Path.GetFileName(path)}{Unreadable}\"")}");
            failed(isLocked);
        });

    private static bool TrySetAside(string path)
    {
        try
        {
            File.Move(path, path + Unreadable, overwrite: true);
            return true;
        }
        catch (Exception e) when (e is IOException or UnauthorizedAccessException)
        {
            return false;
        }
    }
}
