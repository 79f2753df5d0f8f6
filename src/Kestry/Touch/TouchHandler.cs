namespace Kestry.TouchInput;

/// <summary>Decides about the fingers on an object, and hears what they do.</summary>
public interface ITouchHandler
{
    /// <summary>True claims the finger until it is lifted.</summary>
    bool FingerBegin(TouchEvent touch);
    void FingerCancel(TouchEvent touch);
    void FingerEnd(TouchEvent touch);
    void FingerMove(TouchEvent touch);
    /// <summary>Its colliders are those that the finger must meet.</summary>
    SceneObject? Owner { get; }
}

/// <summary>An object's place among all that can be touched: when it is asked, what it does to the others, which fingers it holds.</summary>
[Known]
public sealed class TouchHandler
{
    public const TouchPriority DefaultPriority = TouchPriority.Lowest;
    public const TouchPriority HighestPriority = TouchPriority.Critical;

    /// <summary>Seconds. Small fingers take their time.</summary>
    public const float LongestTap = 0.35f;

    /// <summary>Whoever stands behind it is not offered a finger that it has claimed.</summary>
    [Authored] public bool SwallowsTouches { get; set; }
    [Authored] public bool IsEnabled { get; set; } = true;
    /// <summary>It also takes a finger while others are on the screen.</summary>
    [Authored] public bool HandleMultipleTouch { get; set; }
    /// <summary>With several fingers: the newest one counts, the others are cancelled.</summary>
    [Authored] public bool ShouldCancelPreviousTouches { get; set; }
    [Authored] public TouchPriority Priority { get; set; } = DefaultPriority;
    /// <summary>
    /// For what is only tapped: seconds for which a finger may stay. One that stays longer, or moves away, is meant for whatever lies behind all
    /// things, as if it had begun there. Nothing keeps each finger until it is lifted.
    /// </summary>
    [Authored] public float? Patience { get; set; }
    /// <summary>Somebody sets off for it at a touch, and the view goes along: the finger may stay, or slip off soon, and a second tap means the same.</summary>
    [Authored] public bool IsGoal { get; set; }
    public ITouchHandler? Delegate { get; set; }
    /// <summary>None for the one in whose picture a finger has met it.</summary>
    public Camera? AssignedCamera { get; set; }
    /// <summary>The assigned one, or else the one in whose picture a finger has met it last; before that the main one. Each sees the world in its own measure.</summary>
    public Camera? Viewer { get => AssignedCamera != null ? AssignedCamera : field != null ? field : Camera.Main; internal set; }

    /// <summary>The fingers it holds, each as it was when it came.</summary>
    public Dictionary<int, TouchEvent> ClaimedTouches { get; } = [];

    public SceneObject? Owner => Delegate?.Owner;

    /// <summary>Where the viewer shows a finger on the upright sheet in which the owner lies.</summary>
    public Vector3? PointUnder(TouchEvent touch) => Owner is { } owner ? Viewer?.PointOnSheet(touch.Position, owner.Transform.Position.Z) : null;

    public bool TouchBegan(TouchEvent touch)
    {
        if (!IsEnabled || Delegate is null) return false;
        if (!HandleMultipleTouch && !IsFirst(touch.FingerId)) return false;
        if (HandleMultipleTouch && ShouldCancelPreviousTouches) CancelPreviousTouches(touch);
        return Delegate.FingerBegin(touch);
    }

    public void TouchMoved(TouchEvent touch) => Delegate?.FingerMove(touch);
    public void TouchEnded(TouchEvent touch) => Delegate?.FingerEnd(touch);
    public void TouchCanceled(TouchEvent touch) => Delegate?.FingerCancel(touch);

    public void CancelAllTouches() => Cancel(except: null);
    public void CancelPreviousTouches(TouchEvent current) => Cancel(current.FingerId);

    public override string ToString() =>
        $"[TouchHandler: priority={Priority}, owner={(Owner is { } owner && owner != null ? owner.Name : "NULL")}, depth={(Owner is { } there && there != null ? there.Transform.Position.Z : float.NaN)}]";

    /// <summary>The only finger on the screen, one that lands just as the others lift, or the first of a hand that lands all at once.</summary>
    private static bool IsFirst(int finger)
    {
        if (Input.TouchCount < 2) return true;
        bool isListed = false;                               // in the order in which they came
        for (int i = 0; i < Input.TouchCount; i++)
        {
            var other = Input.GetTouch(i);
            if (other.Id == finger) isListed = true;
            else if (other.Phase is TouchPhase.Moved or TouchPhase.Stationary || other.Phase == TouchPhase.Began && !isListed) return false;
        }
        return true;
    }

    private void Cancel(int? except)
    {
        foreach (int finger in ClaimedTouches.Keys.ToArray())
            if (finger != except && ClaimedTouches.Remove(finger, out var claimed)) TouchCanceled(claimed with { Phase = TouchPhase.Canceled });
        ClaimedTouches.Clear();
    }
}
