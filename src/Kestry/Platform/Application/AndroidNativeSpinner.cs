namespace Kestry.Platforms;

/// <summary>A desk shows nothing: whoever waits has a picture of its own.</summary>
public sealed class AndroidNativeSpinner : INativeSpinner
{
    public event Action? Hidden;
    public event Action? Shown;

    public bool IsOverlayVisible { private get; set; }

    public void Hide() => Guard.Raise(Hidden);
    public void Show() => Guard.Raise(Shown);
}
