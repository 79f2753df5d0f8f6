namespace Kestry.UI;

// Engine components that also count as widgets of the framework.

public class KUIMask : Mask, IKUIElement;
public class KUIRectMask2D : RectMask, IKUIElement;
public class KUIScrollRect : ScrollRect, IKUIElement;
public class KUILayoutElement : LayoutElement, IKUIElement;
