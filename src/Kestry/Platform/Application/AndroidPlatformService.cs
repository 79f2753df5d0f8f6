namespace Kestry.Platforms;

public sealed class AndroidPlatformService : IPlatformService
{
    public IUriHandler UriHandler { get; } = new EngineUriHandler();
    /// <summary>The version of the operating system. Null if it has only one number, such as "13", or none.</summary>
    public Version? Version => System.Version.TryParse(Phone.Current.Release, out var version) ? version : null;
    public string Family => Device.OperatingSystemFamily;
    public string Name => Device.OperatingSystem;
    /// <summary>The platform whose modules and folders the app uses, even if it runs on a desktop computer.</summary>
    public Platform Type => Platform.Android;

    public INativeDialog CreateNativeDialog() => new AndroidNativeDialog();
    public INativeSpinner CreateNativeSpinner() => new AndroidNativeSpinner();

    public bool IsInstalled(string id)
    {
        ArgumentNullException.ThrowIfNull(id);
        return Phone.Current.InstalledPackages?.Contains(id) == true;
    }

    public void LogNative(string tag, string message)
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentNullException.ThrowIfNull(message);
        Log.Info($"{tag}: {message}");
    }

    /// <summary>Deletes everything that the app has saved, and quits the app.</summary>
    public void ClearData() => App.QuitAndClearData();

    public string GetExternalStorageDirectory() => Environment.GetFolderPath(Environment.SpecialFolder.MyDocuments);
}

public sealed class EngineUriHandler : IUriHandler
{
    public void Open(string uri)
    {
        ArgumentNullException.ThrowIfNull(uri);
        App.OpenUrl(uri);
    }
}
