namespace Kestry.Platforms;

/// <summary>
/// Raises events for the Escape key, which serves as the back button on a desktop computer. Code that creates this
/// object has to keep it alive when the scene changes.
/// </summary>
public sealed class BackButton : Component, IButton
{
    public event Action? Pressed;
    public event Action? Released;

    public bool IsEnabled { get; set; } = true;

    public static BackButton Create() => Objects.New(nameof(BackButton)).Add<BackButton>();

    public void Press()
    {
        if (IsEnabled) Guard.Raise(Pressed);
    }

    public void Release()
    {
        if (IsEnabled) Guard.Raise(Released);
    }

    protected override void Update()
    {
        if (Input.KeyPressed(Key.Escape)) Press();
        else if (Input.KeyReleased(Key.Escape)) Release();
    }
}
