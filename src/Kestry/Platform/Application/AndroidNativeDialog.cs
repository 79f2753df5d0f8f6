namespace Kestry.Platforms;

public sealed class AndroidNativeDialog : INativeDialog
{
    private readonly SortedDictionary<int, NativeDialogButton> _buttons = [];
    private DialogPanel? _panel;

    public string Message { private get; set; } = "";
    public string Title { private get; set; } = "";
    /// <summary>If true, a tap outside the dialog closes it without running the action of any button.</summary>
    public bool IsCancellable { private get; set; } = true;

    /// <summary>Replaces an earlier button with the same index.</summary>
    public void AddButton(NativeDialogButton button)
    {
        ArgumentNullException.ThrowIfNull(button);
        _buttons[button.Index] = button;
    }

    public void Show()
    {
        Hide();
        var buttons = _buttons.Values.Where(button => button.Text is not null);
        _panel = DialogPanel.Open(Title, Message, buttons, IsCancellable, OnButtonPressed);
    }

    public void Hide()
    {
        if (_panel != null) _panel.Close();
    }

    public void OnButtonPressed(int index) => Guard.Raise(_buttons.GetValueOrDefault(index)?.Action);
}
