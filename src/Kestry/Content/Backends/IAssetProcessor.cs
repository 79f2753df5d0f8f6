namespace Kestry.Assets;

/// <summary>Processes assets after loading, before they are used.</summary>
public interface IAssetProcessor
{
    void Process(object? asset, object? source);
}
