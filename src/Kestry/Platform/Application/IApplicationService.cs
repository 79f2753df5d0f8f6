namespace Kestry.Platforms;

/// <summary>Provides the version of this app and the files that are packaged with it.</summary>
public interface IApplicationService
{
    /// <summary>The build number.</summary>
    string Revision { get; }
    IStreamingAssets StreamingAssets { get; }
    string Version { get; }
}

/// <summary>The files that are packaged with the app in their original format.</summary>
public interface IStreamingAssets
{
    bool FileExists(string uri);
}
