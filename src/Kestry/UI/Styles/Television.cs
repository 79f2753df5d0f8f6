namespace Kestry.UI;

// Components for television sets. They add no behaviour, so views that contain them work the same on all platforms.

/// <remarks>Not used by this app.</remarks>
public class tvOSHighlightedColor : Component;
public class tvOSScrollBar : Scrollbar;
