namespace Kestry.Platforms;

/// <summary>Displays nothing on a desktop computer, where callers have their own loading animation.</summary>
public sealed class AndroidNativeSpinner : INativeSpinner
{
    public event Action? Hidden;
    public event Action? Shown;

    public bool IsOverlayVisible { private get; set; }

    public void Hide() => Guard.Raise(Hidden);
    public void Show() => Guard.Raise(Shown);
}
