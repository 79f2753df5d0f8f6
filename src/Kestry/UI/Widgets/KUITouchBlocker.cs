using Kestry.TouchInput;

namespace Kestry.UI;

/// <summary>Keeps touches on a UI element away from scene objects behind it.</summary>
/// <remarks>Elements on a canvas don't need this component.</remarks>
public class KUITouchBlocker : TouchBlocker
{
    protected override void OnRectChanged() => MatchSize(Get<BoxCollider>(), Transform as LayoutRect);

    public static void MatchSize(BoxCollider? collider, LayoutRect? rect)
    {
        if (collider != null && rect != null)
            collider.Size = new(rect.Size + new Vector2(2 * (rect.Object.Get<Graphic>()?.TouchMargin ?? 0)), 0);
    }
}
