namespace Kestry.UI;

// What only a television would look at; screens that carry these are the same everywhere.

/// <remarks>Nobody in this program uses it.</remarks>
public class tvOSHighlightedColor : Component;
public class tvOSScrollBar : Scrollbar;
