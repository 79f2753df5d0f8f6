namespace Kestry.UI;

/// <summary>A UI element whose appearance depends on a style. A view passes its style to all of its elements.</summary>
public interface IKUIStylable
{
    KUIStyleResource? Style { set; }
}
