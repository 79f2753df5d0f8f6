namespace Kestry.Assets;

/// <summary>A step between the loading of an asset and its use.</summary>
public interface IAssetProcessor
{
    void Process(object? asset, object? source);
}
