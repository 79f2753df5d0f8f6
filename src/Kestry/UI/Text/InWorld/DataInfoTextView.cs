using System.Globalization;

namespace Kestry.UI.Components.Text;

/// <summary>
/// Shows a number or a string in a label. Derived classes can override <c>FormatData</c> to change the format.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class DataInfoTextView : Component
{
    [Authored] public TextMesh? TextMesh;

    public virtual void UpdateView(int value) => UpdateText(FormatData(value));
    public virtual void UpdateView(string value) => UpdateText(FormatData(value));
    public virtual void UpdateView(float value) => UpdateText(FormatData(value));

    protected virtual string FormatData(int value) => value.ToString(CultureInfo.CurrentCulture);
    protected virtual string FormatData(string value) => value;
    protected virtual string FormatData(float value) => value.ToString(CultureInfo.CurrentCulture);

    public void UpdateText(string text)
    {
        if (TextMesh != null) TextMesh.Value = text;
    }
}
