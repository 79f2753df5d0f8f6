namespace Kestry.Launch;

/// <summary>Marks buttons for cloud saves in a developer's scene, which says what they do.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class CloudStorageDebugButtons : Component;
