using System.Collections.Concurrent;
using System.Threading;
using Kestry.Serialization.MessagePack;

namespace Kestry.Proxies;

/// <summary>
/// Records in files of their own, written and read on other threads. Whoever reads gets what was written last, even if it is still on its way to
/// the disk; what is on its way when the program closes is written first. A file is always whole: the old one, or the new one.
/// </summary>
internal static class RecordFiles
{
    private const string Unreadable = ".unreadable";

    private static readonly MessagePackSerializer serializer = new();
    private static readonly ConcurrentDictionary<string, byte[]> unwritten = new();
    private static readonly Lock disk = new();

    static RecordFiles() => Statics.Resetting += unwritten.Clear;

    public static bool Exists(string path) => unwritten.ContainsKey(path) || File.Exists(path);

    /// <summary>The record as it is now; it may change while that is written.</summary>
    public static void Write<T>(string path, T record, Action done)
    {
        unwritten[path] = serializer.ToBytes(record);
        App.Quitting -= WriteAll;
        App.Quitting += WriteAll;
        if (App.IsQuitting)
        {
            WriteAll();
            done();
        }
        else FrameLoop.Work(() => WriteNow(path), _ => done(), e =>
        {
            // What the disk refuses is tried again with the next change and when the program closes.
            if (e is not (IOException or UnauthorizedAccessException)) Log.Exception(e);
            done();
        });
    }

    /// <summary>One of both comes in a later frame. What cannot be understood is kept beside the file that will take its place.</summary>
    /// <param name="failed">Whether the file still lies there and must not be written over.</param>
    public static void Read<T>(string path, Action<T> done, Action<bool> failed) where T : class =>
        FrameLoop.Work(() => serializer.FromBytes<T>(unwritten.TryGetValue(path, out var newest) ? newest : File.ReadAllBytes(path)) ?? throw new InvalidDataException("it holds nothing"), done, e =>
        {
            bool isLocked = File.Exists(path) && (e is IOException or UnauthorizedAccessException || !TrySetAside(path));
            Log.Warning($"{path} cannot be read: {e.Message}; what it belongs to begins anew{(isLocked ? "" : $", and the file is kept as \"{Path.GetFileName(path)}{Unreadable}\"")}");
            failed(isLocked);
        });

    public static void Delete(string path)
    {
        lock (disk)
        {
            unwritten.TryRemove(path, out _);
            if (File.Exists(path)) File.Delete(path);
        }
    }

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

    private static bool WriteNow(string path)
    {
        lock (disk)
        {
            if (!unwritten.TryGetValue(path, out var bytes)) return true;
            SafeFile.Write(path, bytes);
            unwritten.TryRemove(new(path, bytes));
            return true;
        }
    }

    private static void WriteAll()
    {
        foreach (var path in unwritten.Keys)
            try
            {
                WriteNow(path);
            }
            catch (Exception e) when (e is IOException or UnauthorizedAccessException)
            {
                // The file has told; what has changed since it last was written is lost.
            }
    }
}
