using System.Reflection;

namespace Kestry.Downloads;

/// <summary>Declares which files a type of request downloads.</summary>
/// <param name="supportedExtensions">File extensions with their dots. Case-sensitive.</param>
[AttributeUsage(AttributeTargets.Class, Inherited = false)]
public sealed class AssetRequestAttribute(params string[] supportedExtensions) : Attribute
{
    public IReadOnlyList<string> SupportedExtensions { get; } = supportedExtensions;
}

/// <summary>Creates the request for a file, depending on its extension.</summary>
/// <remarks>Apps can add types with an <see cref="AssetRequestAttribute"/>.</remarks>
public static class RequestFactory
{
    // The path of the prototypes, which are only cloned and never downloaded.
    private const string CopyInstance = "[COPY INSTANCE]";

    private static readonly Lazy<List<(IReadOnlyList<string> Extensions, AssetDownloadRequest Instance)>> s_prototypes =
        new(CreatePrototypes);

    public static AssetDownloadRequest CreateRequest(string relativePath)
    {
        var extension = Path.GetExtension(relativePath);
        foreach (var (extensions, instance) in s_prototypes.Value)
            if (extensions.Contains(extension)) return instance.Clone(relativePath);
        // Bundles are recognized by their folder, so they may have any extension.
        if (AssetLocator.IsBundle(relativePath)) return new BundleDownloadRequest(relativePath);
        throw extension.Length == 0 ? new InvalidOperationException("There is no extension on the relative path " + relativePath)
            : new NotSupportedException($"Unsupported extension '{extension}'. Can't create request for type");
    }

    public static T CreateRequest<T>(string relativePath) where T : AssetDownloadRequest =>
        (T)CreateRequest(relativePath);

    private static List<(IReadOnlyList<string>, AssetDownloadRequest)> CreatePrototypes()
    {
        const BindingFlags anyAccess = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        var prototypes = new List<(IReadOnlyList<string>, AssetDownloadRequest)>();
        foreach (var type in KnownTypes.FindAll(typeof(AssetDownloadRequest)))
        {
            var attribute = type.GetCustomAttribute<AssetRequestAttribute>();
            if (attribute is not { SupportedExtensions: { Count: > 0 } extensions }) continue;
            if (type.GetConstructor(anyAccess, [typeof(string)]) is { } constructor)
                // An exception in one constructor must not affect the other types.
                Guard.Run(() => prototypes.Add((extensions, (AssetDownloadRequest)constructor.Invoke([CopyInstance]))));
            else Log.Error($"Unable to create instance of request of type '{type.FullName}'. It does not have a constructor that takes one string as an argument");
        }
        return prototypes;
    }
}
