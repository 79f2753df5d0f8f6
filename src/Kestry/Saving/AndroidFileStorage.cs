namespace Kestry.Saving.Android;

/// <summary>The folders for the app's files, and the storage permissions.</summary>
public static class AndroidFileStorage
{
    public static class Permissions
    {
        public const string WriteExternalStorage = "android.permission.WRITE_EXTERNAL_STORAGE";
    }

    public static string InternalFilesPath => GetInternalFilesPath();
    public static string? ExternalFilesPath => GetExternalFilesPath();
    public static string? PreferredFilesPath => GetPreferredFilesPath();
    public static bool IsExternalStorageWritable => IsPermissionGranted(Permissions.WriteExternalStorage);

    public static string? GetDataDirectoryPath() => Path.GetDirectoryName(App.PersistentFolder);
    public static string GetInternalFilesPath() => App.PersistentFolder;

    // Desktop computers have no separate external storage.
    public static string? GetExternalFilesPath() => App.PersistentFolder;
    public static string? GetPreferredFilesPath() => App.PersistentFolder;

    public static bool FileExists(string path) => Path.Exists(path);
    public static bool IsPermissionGranted(string name) => name != Permissions.WriteExternalStorage;
}
