namespace Engine;

/// <summary>Stands at the root of whatever was made from a model file, and holds its movements.</summary>
public sealed class Model : Component
{
    [Authored] public Clip[] Clips { get; set; } = [];
}
