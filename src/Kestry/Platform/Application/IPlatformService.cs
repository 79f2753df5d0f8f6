namespace Kestry.Platforms;

/// <summary>The system that the program runs on.</summary>
public interface IPlatformService
{
    IUriHandler UriHandler { get; }
    /// <summary>Null when the system does not tell it as a version.</summary>
    Version? Version { get; }
    INativeDialog CreateNativeDialog();
    /// <summary>Whether another program is there.</summary>
    bool IsInstalled(string id);
}

public interface IUriHandler
{
    /// <summary>Outside of the program, such as in the browser.</summary>
    void Open(string uri);
}
