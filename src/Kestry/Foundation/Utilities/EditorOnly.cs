namespace Kestry.Utilities;

/// <summary>
/// Marks an object that is only used for authoring. In the running app, the object is destroyed as soon as it is
/// loaded.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public sealed class EditorOnly : Component
{
    protected override void OnWake() => Objects.DestroyNow(Object);
}
