namespace Kestry.Platforms;

/// <summary>A question that the system asks, over everything else.</summary>
public interface INativeDialog
{
    string Message { set; }
    string Title { set; }
    void AddButton(NativeDialogButton button);
    void Show();
}

/// <param name="Index">Its place among the buttons, from 0.</param>
public sealed record NativeDialogButton(int Index, string? Text, Action? Action);

/// <summary>Shows that the system is busy.</summary>
public interface INativeSpinner;
