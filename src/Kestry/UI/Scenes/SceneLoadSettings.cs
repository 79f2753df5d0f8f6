namespace Kestry.Scenes;

/// <remarks>Not used by this app.</remarks>
[Known]
public sealed class SceneLoadSettings
{
    [Authored] public bool ActivateOnLoad { get; set; } = true;
    [Authored] public string? Key { get; set; }
    [Authored] public LoadMode LoadMode { get; set; }
    [Authored] public int Priority { get; set; } = 100;
}
