namespace Kestry.UI;

/// <summary>A longer text, line by line; lines may be pictures.</summary>
public class KUITextContent : Component
{
    public event Action? LayoutCompleted;

    public string? Value { set => SetContent(value); }

    public void SetContent(string? value) => throw new NotImplementedException("on its way" + LayoutCompleted);
}
