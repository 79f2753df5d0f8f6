namespace Kestry.Assets;

/// <summary>Processes assets after loading, before they are used.</summary>
public interface IAssetProcessor
{
    /// <param name="source">The bundle that contains the asset.</param>
    void Process(object? asset, object? source);
}
