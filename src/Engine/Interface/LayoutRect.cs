namespace Engine;

/// <summary>A rectangle whose place and size follow from its parent's.</summary>
public class LayoutRect : Transform
{
}
