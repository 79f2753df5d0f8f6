namespace Engine;

/// <summary>Marks the touches of whole hands. Small children slap the screen, and rest one hand on it while a finger of the other one plays.</summary>
internal sealed class HandDetection
{
    private const int MinPalmTouches = 3;
    private const double MaxDelay = 0.5;                     // seconds between two touches that may belong to the same hand
    private const float PalmWidth = 0.15f, HandWidth = 0.4f; // relative to the height of the screen

    private readonly List<(Touch Touch, double Time)> lifted = [];                    // the touches that have ended within the last half second

    public void Clear() => lifted.Clear();

    /// <summary>Has to be called in each frame, after the touches have been updated.</summary>
    public void Mark(List<Touch> touches)
    {
        lifted.RemoveAll(static finger => Clock.UnscaledTime - finger.Time > MaxDelay);
        int newTouches = 0;
        bool isHandDown = false;
        foreach (var touch in touches)
        {
            if (IsNew(touch)) newTouches++;
            isHandDown |= touch is { IsPalm: true, Phase: not (TouchPhase.Ended or TouchPhase.Canceled) };
        }
        for (int i = 0; i < touches.Count; i++)
        {
            var touch = touches[i];
            bool isPalm = touch.IsPalm || newTouches >= MinPalmTouches && IsNew(touch), hasNeighbour = touch.HasNeighbour;
            foreach (var other in touches) hasNeighbour |= other.Id != touch.Id && Math.Abs(other.StartTime - touch.StartTime) <= MaxDelay && IsWithin(HandWidth, touch, other);
            if (touch.Phase == TouchPhase.Began)
                foreach (var (other, _) in lifted)
                {
                    isPalm |= isHandDown && other.IsPalm && IsWithin(PalmWidth, touch, other);     // a hand that rolls on the screen leaves it at some points, and touches it at others
                    hasNeighbour |= IsWithin(HandWidth, touch, other);
                }
            if (isPalm != touch.IsPalm || hasNeighbour != touch.HasNeighbour) touches[i] = touch with { IsPalm = isPalm, HasNeighbour = hasNeighbour };
        }
        foreach (var touch in touches)
            if (touch.Phase is TouchPhase.Ended or TouchPhase.Canceled) lifted.Add((touch, Clock.UnscaledTime));
    }

    private static bool IsNew(in Touch touch) => Clock.UnscaledTime - touch.StartTime <= TapSeries.SimultaneousTime;
    private static bool IsWithin(float distance, in Touch one, in Touch other) => Vector2.Distance(one.Position, other.Position) < distance * Display.Main.RenderingSize.Y;
}
