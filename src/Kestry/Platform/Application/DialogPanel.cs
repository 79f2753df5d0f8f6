namespace Kestry.Platforms;

/// <summary>
/// Displays a native dialog. It closes before the action of the pressed button runs, so that the action can open
/// another dialog or view.
/// </summary>
public sealed class DialogPanel : Component
{
    [Authored] private Text _title = null!;
    [Authored] private Text _message = null!;
    // A template, which is copied for each button.
    [Authored] private Button _button = null!;

    private Action<int>? _pressed;
    private bool _isCancellable;

    public static DialogPanel Open(
        string title,
        string message,
        IEnumerable<NativeDialogButton> buttons,
        bool isCancellable,
        Action<int> pressed)
    {
        if (Objects.FindFirst<EventSystem>() == null) Objects.New(nameof(EventSystem)).Add<EventSystem>();
        var panel = Objects.Copy(Resources.Load<DialogPanel>("Device/Dialog")!);
        panel.Object.KeepAcrossScenes();
        panel._title.Value = title;
        panel._message.Value = message;
        (panel._pressed, panel._isCancellable) = (pressed, isCancellable);
        foreach (var button in buttons) panel.Add(button);
        panel._button.Object.SetActive(false);
        return panel;
    }

    /// <summary>Called when the user taps outside the dialog.</summary>
    public void Cancel()
    {
        if (_isCancellable) Close();
    }

    public void Close() => Objects.Destroy(Object);

    private void Add(NativeDialogButton button)
    {
        var added = Objects.Copy(_button, _button.Transform.Parent);
        added.Object.Name = button.Text!;
        added.Object.InChildren<Text>()!.Value = button.Text!;
        added.Click.Add(() =>
        {
            Close();
            _pressed!(button.Index);
        });
    }
}
