using System.Reflection;

namespace Kestry.Downloads;

/// <summary>Says which files a kind of request brings.</summary>
/// <param name="supportedExtensions">With their dots, in the letters that the files have.</param>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class AssetRequestAttribute(params string[] supportedExtensions) : Attribute
{
    public IReadOnlyList<string> SupportedExtensions { get; } = supportedExtensions;
}

/// <summary>Makes the request that fits to a file, by its extension. An app may have kinds of its own: it only declares them.</summary>
public static class RequestFactory
{
    private const string CopyInstance = "[COPY INSTANCE]";

    private static readonly Lazy<List<(IReadOnlyList<string> Extensions, AssetDownloadRequest Instance)>> handlers = new(GatherHandlers);

    public static AssetDownloadRequest CreateRequest(string relativePath)
    {
        var extension = Path.GetExtension(relativePath);
        foreach (var (extensions, instance) in handlers.Value)
            if (extensions.Contains(extension)) return instance.Clone(relativePath);
        if (AssetLocator.IsBundle(relativePath)) return new BundleDownloadRequest(relativePath);       // an app calls its own as it likes
        throw extension.Length == 0 ? new InvalidOperationException("There is no extension on the relative path " + relativePath)
            : new NotSupportedException($"Unsupported extension '{extension}'. Can't create request for type");
    }

    public static T CreateRequest<T>(string relativePath) where T : AssetDownloadRequest => (T)CreateRequest(relativePath);

    private static List<(IReadOnlyList<string>, AssetDownloadRequest)> GatherHandlers()
    {
        var gathered = new List<(IReadOnlyList<string>, AssetDownloadRequest)>();
        foreach (var kind in KnownTypes.FindAll(typeof(AssetDownloadRequest)))
        {
            if (kind.GetCustomAttribute<AssetRequestAttribute>() is not { SupportedExtensions: { Count: > 0 } extensions }) continue;
            if (kind.GetConstructor(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic, [typeof(string)]) is { } constructor)
                Guard.Run(() => gathered.Add((extensions, (AssetDownloadRequest)constructor.Invoke([CopyInstance]))));       // one that fails leaves the others theirs
            else Log.Error($"Unable to create instance of request of type '{kind.FullName}'. It does not have a constructor that takes one string as an argument");
        }
        return gathered;
    }
}
