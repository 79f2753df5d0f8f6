namespace Kestry.Platforms;

/// <summary>The operating system that the app runs on.</summary>
public interface IPlatformService
{
    IUriHandler UriHandler { get; }
    /// <summary>Null if the system does not report a valid version number.</summary>
    Version? Version { get; }
    INativeDialog CreateNativeDialog();
    /// <param name="id">The package name of an app, such as "com.kestry.authenticator".</param>
    bool IsInstalled(string id);
}

public interface IUriHandler
{
    /// <summary>Opens the address outside the app, for example in the browser.</summary>
    void Open(string uri);
}
