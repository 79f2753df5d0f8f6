namespace Kestry.Assets;

/// <summary>Connects what came out of a bundle with the running program: things take the program's own shaders.</summary>
public sealed class BundleAssetProcessor : IAssetProcessor
{
    private const string FallbackShader = "KestrySprite/UnlitBlendColor";

    public void Process(object? asset, object? source)
    {
    }
}
