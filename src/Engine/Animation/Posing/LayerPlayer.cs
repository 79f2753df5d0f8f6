namespace Engine;

/// <summary>Plays one layer of an animator: its current state, and the transition to the next one.</summary>
internal sealed class LayerPlayer(Animator animator, LayerPlan plan, int index)
{
    private PlayedState _current = new(animator), _next = new(animator);
    private float _transitionLength, _transitionTime;
    // True if this transition has interrupted another one, and therefore blends from _interruptedPose.
    private bool _fadesFromPose;
    private Request? _request;
    private Mix _interruptedPose = new();
    private Mix? _referencePose;
    private bool[]? _mask;
    private StateBehaviour[][]? _behaviours;

    /// <summary>A state requested by <see cref="Animator.Play(string, int, float)"/> or a similar method.</summary>
    /// <remarks>It starts at the next evaluation.</remarks>
    /// <param name="At">Where the clip starts: 0 is its beginning, 1 its end.</param>
    /// <param name="Over">Seconds of the transition from the current state.</param>
    public readonly record struct Request(AnimatorState State, float At, float Over);

    public LayerPlan Plan => plan;
    public int Index => index;
    public float Weight { get; set; } = plan.Source.Weight;
    public Mix Mix { get; private set; } = new();

    public StateInfo Current => _current.Info;
    public StateInfo Next => IsInTransition ? _next.Info : default;
    public bool IsInTransition => _next.State is not null;

    // ---- Behaviours ----

    public void Collect<T>(List<T> into)
    {
        _behaviours ??= CreateBehaviours();
        foreach (var stateBehaviours in _behaviours)
            foreach (var behaviour in stateBehaviours)
                if (behaviour is T match && !into.Contains(match)) into.Add(match);
    }

    public void EndBehaviours()
    {
        foreach (var stateBehaviours in _behaviours ?? [])
            foreach (var behaviour in stateBehaviours) (behaviour as IDisposable)?.Dispose();
        _behaviours = null;
    }

    private StateBehaviour[][] CreateBehaviours()
    {
        var byGroup = plan.Source.Groups.ToDictionary(static g => g.Key, static g => g.Value.Select(Copy).ToArray());
        return [.. plan.States.Select(state =>
            (StateBehaviour[])[.. state.Behaviours.Select(Copy), .. byGroup.GetValueOrDefault(state.Group, [])])];

        static StateBehaviour Copy(StateBehaviour authored)
        {
            var copy = (StateBehaviour)KnownTypes.Create(authored.GetType());
            Copier.CopyMembers(authored, copy);
            return copy;
        }
    }

    private enum Callback { Enter, Update, Exit, Move, Ik, MachineEnter, MachineExit }

    private void Notify(PlayedState playing, Callback callback)
    {
        if (playing.State is not { } state) return;
        _behaviours ??= CreateBehaviours();
        foreach (var behaviour in _behaviours[state.Index])
            try
            {
                switch (callback)
                {
                    case Callback.Enter: behaviour.Enter(animator, playing.Info, index); break;
                    case Callback.Update: behaviour.Update(animator, playing.Info, index); break;
                    case Callback.Exit: behaviour.Exit(animator, playing.Info, index); break;
                    case Callback.Move: behaviour.Move(animator, playing.Info, index); break;
                    case Callback.Ik: behaviour.Ik(animator, playing.Info, index); break;
                    case Callback.MachineEnter: behaviour.MachineEnter(animator, state.GroupHash); break;
                    case Callback.MachineExit: behaviour.MachineExit(animator, state.GroupHash); break;
                }
            }
            catch (Exception e)
            {
                Log.Exception(e, animator);
            }
    }

    // ---- Control ----

    public void RequestState(Request? wanted) => _request = wanted;

    /// <summary>Returns to the initial state. The behaviours of the previous state are not notified.</summary>
    public void Restart()
    {
        _current.Begin(plan.Start, 0, isEntered: false);
        _next.State = null;
    }

    private void StartTransition(AnimatorState to, float time, float seconds)
    {
        if (IsInTransition)
        {
            // Keeps the pose that the interrupted transition has reached: the new transition blends from it.
            (_interruptedPose, Mix) = (Mix, _interruptedPose);
            EndTransition();
            _fadesFromPose = true;
        }
        _next.Begin(to, time, isEntered: true);
        (_transitionLength, _transitionTime) = (seconds, 0);
        if (_current.State?.Group != to.Group && to.Group.Length > 0) Notify(_next, Callback.MachineEnter);
        Notify(_next, Callback.Enter);
        if (seconds <= 0) EndTransition();
    }

    private void EndTransition()
    {
        var (left, entered) = (_current, _next);
        (_current, _next) = (_next, _current);
        _fadesFromPose = false;
        Notify(left, Callback.Exit);
        if (left.State is { Group.Length: > 0 } state && state.Group != entered.State?.Group)
            Notify(left, Callback.MachineExit);
        _next.State = null;
    }

    private void TakeTransition()
    {
        foreach (var transition in plan.Transitions)
        {
            bool isRestart = ReferenceEquals(transition.To, _current.State);
            if (!transition.Leaves(_current.State!)) continue;
            if (isRestart && transition.IsFromAny && !transition.HasTrigger) continue;
            if (!transition.Holds(animator.Values) || transition.After is { } fraction && !_current.HasPassed(fraction))
                continue;
            transition.TakeTriggers(animator);
            // When a state starts again after the end of its clip, there is no blend, so the clip repeats like a loop.
            StartTransition(transition.To, 0, isRestart && _current.Time >= 1 ? 0 : transition.Over);
            return;
        }
    }

    // ---- Evaluation ----

    /// <summary>Returns false if the pose has not changed.</summary>
    public bool Step(float delta, List<ClipEvent> due)
    {
        if (_current.State is null) return false;
        bool wasAtRest = _current.IsAtEnd && !IsInTransition;
        if (!_current.IsEntered)
        {
            _current.IsEntered = true;
            if (_current.State.Group.Length > 0) Notify(_current, Callback.MachineEnter);
            Notify(_current, Callback.Enter);
        }
        if (_request is { } wanted)
        {
            _request = null;
            StartTransition(wanted.State, wanted.At, wanted.Over);
            (IsInTransition ? _next : _current).IsHeld = true;
        }
        else if (!IsInTransition) TakeTransition();

        var events = index == 0 || Weight > 0 ? due : null;
        if (IsInTransition)
        {
            // Events of the old state must not be raised after the end of the transition, so the state advances only
            // until then.
            _current.Advance(Math.Min(delta, _transitionLength - _transitionTime), events);
            _next.Advance(delta, events);
            _transitionTime += delta;
            Update(_current);
            Update(_next);
            if (_transitionTime >= _transitionLength) EndTransition();
        }
        else
        {
            _current.Advance(delta, events);
            Update(_current);
        }
        return !(wasAtRest && _current.IsAtEnd && !IsInTransition);
    }

    /// <summary>Notifies the state behaviours that the objects have been moved to the new pose.</summary>
    public void EndStep()
    {
        Notify(_current, Callback.Move);
        Notify(_next, Callback.Move);
        Notify(_current, Callback.Ik);
        Notify(_next, Callback.Ik);
    }

    private void Update(PlayedState playing)
    {
        if (playing.IsNew) playing.IsNew = false;
        else Notify(playing, Callback.Update);
    }

    public void MixPose(Pose pose)
    {
        Mix.Clear(pose.Count);
        if (!IsInTransition)
        {
            _current.AddTo(Mix, pose, 1);
            return;
        }
        float fraction = Math.Clamp(_transitionTime / _transitionLength, 0, 1);
        fraction = fraction * fraction * (3 - 2 * fraction);
        if (_fadesFromPose) pose.Add(Mix, _interruptedPose, 1 - fraction);
        else _current.AddTo(Mix, pose, 1 - fraction);
        _next.AddTo(Mix, pose, fraction);
    }

    /// <summary>
    /// Returns for each animated property whether the layer may change it, or null if the layer may change all of them.
    /// </summary>
    public bool[]? Mask(Pose pose)
    {
        if (plan.Source.Mask.Length == 0) return null;
        return _mask is null || _mask.Length != pose.Count ? _mask = pose.Mask(plan.Source.Mask) : _mask;
    }

    /// <summary>For an additive layer, returns the first frame of its clips.</summary>
    /// <remarks>The layer only adds what differs from that frame. Null for other layers.</remarks>
    public Mix? GetAdditiveReference(Pose pose)
    {
        if (!plan.Source.IsAdditive) return null;
        (_referencePose ??= new()).Clear(pose.Count);
        _current.AddFirst(_referencePose, pose);
        if (IsInTransition) _next.AddFirst(_referencePose, pose);
        return _referencePose;
    }

    public void Clips(List<ClipInfo> into)
    {
        float fraction = IsInTransition ? Math.Clamp(_transitionTime / _transitionLength, 0, 1) : 0;
        _current.Clips(into, 1 - fraction);
        if (IsInTransition) _next.Clips(into, fraction);
    }
}
