namespace Engine;

internal sealed partial class HandTracker
{
    private enum HandState { Waiting, Playing, Ignored }

    /// <summary>The fingers of a hand, and its touch while it plays.</summary>
    private sealed class Hand(Finger first)
    {
        private Vector2 offset;                              // from the leader to the touch, if the touch began with another finger
        private bool hasBegunOnControl;                      // the touch has begun on a control of the UI

        public HandState State { get; set; }
        /// <summary>Includes those that were lifted a moment ago, because they may land again.</summary>
        public List<Finger> Fingers { get; } = [first];
        /// <summary>True if several fingers have touched the screen together.</summary>
        public bool IsWhole { get; set; }
        /// <summary>When the last finger of a hand that lands touched the screen.</summary>
        public double LastLandingTime { get; set; } = Clock.UnscaledTime;
        /// <summary>When the hand last moved noticeably or tapped, or when it began to play.</summary>
        public double LastActiveTime { get; set; } = Clock.UnscaledTime;

        public bool IsPlaying => State == HandState.Playing;
        public bool IsOnScreen => Fingers.Exists(static finger => !finger.IsLifted);
        public bool IsResting => HasRestedFor(TapTime);
        public bool HasRestedFor(double seconds) => Clock.UnscaledTime > LastActiveTime + seconds;
        /// <summary>True if another finger that lands on the same object belongs to this hand. Players who change hands during a drag first stop for a moment.</summary>
        public bool AcceptsFingers => State != HandState.Ignored && !HasRestedFor(HasMoved ? PauseTime : TapTime);

        public bool IsBeside(Finger next, float distance)
        {
            foreach (var finger in Fingers)
                if (!finger.IsLifted && finger.IsNear(next.Position, distance)) return true;
            return false;
        }

        /// <summary>Returns the finger of this hand that left the screen a moment ago, if <paramref name="next"/> is the same one. Null if it is another finger.</summary>
        public Finger? FindPrevious(Finger next)
        {
            // After a tap with one finger, the next one that lands begins another tap. But a whole hand often shifts right after it has tapped.
            if (!IsPlaying && !IsResting && !IsWhole) return null;
            foreach (var finger in Fingers)
                if (finger.IsContinuedBy(next)) return finger;
            return null;
        }

        // ---- Touch ----

        public int TouchId { get; private set; }
        public Vector2 TouchPosition { get; private set; }
        /// <summary>The finger that the touch follows.</summary>
        public Finger Leader { get; private set; } = first;
        public bool HasMoved { get; private set; }
        /// <summary>True if the touch holds something, and so is never lost. See <see cref="Input.Hold"/>.</summary>
        public bool IsHolding { get; set; }
        /// <summary>True if the touch continues when the finger leaves the screen for a moment. See <see cref="Input.AllowSkips"/>.</summary>
        public bool AllowsSkips { get; set; }

        public void BeginTouch(int id, Finger finger, Vector2 start)
        {
            (State, TouchId, TouchPosition, Leader, offset) = (HandState.Playing, id, start, finger, default);
            (HasMoved, hasBegunOnControl, IsHolding, AllowsSkips) = (false, TapSeries.FindInUI(start) is not null, false, false);
            LastActiveTime = Clock.UnscaledTime;
        }

        /// <summary>Moves the touch with its leader. If the leader rests or was lifted, another finger takes over, so that the player can change hands.</summary>
        /// <param name="moving">A finger of the hand that moves, or null.</param>
        public void MoveTouch(Finger? moving)
        {
            if (moving is not null) (HasMoved, LastActiveTime) = (true, Clock.UnscaledTime);
            TouchPosition = Leader.Position + offset;
            var next = Leader.IsLifted ? Fingers.Find(static finger => !finger.IsLifted) : moving;
            if (next is not null) (Leader, offset) = (next, TouchPosition - next.Position);
        }

        private bool MayBeTap => !HasMoved && !IsResting;

        /// <summary>True if the fingers were lifted on purpose. A tap ends with the first of them, anything longer with the last.</summary>
        public bool IsOver
        {
            get
            {
                int lifted = 0;
                foreach (var finger in Fingers)
                    if (finger.IsLifted && (finger.IsGone || !MayLandAgain(finger))) lifted++;
                return lifted >= (MayBeTap ? 1 : Fingers.Count);
            }
        }

        /// <summary>Returns whether the touch has to wait for a finger that was lifted, because it may have left the screen by mistake.</summary>
        private bool MayLandAgain(Finger finger)
        {
            // A hand that rests on a button would otherwise press it whenever it shifts. Only counts the time since the finger has landed, so that a player who hammers
            // on a button after a slow first tap doesn't have to wait.
            bool hasRestedOnControl = hasBegunOnControl && finger.LiftTime > finger.LastMoveTime + TapTime;
            bool mayHaveSkipped = AllowsSkips && finger.MayHaveSkipped && (!MayBeTap || finger.IsFast);               // other taps end at once
            return hasRestedOnControl || mayHaveSkipped;
        }

        /// <summary>True if the touch is cancelled when another hand plays.</summary>
        public bool MayLoseTouch => !IsHolding && IsOnScreen && HasRestedFor(HasMoved || hasBegunOnControl ? PauseTime : TapTime);

        public bool WasLeftOnScreen => !HasMoved && HasRestedFor(MaxPressTime);
    }
}
