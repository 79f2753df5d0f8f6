namespace Kestry.Launch;

/// <summary>Marks the cloud save buttons in a developer scene. The scene defines what they do.</summary>
/// <remarks>Not used by this app.</remarks>
public sealed class CloudStorageDebugButtons : Component;
