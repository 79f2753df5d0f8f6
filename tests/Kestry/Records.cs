using System.Runtime.CompilerServices;
using Kestry.Assets;

namespace Kestry.Tests;

internal static class Records
{
    /// <summary>
    /// Registers the formatters for save data and the processor for asset bundles, as the program does at launch.
    /// </summary>
    [ModuleInitializer]
    internal static void Register()
    {
        StoredRecords.Register();
        BundleResources.AssetProcessors = [new BundleAssetProcessor()];
    }
}
