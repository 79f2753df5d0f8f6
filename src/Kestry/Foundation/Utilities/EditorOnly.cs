namespace Kestry.Utilities;

/// <summary>Marks what only helps authors: in the running program its object goes as soon as it wakes.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public sealed class EditorOnly : Component
{
    protected override void OnWake() => Objects.DestroyNow(Object);
}
