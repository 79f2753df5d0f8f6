namespace Kestry.Launch;

/// <summary>
/// Identifies the cloud save buttons in a developer scene. This component does nothing itself: the scene defines what
/// the buttons do.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class CloudStorageDebugButtons : Component;
