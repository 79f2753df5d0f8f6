namespace Engine;

/// <summary>
/// Groups the fingers on the screen into hands. The rest of the program only sees the hands that play, each as one
/// touch.
/// </summary>
/// <remarks>
/// Small children slap the screen with the whole hand, rest one hand on it while the other one plays, and hold a tablet
/// with a thumb on the screen. So each hand has one of three states. A gripping thumb is one that lands at the edge
/// while the other hand drags or leads something.
/// <code>
///   lands beside a resting hand      lands anywhere else       lands on the ground as a gripping thumb
///              ▼                            ▼                                          ▼
///           Waiting ── taps or moves ──► Playing ── touch has ended or was lost ──► Inactive
///                                           ▲                                          │
///                                           └─────────────── moves again ──────────────┘
/// </code>
/// <see cref="Land"/> decides which hand a new finger belongs to, and <see cref="Follow"/> what a hand does next. In
/// any state, a hand that has not moved for a while is resting. It loses its touch when another hand begins to play.
/// </remarks>
internal sealed partial class HandTracker
{
    // Seconds
    private const double LandingTime = 0.15;                 // in which all fingers of a hand land
    private const double RestTime = TapLimits.SlowDuration;  // a hand that has not moved for longer is resting
    /// <summary>The same for a hand that has moved something or presses a control.</summary>
    /// <remarks>The player may only have stopped to think.</remarks>
    private const double PauseTime = 1.5;
    /// <summary>A hand that has not moved for longer was not meant to press anything.</summary>
    private const double MaxPressTime = 5;
    private const double SkipTime = 0.1;                     // a dry or wet finger that moves can be lifted this long
    private const double ShiftTime = 0.18;                   // the same for a resting hand, which is never still

    // Relative to the height of the screen
    /// <summary>Between the positions where a finger that skips leaves the screen and lands.</summary>
    /// <remarks>About 4 cm on a tablet. The other hand is hardly ever that close.</remarks>
    private const float SkipDistance = 0.25f;
    private const float ShiftDistance = 0.1f;                // the same for a finger of a resting hand
    /// <summary>A touch that has moved less ends as soon as the finger is lifted.</summary>
    private const float MinDragDistance = 0.015f;
    private const float FingerDistance = 0.1f;               // between two fingers on the same object
    private const float SlapWidth = 0.15f;                   // from the first finger to another that hits an object
    private const float PointingHeight = 0.1f;               // of a pointing finger, above the thumb and the others
    private const float HandWidth = 0.25f;                   // between neighbouring fingers of a hand that lands
    private const float ThumbDistance = 0.4f;                // between a pointing finger and the thumb below it
    private const float EdgeWidth = 0.05f;                   // where the thumb of a hand that grips the tablet lands

    private readonly List<Hand> _hands = [];
    private double _lastStart = double.NegativeInfinity;     // when a hand last began to play

    // ---- Touches ----

    /// <summary>The positions of all touches, by their ID.</summary>
    public Dictionary<int, Vector2> Touches { get; } = [];
    /// <summary>The touches that have ended since the last frame.</summary>
    public Dictionary<int, (Vector2 Position, TouchPhase Phase)> EndedTouches { get; } = [];

    /// <summary>
    /// True while a hand plays. A hand that has not moved for some seconds doesn't count, because small children often
    /// leave one on the screen.
    /// </summary>
    public bool IsPlaying => _hands.Exists(static hand => hand.IsPlaying && !hand.HasRestedFor(MaxPressTime));

    public bool IsGripping(int touchId) => Find(touchId) is { IsGripping: true };
    public bool IsWholeHand(int touchId) => Find(touchId) is { IsWhole: true };

    /// <summary>
    /// Returns whether a touch continues although no finger is on the screen, because one may land again.
    /// </summary>
    public bool IsLifted(int touchId) => Find(touchId) is { IsOnScreen: false };

    public void AllowSkips(int touchId, bool inTaps)
    {
        if (Find(touchId) is not { } hand) return;
        hand.AllowsSkips = true;
        hand.AllowsSkipsInTaps |= inTaps;
    }

    public void Hold(int touchId)
    {
        if (Find(touchId) is { } hand) hand.IsHolding = hand.AllowsSkips = true;
    }

    private Hand? Find(int touchId)
    {
        foreach (var hand in _hands)
            if (hand.IsPlaying && hand.TouchId == touchId) return hand;
        return null;
    }

    public void Clear()
    {
        _hands.Clear();
        Touches.Clear();
        EndedTouches.Clear();
        _lastStart = double.NegativeInfinity;
    }

    // ---- Each frame ----

    /// <summary>Has to be called in each frame. A click with the mouse counts as a hand that plays.</summary>
    public void Step(InputDevices devices, bool isMousePressed)
    {
        EndedTouches.Clear();
        if (isMousePressed) _lastStart = Clock.UnscaledTime;
        foreach (var hand in _hands) Follow(hand, devices);
        foreach (var (id, position) in devices.Touches)
            if (!IsKnown(id)) Land(new(id, position));
        _hands.RemoveAll(static hand => !hand.IsPlaying && hand.Fingers.Count == 0);
        foreach (var hand in _hands)
        {
            if (!hand.IsPlaying) continue;
            bool hasAnotherBegun = _lastStart > hand.RestStart;
            if (hasAnotherBegun && hand.MayLoseTouch) End(hand, TouchPhase.Canceled);
            else Touches[hand.TouchId] = hand.TouchPosition;
        }
    }

    private bool IsKnown(int fingerId)
    {
        foreach (var hand in _hands)
            foreach (var finger in hand.Fingers)
                if (finger.Id == fingerId && !finger.IsLifted) return true;
        return false;
    }

    /// <summary>Follows the fingers of a hand, and decides whether it begins to play or stops.</summary>
    private void Follow(Hand hand, InputDevices devices)
    {
        Finger? moving = null, lifted = null;
        foreach (var finger in hand.Fingers)
        {
            if (finger.IsLifted) continue;
            finger.Follow(devices);
            if (hand.State == HandState.Inactive ? finger.IsMovingAway : finger.IsMoving) moving ??= finger;
            if (finger.IsLifted) lifted = finger;
        }
        bool isCanceled = lifted is { IsCanceled: true };
        if (hand.IsPlaying)
        {
            hand.MoveTouch(moving);
            if (hand.IsOver) End(hand, isCanceled || hand.WasLeftOnScreen ? TouchPhase.Canceled : TouchPhase.Ended);
        }
        else if (moving is { IsLifted: false }) Begin(hand, moving, moving.Origin);
        else if (hand.State == HandState.Waiting)
        {
            bool hasTapped = lifted is not null && !isCanceled && !hand.IsResting;
            // Ends in a later frame, so that the program receives both phases.
            if (hasTapped) Begin(hand, lifted!, lifted!.Position);
            else JoinShifted(hand);
        }
        hand.Fingers.RemoveAll(static finger => finger.HasLeftFor(ShiftTime));
    }

    /// <param name="start">
    /// Where the touch begins: at the finger or, if the hand plays because this finger has moved, where the movement
    /// began.
    /// </param>
    private void Begin(Hand hand, Finger finger, Vector2 start)
    {
        int id = finger.Id;
        // Another finger may have taken over the touch with this ID.
        while (Touches.ContainsKey(id) || EndedTouches.ContainsKey(id)) id++;
        hand.BeginTouch(id, finger, start);
        // A finger that moves away from the edge may lead something, too.
        hand.IsGripping &= GripsTablet(finger);
        if (!hand.IsGripping) _lastStart = Clock.UnscaledTime;
        Touches[id] = start;
    }

    private void End(Hand hand, TouchPhase phase)
    {
        Touches.Remove(hand.TouchId);
        EndedTouches[hand.TouchId] = (hand.TouchPosition, phase);
        hand.State = HandState.Inactive;
        if (phase == TouchPhase.Canceled) return;
        // The next finger that lands here begins a new touch, even if some fingers of the hand are still on the screen:
        // children pat things with both hands.
        if (hand.IsOnScreen) hand.RestStart = Clock.UnscaledTime;
        else hand.Fingers.Clear();
    }

    /// <summary>
    /// If a finger of a resting hand is lifted after another one has landed beside it, the hand has only shifted. The
    /// other finger then belongs to it.
    /// </summary>
    private void JoinShifted(Hand waiting)
    {
        foreach (var hand in _hands)
        {
            if (hand == waiting || hand.FindLifted(waiting.Leader) is null) continue;
            hand.Fingers.AddRange(waiting.Fingers);
            waiting.Fingers.Clear();
            return;
        }
    }

    // ---- Fingers that land ----

    /// <summary>Adds a finger to the hand that it belongs to, or to a new one.</summary>
    private void Land(Finger finger)
    {
        foreach (var hand in _hands)
        {
            if (hand.FindLifted(finger) is { } lifted) lifted.LandAgain(finger);
            else if (LandsWith(hand, finger)) LandTogether(hand, finger);
            // The finger is on the same object, which must not be pressed twice.
            else if (hand.AcceptsFingers && hand.IsBeside(finger, FingerDistance)) hand.Fingers.Add(finger);
            else continue;
            return;
        }
        var added = new Hand(finger) { IsGripping = GripsTablet(finger) };
        if (_hands.Exists(hand => hand.IsResting && hand.IsBeside(finger, FingerDistance)))
            added.State = HandState.Waiting;
        else if (added.IsGripping && !IsOnObject(finger.Position))
            added.State = HandState.Inactive;
        else
            Begin(added, finger, finger.Position);
        _hands.Add(added);
    }

    /// <summary>Returns whether a finger belongs to a hand that is still landing.</summary>
    private static bool LandsWith(Hand hand, Finger finger) =>
        Clock.UnscaledTime <= hand.LandingEnd
        && hand.IsBeside(finger, MayBeThumb(hand, finger) ? ThumbDistance : HandWidth);

    /// <summary>Returns whether either a finger or the one that leads a hand may be the thumb of the other.</summary>
    /// <remarks>
    /// Another child may want an object nearby. But if both fingers are on the ground, only one of them can lead the
    /// character anyway.
    /// </remarks>
    private static bool MayBeThumb(Hand hand, Finger finger)
    {
        var other = hand.Leader.Position;
        float height = Math.Abs(finger.Position.Y - other.Y) / Display.Main.RenderingSize.Y;
        return height > PointingHeight && !IsOnObject(finger.Position) && !IsOnObject(other);
    }

    /// <summary>Adds a finger to a hand that is still landing.</summary>
    /// <remarks>If the touch has not hit an object, it begins again at a finger that has, or that points.</remarks>
    private void LandTogether(Hand hand, Finger finger)
    {
        hand.Fingers.Add(finger);
        (hand.IsWhole, hand.LandingEnd) = (true, Clock.UnscaledTime + LandingTime);
        if (!hand.IsPlaying || IsOnObject(hand.TouchPosition)) return;
        bool hitsObject = finger.IsNear(hand.TouchPosition, SlapWidth) && IsOnObject(finger.Position);
        bool points = finger.Position.Y > hand.TouchPosition.Y + PointingHeight * Display.Main.RenderingSize.Y;
        if (!hitsObject && !points) return;
        End(hand, TouchPhase.Canceled);
        Begin(hand, finger, finger.Position);
    }

    private static bool IsOnObject(Vector2 position) =>
        Input.ReactsInWorld?.Invoke(position) == true || TapSeries.Find(position) is not null;

    /// <summary>
    /// Returns whether a finger may be the thumb of a hand that grips the tablet, while a finger of the other hand
    /// drags or leads something.
    /// </summary>
    private bool GripsTablet(Finger finger)
    {
        if (!IsAtEdge(finger.Position) || TapSeries.FindInUI(finger.Position) is not null) return false;
        return _hands.Exists(static hand =>
            hand is { IsPlaying: true, AllowsSkips: true, IsWhole: false } && !IsAtEdge(hand.TouchPosition));
    }

    private static bool IsAtEdge(Vector2 position)
    {
        var size = Display.Main.RenderingSize;
        var distance = Vector2.Min(position, size - position);
        return Math.Min(distance.X, distance.Y) < EdgeWidth * size.Y;
    }
}
