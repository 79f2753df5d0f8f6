namespace Engine;

/// <summary>Contains the animations of an imported model. Attached to its root object.</summary>
public sealed class Model : Component
{
    [Authored] public Clip[] Clips { get; set; } = [];
}
