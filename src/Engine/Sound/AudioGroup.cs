namespace Engine;

/// <summary>Sources that are paused together, beside what each of them is told. What begins meanwhile is heard afterwards, from its beginning.</summary>
public sealed class AudioGroup
{
    public bool IsPaused { get; set; }
}
