namespace Engine;

/// <summary>Groups the points at which the screen is touched into hands. The rest of the program only sees the hands that play, each as one touch.</summary>
/// <remarks>
/// A hand plays if it touches something on purpose. Small children slap the screen with the whole hand, and rest one hand on it while the other one plays. A
/// resting hand is never still: its fingers leave the screen for a moment, and land again beside their old place. So it is not enough to look at each finger
/// alone:
/// <list type="bullet">
/// <item>Fingers that land together, side by side, are one hand. A finger that lands later, beside one of a hand that plays, belongs to that hand, too.</item>
/// <item>A hand that has not moved for a while rests. Its touch is cancelled when another hand plays.</item>
/// <item>A finger that lands beside a resting hand may belong to it. It only plays if it is lifted again soon, or moves away.</item>
/// </list>
/// </remarks>
internal sealed class HandTracker
{
    // Seconds.
    private const double LandingTime = 0.15;                 // the fingers of a hand that touches the screen land within this time of one another
    private const double GapTime = 0.2;                      // a finger that leaves the screen for a shorter time has not been lifted on purpose
    private const double TapTime = 0.7;                      // small children tap slowly, but rarely longer than this
    private const double PauseTime = 1.5;                    // a player who is dragging something may stop for this long to think
    private const double PressTime = 5;                      // a hand that has not moved for longer was not meant to press anything
    // Relative to the height of the screen.
    private const float HandWidth = 0.25f;                   // between neighbouring fingers of a hand that lands
    private const float FingerWidth = 0.1f;                  // between a finger and the place where it lands again, or another finger on the same object

    private readonly List<Hand> hands = [];
    private double lastStart = double.NegativeInfinity;      // when a hand last began to play

    /// <summary>A point at which something touches the screen: a finger, or a part of the palm.</summary>
    private sealed class Finger(int id, Vector2 position)
    {
        private const float MinMovement = 0.05f;             // relative to the height of the screen; a resting finger also trembles
        private const float SlideSpeed = 0.02f;              // screen heights per second; a resting hand slowly slides away

        private Vector2 restingPosition = position;          // follows the finger slowly, so the distance between them tells movements from trembling

        public int Id => id;
        public Vector2 Position { get; private set; } = position;
        /// <summary>Where the latest movement began.</summary>
        public Vector2 Origin { get; private set; } = position;
        public bool IsMoving { get; private set; }
        /// <summary>When the finger last moved noticeably, or when it landed.</summary>
        public double LastMoveTime { get; private set; } = Clock.UnscaledTime;
        /// <summary>Null while the finger is on the screen.</summary>
        public double? LiftTime { get; set; }

        public bool IsNear(Vector2 other, float distance) => Vector2.Distance(Position, other) < distance * Display.Main.RenderingSize.Y;

        public void MoveTo(Vector2 next)
        {
            Position = next;
            float height = Display.Main.RenderingSize.Y, distance = Vector2.Distance(restingPosition, next);
            IsMoving = distance > MinMovement * height;
            if (IsMoving) (Origin, LastMoveTime) = (restingPosition, Clock.UnscaledTime);
            float step = Math.Max(SlideSpeed * height * Clock.UnscaledDelta, distance - MinMovement * height);
            restingPosition = step < distance ? Vector2.Lerp(restingPosition, next, step / distance) : next;
        }
    }

    private sealed class Hand(Finger first)
    {
        /// <summary>Includes those that were lifted a moment ago, because they may land again.</summary>
        public List<Finger> Fingers { get; } = [first];
        /// <summary>The finger that the touch follows. Null until the hand plays for the first time.</summary>
        public Finger? Leader { get; set; }
        /// <summary>From the leader to the touch, if the touch began with another finger.</summary>
        public Vector2 Offset { get; set; }
        /// <summary>Null while the hand does not play.</summary>
        public int? TouchId { get; set; }
        public Vector2 TouchPosition { get; set; }
        /// <summary>True if several fingers have touched the screen together.</summary>
        public bool IsWhole { get; set; }
        public bool HasMoved { get; set; }
        /// <summary>True if the touch has begun on a control of the UI.</summary>
        public bool HasBegunOnControl { get; set; }
        /// <summary>See <see cref="Input.Hold"/>.</summary>
        public bool IsHolding { get; set; }
        public double LastLandingTime { get; set; } = Clock.UnscaledTime;
        /// <summary>When the hand last moved noticeably or tapped, or when it began to play.</summary>
        public double LastMoveTime { get; set; } = Clock.UnscaledTime;

        public bool IsOnScreen => Fingers.Exists(static finger => finger.LiftTime is null);
        public bool IsResting => Clock.UnscaledTime > LastMoveTime + (HasMoved ? PauseTime : TapTime);
        public bool IsTap => !HasMoved && !IsResting;

        /// <summary>True for a moment after the last finger was lifted, if it may land again. A hand that rests on a button would otherwise press it again and again.</summary>
        /// <remarks>False for a player who hammers on a button, and so lifts each finger soon after it has landed.</remarks>
        public bool IsInGap => IsHolding ? Fingers.Count > 0 : IsResting && HasBegunOnControl && Fingers.Exists(static finger => finger.LiftTime > finger.LastMoveTime + TapTime);
    }

    // ---- Touches ----

    /// <summary>The positions of all touches, by their ID.</summary>
    public Dictionary<int, Vector2> Touches { get; } = [];
    /// <summary>The touches that have ended since the last frame.</summary>
    public Dictionary<int, (Vector2 Position, TouchPhase Phase)> EndedTouches { get; } = [];

    /// <summary>True while a hand plays. A hand that has not moved for some seconds doesn't count, because small children often leave one on the screen.</summary>
    public bool IsPlaying => hands.Exists(static hand => hand.TouchId is not null && Clock.UnscaledTime < hand.LastMoveTime + PressTime);

    public bool IsWholeHand(int touchId) => Find(touchId) is { IsWhole: true };

    public void Hold(int touchId) => Find(touchId)?.IsHolding = true;

    private Hand? Find(int touchId)
    {
        foreach (var hand in hands)
            if (hand.TouchId == touchId) return hand;
        return null;
    }

    /// <param name="start">Where the touch begins: at the finger or, if the hand plays because this finger has moved, where the movement began.</param>
    private void Begin(Hand hand, Finger finger, Vector2 start)
    {
        int id = finger.Id;
        while (Touches.ContainsKey(id) || EndedTouches.ContainsKey(id)) id++;                // another finger may have taken over the touch with this ID
        (hand.TouchId, hand.TouchPosition, hand.Leader, hand.Offset, hand.HasMoved, hand.IsHolding) = (id, start, finger, default, start != finger.Position, false);
        hand.HasBegunOnControl = TapSeries.FindInUI(start) is not null;
        hand.LastMoveTime = lastStart = Clock.UnscaledTime;
        Touches[id] = start;
    }

    private void End(Hand hand, TouchPhase phase)
    {
        int id = hand.TouchId!.Value;
        Touches.Remove(id);
        EndedTouches[id] = (hand.TouchPosition, phase);
        hand.TouchId = null;
        if (phase == TouchPhase.Canceled) return;
        // The next finger that lands here begins a new touch, even if some fingers of the hand are still on the screen: children pat things with both hands.
        if (hand.IsOnScreen) hand.LastMoveTime = Clock.UnscaledTime;
        else hand.Fingers.Clear();
    }

    public void Clear()
    {
        hands.Clear();
        Touches.Clear();
        EndedTouches.Clear();
        lastStart = double.NegativeInfinity;
    }

    // ---- Each frame ----

    /// <summary>Has to be called in each frame. A click with the mouse counts as a hand that plays.</summary>
    public void Step(InputDevices devices, bool isMousePressed)
    {
        EndedTouches.Clear();
        if (isMousePressed) lastStart = Clock.UnscaledTime;
        for (int i = hands.Count - 1; i >= 0; i--) Follow(hands[i], devices);                // the latest hand first, because TakeBack could take over its finger before its tap is noticed
        foreach (var (id, position) in devices.Touches)
            if (!IsKnown(id)) Land(new(id, position));
        hands.RemoveAll(static hand => hand.TouchId is null && hand.Fingers.Count == 0);
        foreach (var hand in hands)
        {
            if (hand.TouchId is not { } touchId) continue;
            if (hand is { IsResting: true, IsHolding: false } && lastStart > hand.LastMoveTime) End(hand, TouchPhase.Canceled);
            else Touches[touchId] = hand.TouchPosition;
        }
    }

    private bool IsKnown(int fingerId)
    {
        foreach (var hand in hands)
            foreach (var finger in hand.Fingers)
                if (finger.Id == fingerId && finger.LiftTime is null) return true;
        return false;
    }

    private void Follow(Hand hand, InputDevices devices)
    {
        Finger? moving = null, lifted = null;
        bool isCanceled = false;
        foreach (var finger in hand.Fingers)
        {
            if (finger.LiftTime is not null) continue;
            if (devices.Touches.TryGetValue(finger.Id, out var position)) finger.MoveTo(position);
            else
            {
                if (devices.EndedTouches.TryGetValue(finger.Id, out var end)) finger.MoveTo(end.Position);
                bool isFingerCanceled = end.Phase == TouchPhase.Canceled;
                isCanceled |= isFingerCanceled;
                (lifted, finger.LiftTime) = (finger, isFingerCanceled ? double.NegativeInfinity : Clock.UnscaledTime);            // the finger of a cancelled touch doesn't land again
            }
            if (finger.IsMoving) moving ??= finger;
        }
        bool wasResting = hand.IsResting;
        if (hand.TouchId is null) BeginIfPlaying(hand, moving, isCanceled ? null : lifted);
        else
        {
            if (moving is not null) (hand.HasMoved, hand.LastMoveTime) = (true, Clock.UnscaledTime);
            FollowLeader(hand, hand.Leader!, moving);
            // The first finger that is lifted ends a tap, but anything longer lasts until the whole hand is lifted.
            bool isOver = hand.IsTap ? hand.Fingers.Exists(static finger => finger.LiftTime is not null) : !hand.IsOnScreen && !hand.IsInGap;
            if (isCanceled || isOver) End(hand, !isCanceled && (hand.HasMoved || Clock.UnscaledTime < hand.LastMoveTime + PressTime) ? TouchPhase.Ended : TouchPhase.Canceled);
        }
        if (lifted is not null && wasResting) TakeBack(hand, lifted);
        hand.Fingers.RemoveAll(static finger => Clock.UnscaledTime > finger.LiftTime + GapTime);
    }

    /// <summary>Begins the touch of a hand that was ignored so far, if it moves. A hand that has landed beside a resting one also plays if it has tapped.</summary>
    private void BeginIfPlaying(Hand hand, Finger? moving, Finger? lifted)
    {
        if (moving is { LiftTime: null }) Begin(hand, moving, moving.Origin);
        else if (lifted is not null && hand is { Leader: null, IsTap: true }) Begin(hand, lifted, lifted.Position);          // ends in the next frame
    }

    /// <summary>Moves the touch with its leader. If the leader rests or was lifted, another finger of the hand takes over, so that the player can change hands.</summary>
    private static void FollowLeader(Hand hand, Finger leader, Finger? moving)
    {
        hand.TouchPosition = leader.Position + hand.Offset;
        var next = leader.LiftTime is not null ? hand.Fingers.Find(static finger => finger.LiftTime is null) : Clock.UnscaledTime > leader.LastMoveTime + GapTime ? moving : null;
        // If the hand holds something, the touch jumps to the next finger. Otherwise it stays where it is, because a jump could count as a drag.
        if (next is not null) (hand.Leader, hand.Offset) = (next, hand.IsHolding ? default : hand.TouchPosition - next.Position);
    }

    /// <summary>Called when a finger of a resting hand is lifted. If another one has just landed beside it, the hand has only shifted.</summary>
    private void TakeBack(Hand hand, Finger lifted)
    {
        foreach (var other in hands)
        {
            if (other == hand || other is not { TouchId: null, Leader: null } || !other.Fingers.Exists(finger => finger.IsNear(lifted.Position, FingerWidth))) continue;
            hand.Fingers.AddRange(other.Fingers);
            other.Fingers.Clear();
        }
    }

    // ---- Fingers that land ----

    private void Land(Finger finger)
    {
        foreach (var hand in hands)
            if (Clock.UnscaledTime <= hand.LastLandingTime + LandingTime && hand.Fingers.Exists(other => other.LiftTime is null && other.IsNear(finger.Position, HandWidth)))
            {
                LandTogether(hand, finger);
                return;
            }
            else if (IsPartOf(hand, finger))
            {
                hand.Fingers.Add(finger);
                return;
            }
        var added = new Hand(finger);
        bool isBesideRestingHand = hands.Exists(hand => hand.IsResting && hand.Fingers.Exists(other => other.IsNear(finger.Position, FingerWidth)));
        if (!isBesideRestingHand) Begin(added, finger, finger.Position);
        hands.Add(added);
    }

    /// <summary>Adds a finger to a hand that is still landing. The hand presses the first object that one of its fingers hits.</summary>
    private void LandTogether(Hand hand, Finger finger)
    {
        hand.Fingers.Add(finger);
        (hand.IsWhole, hand.LastLandingTime) = (true, Clock.UnscaledTime);
        if (hand is not { TouchId: not null, HasMoved: false } || IsOnObject(hand.TouchPosition) || !IsOnObject(finger.Position)) return;
        End(hand, TouchPhase.Canceled);
        Begin(hand, finger, finger.Position);
    }

    private static bool IsOnObject(Vector2 position) => Input.ReactsInWorld?.Invoke(position) == true || TapSeries.Find(position) is not null;

    /// <summary>Returns whether a finger belongs to a hand that has been on the screen for a while.</summary>
    private static bool IsPartOf(Hand hand, Finger finger)
    {
        bool mayPlay = !hand.IsResting && (hand.TouchId is not null || hand.Leader is null);
        bool mayShift = hand.IsResting || hand.IsWhole;      // its fingers land again where they were lifted a moment ago
        return hand.Fingers.Exists(other => (mayPlay || mayShift && other.LiftTime is not null) && other.IsNear(finger.Position, FingerWidth));
    }
}
