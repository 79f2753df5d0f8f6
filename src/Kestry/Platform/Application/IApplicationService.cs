namespace Kestry.Platforms;

/// <summary>The program itself.</summary>
public interface IApplicationService
{
    /// <summary>The number of the build.</summary>
    string Revision { get; }
    IStreamingAssets StreamingAssets { get; }
    string Version { get; }
}

/// <summary>The files that come with the program and are read as they are.</summary>
public interface IStreamingAssets
{
    bool FileExists(string uri);
}
