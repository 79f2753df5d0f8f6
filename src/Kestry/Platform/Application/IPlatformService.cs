namespace Kestry.Platforms;

/// <summary>The operating system that the app runs on.</summary>
public interface IPlatformService
{
    IUriHandler UriHandler { get; }
    /// <summary>Null if the system does not report a valid version number.</summary>
    Version? Version { get; }
    INativeDialog CreateNativeDialog();
    /// <summary>Returns true if the app with this package name is installed.</summary>
    bool IsInstalled(string id);
}

public interface IUriHandler
{
    /// <summary>Opens the address outside the app, for example in the browser.</summary>
    void Open(string uri);
}
