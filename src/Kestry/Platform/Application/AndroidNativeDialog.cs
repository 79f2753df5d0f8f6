namespace Kestry.Platforms;

public sealed class AndroidNativeDialog : INativeDialog
{
    private readonly SortedDictionary<int, NativeDialogButton> _buttons = [];

    public string Message { private get; set; } = "";
    public string Title { private get; set; } = "";
    public bool IsCancellable { private get; set; }

    /// <summary>Takes the place of an earlier one with the same index.</summary>
    public void AddButton(NativeDialogButton button)
    {
        ArgumentNullException.ThrowIfNull(button);
        _buttons[button.Index] = button;
    }

    public void Show() => throw new NotImplementedException("native dialogs are being built");
    public void Hide() => throw new NotImplementedException("native dialogs are being built");
}
