using Kestry.TouchInput;

namespace Kestry.UI;

/// <summary>Keeps fingers on a flat thing of the interface from what lies behind it in the world. What a canvas shows needs none.</summary>
public class KUITouchBlocker : TouchBlocker
{
    protected override void OnRectChanged() => MatchSize(Get<BoxCollider>(), Transform as LayoutRect);

    public static void MatchSize(BoxCollider? collider, LayoutRect? rect)
    {
        if (collider != null && rect != null) collider.Size = new(rect.Size + new Vector2(2 * (rect.Object.Get<Graphic>()?.TouchMargin ?? 0)), 0);
    }
}
