namespace Kestry.Platforms;

/// <summary>What the folder of a platform is called in the paths of content.</summary>
public static class PlatformDirectoryResolver
{
    public static string GetPlatformName(Platform platform) => platform switch
    {
        Platform.Ios => "iOS",
        Platform.Mac => "OSX",
        _ => platform.ToString()
    };
}
