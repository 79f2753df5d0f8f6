namespace Kestry.UI;

/// <summary>Takes its looks from a style. A screen hands its style to all that lies on it.</summary>
public interface IKUIStylable
{
    KUIStyleResource? Style { set; }
}
