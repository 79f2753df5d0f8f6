namespace Engine;

internal sealed partial class HandTracker
{
    private enum HandState
    {
        /// <summary>Has no touch until it taps or moves, because it may have landed by mistake.</summary>
        Waiting,
        /// <summary>Has a touch.</summary>
        Playing,
        /// <summary>Has no touch until it moves away. Lifting it does nothing.</summary>
        Inactive
    }

    /// <summary>The fingers of a hand, and its touch while it plays.</summary>
    private sealed class Hand(Finger first)
    {
        private Vector2 _start;                              // of the touch
        /// <summary>From the leader to the touch, if the touch began with another finger.</summary>
        private Vector2 _offset;
        private bool _hasBegunOnControl;                     // the touch has begun on a control of the UI

        public HandState State { get; set; }
        /// <summary>Includes those that were lifted a moment ago, because they may land again.</summary>
        public List<Finger> Fingers { get; } = [first];
        /// <summary>True if several fingers have touched the screen together.</summary>
        public bool IsWhole { get; set; }
        /// <summary>True if the hand probably holds the tablet, and only its thumb touches the screen.</summary>
        public bool IsGripping { get; set; }
        /// <summary>
        /// Any finger that lands nearby until then belongs to this hand, because a hand lands finger by finger.
        /// </summary>
        public double LandingEnd { get; set; } = Clock.UnscaledTime + LandingTime;
        /// <summary>When the hand last moved noticeably or tapped, or when it began to play.</summary>
        public double RestStart { get; set; } = Clock.UnscaledTime;

        public bool IsPlaying => State == HandState.Playing;
        public bool IsOnScreen => Fingers.Exists(static finger => !finger.IsLifted);
        public bool IsResting => HasRestedFor(RestTime);
        public bool HasRestedFor(double seconds) => Clock.UnscaledTime > RestStart + seconds;
        /// <summary>
        /// True if a finger that lands on the same object belongs to this hand. After a drag, this lasts longer,
        /// because players stop for a moment before they change hands.
        /// </summary>
        public bool AcceptsFingers => State != HandState.Inactive && !HasRestedFor(HasMoved ? PauseTime : RestTime);

        public bool IsBeside(Finger next, float distance)
        {
            foreach (var finger in Fingers)
                if (!finger.IsLifted && finger.IsNear(next.Position, distance)) return true;
            return false;
        }

        /// <summary>
        /// Returns the lifted finger of this hand that has landed again as <paramref name="landed"/>, or null if that
        /// is another finger.
        /// </summary>
        public Finger? FindLifted(Finger landed)
        {
            // After a tap, the next finger that lands begins another one. But a whole hand that stays on the screen
            // often shifts right after it has tapped.
            if (!IsPlaying && !IsResting && !(IsWhole && IsOnScreen)) return null;
            // After a tap on a tile, the other hand may tap the next tile.
            bool mayBeFar = IsPlaying && AllowsSkips && !(IsTap && _hasBegunOnControl);
            foreach (var finger in Fingers)
            {
                if (!finger.IsLifted || finger.HasLeftFor(ShiftTime)) continue;
                float distance = mayBeFar && MaySkipTo(finger, landed.Position) ? SkipDistance : ShiftDistance;
                if (finger.IsNear(landed.Position, distance)) return finger;
            }
            return null;
        }

        /// <summary>Returns whether a finger that has skipped may land at a position that is far away.</summary>
        /// <remarks>
        /// Between two quick swipes, the finger is off the screen for as short a time, but goes back. Nobody swipes
        /// with an object that is held, such as a brush: it may turn round at any time.
        /// </remarks>
        private bool MaySkipTo(Finger finger, Vector2 next) =>
            IsHolding ? finger.WasLiftedMoving : finger.WasMovingTowards(next);

        // ---- Touch ----

        public int TouchId { get; private set; }
        public Vector2 TouchPosition { get; private set; }
        /// <summary>The finger that the touch follows.</summary>
        public Finger Leader { get; private set; } = first;
        public bool HasMoved { get; private set; }
        /// <summary>True if the touch holds something, so that no other hand can cancel it.</summary>
        /// <remarks>See <see cref="Input.Hold"/>.</remarks>
        public bool IsHolding { get; set; }
        /// <summary>True if the touch drags, scrolls, traces or leads something.</summary>
        /// <remarks>See <see cref="Input.AllowSkips"/>.</remarks>
        public bool AllowsSkips { get; set; }
        /// <summary>True if even a tap ends only after <see cref="SkipTime"/>.</summary>
        /// <remarks>Otherwise, a finger that skips on a tile in a tray would tap it twice.</remarks>
        public bool AllowsSkipsInTaps { get; set; }

        public void BeginTouch(int id, Finger finger, Vector2 position)
        {
            State = HandState.Playing;
            TouchId = id;
            TouchPosition = position;
            _start = position;
            Leader = finger;
            _offset = default;
            HasMoved = false;
            _hasBegunOnControl = TapSeries.FindInUI(position) is not null;
            IsHolding = false;
            AllowsSkips = false;
            AllowsSkipsInTaps = false;
            RestStart = Clock.UnscaledTime;
        }

        /// <summary>
        /// Moves the touch with its leader. If the leader rests or was lifted, another finger takes over, so that the
        /// player can change hands.
        /// </summary>
        /// <param name="moving">A finger of the hand that moves, or null.</param>
        public void MoveTouch(Finger? moving)
        {
            if (moving is not null) (HasMoved, RestStart) = (true, Clock.UnscaledTime);
            TouchPosition = Leader.Position + _offset;
            var next = Leader.IsLifted ? Fingers.Find(static finger => !finger.IsLifted) : moving;
            if (next is not null) (Leader, _offset) = (next, TouchPosition - next.Position);
        }

        // ---- End of the touch ----

        /// <summary>True while the touch is short and has hardly moved.</summary>
        private bool IsTap =>
            !HasMoved
            && !IsResting
            && Vector2.Distance(_start, TouchPosition) < MinDragDistance * Display.Main.RenderingSize.Y;

        /// <summary>True if the fingers were lifted for good.</summary>
        /// <remarks>A tap ends with the first of them, any other touch with the last.</remarks>
        public bool IsOver
        {
            get
            {
                int lifted = 0;
                foreach (var finger in Fingers)
                    if (finger.HasLeftFor(GetEndDelay(finger))) lifted++;
                return lifted >= (IsTap ? 1 : Fingers.Count);
            }
        }

        /// <summary>
        /// Returns how many seconds after a finger was lifted the touch ends. If the finger lands again before that,
        /// the touch continues.
        /// </summary>
        /// <remarks>
        /// The first line that applies counts. If the system has cancelled the touch, the delay is ignored.
        /// <code>
        ///   The touch began on a control, and the finger rested for 0.7 s     after 0.18 s
        ///   The touch allows skips, and is no tap                             after 0.1 s
        ///   The touch allows skips in taps, as on a tile in a tray            after 0.1 s
        ///   Otherwise, for example after a tap on the ground                  at once
        /// </code>
        /// In the first case, the hand may only shift, and must not press the control by that. In the next two, the
        /// finger may only have skipped.
        /// </remarks>
        private double GetEndDelay(Finger lifted)
        {
            if (_hasBegunOnControl && lifted.LiftTime > lifted.RestStart + RestTime) return ShiftTime;
            return AllowsSkips && !IsTap || AllowsSkipsInTaps ? SkipTime : 0;
        }

        /// <summary>True if the touch is cancelled when another hand plays.</summary>
        public bool MayLoseTouch =>
            !IsHolding && IsOnScreen && HasRestedFor(HasMoved || _hasBegunOnControl ? PauseTime : RestTime);

        public bool WasLeftOnScreen => !HasMoved && HasRestedFor(MaxPressTime);
    }
}
