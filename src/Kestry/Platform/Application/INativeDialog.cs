namespace Kestry.Platforms;

/// <summary>A dialog of the operating system, displayed on top of everything else.</summary>
public interface INativeDialog
{
    string Message { set; }
    string Title { set; }
    void AddButton(NativeDialogButton button);
    void Show();
}

/// <param name="Index">The position among the buttons, starting at 0.</param>
public sealed record NativeDialogButton(int Index, string? Text, Action? Action);

/// <summary>The activity indicator of the operating system.</summary>
public interface INativeSpinner;
