namespace Kestry.Platforms;

/// <summary>
/// The way back: the Escape key. Who creates it keeps it alive across scenes.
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
