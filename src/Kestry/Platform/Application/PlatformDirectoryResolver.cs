namespace Kestry.Platforms;

/// <summary>Maps platforms to the names of their folders in content paths.</summary>
public static class PlatformDirectoryResolver
{
    public static string GetPlatformName(Platform platform) => platform switch
    {
        Platform.Ios => "iOS",
        Platform.Mac => "OSX",
        _ => platform.ToString()
    };
}
