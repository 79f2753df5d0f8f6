namespace Kestry.Platforms;

/// <summary>Raises events for the Escape key, the back button of a desktop computer. The creator has to keep the object alive across scenes.</summary>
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
