using System.Runtime.CompilerServices;
using Kestry.Assets;

namespace Kestry.Tests;

internal static class Records
{
    /// <summary>Does the same as the program at launch.</summary>
    [ModuleInitializer]
    internal static void Register()
    {
        StoredRecords.Register();
        BundleResources.AssetProcessors = [new BundleAssetProcessor()];
    }
}
