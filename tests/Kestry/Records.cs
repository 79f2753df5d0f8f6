using System.Runtime.CompilerServices;
using Kestry.Assets;

namespace Kestry.Tests;

internal static class Records
{
    /// <summary>As the program does in its first lines.</summary>
    [ModuleInitializer]
    internal static void Register()
    {
        StoredRecords.Register();
        BundleResources.AssetProcessors = [new BundleAssetProcessor()];
    }
}
