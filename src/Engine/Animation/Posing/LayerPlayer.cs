namespace Engine;

/// <summary>One layer of one animator: the state it is in, and the way to the next one.</summary>
internal sealed class LayerPlayer(Animator animator, LayerPlan plan, int index)
{
    private PlayedState current = new(animator), next = new(animator);
    private float over, passed;
    private bool fadesFromPose;                             // a transition was cut short: its pose stands in for the state that is left
    private Request? request;
    private Mix earlier = new();
    private Mix? reference;
    private bool[]? mask;
    private StateBehaviour[][]? behaviours;

    /// <summary>What <see cref="Animator.Play(string, int, float)"/> and its kin ask for. It begins with the next evaluation.</summary>
    public readonly record struct Request(AnimatorState State, float At, float Over);

    public LayerPlan Plan => plan;
    public int Index => index;
    public float Weight { get; set; } = plan.Source.Weight;
    public Mix Mix { get; private set; } = new();

    public StateInfo Current => current.Info;
    public StateInfo Next => IsInTransition ? next.Info : default;
    public bool IsInTransition => next.State is not null;

    // ---- Behaviours ----

    public void Collect<T>(List<T> into)
    {
        behaviours ??= Make();
        foreach (var ofState in behaviours)
            foreach (var behaviour in ofState)
                if (behaviour is T wanted && !into.Contains(wanted)) into.Add(wanted);
    }

    public void EndBehaviours()
    {
        foreach (var ofState in behaviours ?? [])
            foreach (var behaviour in ofState) (behaviour as IDisposable)?.Dispose();
        behaviours = null;
    }

    private StateBehaviour[][] Make()
    {
        var ofGroups = plan.Source.Groups.ToDictionary(static g => g.Key, static g => g.Value.Select(Copy).ToArray());
        return [.. plan.States.Select(state => (StateBehaviour[])[.. state.Behaviours.Select(Copy), .. ofGroups.GetValueOrDefault(state.Group, [])])];

        static StateBehaviour Copy(StateBehaviour authored)
        {
            var copy = (StateBehaviour)KnownTypes.Create(authored.GetType());
            Copier.CopyMembers(authored, copy);
            return copy;
        }
    }

    private enum Moment { Enter, Update, Exit, Move, Ik, MachineEnter, MachineExit }

    private void Tell(PlayedState playing, Moment moment)
    {
        if (playing.State is not { } state) return;
        behaviours ??= Make();
        foreach (var behaviour in behaviours[state.Index])
            try
            {
                switch (moment)
                {
                    case Moment.Enter: behaviour.Enter(animator, playing.Info, index); break;
                    case Moment.Update: behaviour.Update(animator, playing.Info, index); break;
                    case Moment.Exit: behaviour.Exit(animator, playing.Info, index); break;
                    case Moment.Move: behaviour.Move(animator, playing.Info, index); break;
                    case Moment.Ik: behaviour.Ik(animator, playing.Info, index); break;
                    case Moment.MachineEnter: behaviour.MachineEnter(animator, state.GroupHash); break;
                    case Moment.MachineExit: behaviour.MachineExit(animator, state.GroupHash); break;
                }
            }
            catch (Exception e)
            {
                Log.Exception(e, animator);
            }
    }

    // ---- Steer ----

    public void Ask(Request? wanted) => request = wanted;

    /// <summary>As if it had never played. Nobody hears of the state that is left.</summary>
    public void Restart()
    {
        current.Begin(plan.Start, 0, isEntered: false);
        next.State = null;
    }

    private void Go(AnimatorState to, float at, float seconds)
    {
        if (IsInTransition)
        {
            // The pose on the way is where the new one begins.
            (earlier, Mix) = (Mix, earlier);
            EndTransition();
            fadesFromPose = true;
        }
        next.Begin(to, at, isEntered: true);
        (over, passed) = (seconds, 0);
        if (current.State?.Group != to.Group && to.Group.Length > 0) Tell(next, Moment.MachineEnter);
        Tell(next, Moment.Enter);
        if (seconds <= 0) EndTransition();
    }

    private void EndTransition()
    {
        var (left, entered) = (current, next);
        (current, next) = (next, current);
        fadesFromPose = false;
        Tell(left, Moment.Exit);
        if (left.State is { Group.Length: > 0 } state && state.Group != entered.State?.Group) Tell(left, Moment.MachineExit);
        next.State = null;
    }

    private void TakeTransition()
    {
        foreach (var transition in plan.Transitions)
        {
            bool isAgain = ReferenceEquals(transition.To, current.State);
            if (!transition.Leaves(current.State!) || isAgain && transition.IsFromAny && !transition.HasTrigger) continue;
            if (!transition.Holds(animator.Values) || transition.After is { } part && !current.HasPassed(part)) continue;
            transition.TakeTriggers(animator);
            // A clip that begins anew from its end goes round without a halt.
            Go(transition.To, 0, isAgain && current.Time >= 1 ? 0 : transition.Over);
            return;
        }
    }

    // ---- Step ----

    /// <summary>False if the pose is still the same.</summary>
    public bool Step(float delta, List<ClipEvent> due)
    {
        if (current.State is null) return false;
        bool wasAtRest = current.IsAtEnd && !IsInTransition;
        if (!current.IsEntered)
        {
            current.IsEntered = true;
            if (current.State.Group.Length > 0) Tell(current, Moment.MachineEnter);
            Tell(current, Moment.Enter);
        }
        if (request is { } wanted)
        {
            request = null;
            Go(wanted.State, wanted.At, wanted.Over);
            (IsInTransition ? next : current).IsHeld = true;
        }
        else if (!IsInTransition) TakeTransition();

        var heard = index == 0 || Weight > 0 ? due : null;
        if (IsInTransition)
        {
            // The old state has a say up to the moment in which its weight is gone, and not after.
            current.Advance(Math.Min(delta, over - passed), heard);
            next.Advance(delta, heard);
            passed += delta;
            Update(current);
            Update(next);
            if (passed >= over) EndTransition();
        }
        else
        {
            current.Advance(delta, heard);
            Update(current);
        }
        return !(wasAtRest && current.IsAtEnd && !IsInTransition);
    }

    /// <summary>Tells the behaviours that the pose stands.</summary>
    public void EndStep()
    {
        Tell(current, Moment.Move);
        Tell(next, Moment.Move);
        Tell(current, Moment.Ik);
        Tell(next, Moment.Ik);
    }

    private void Update(PlayedState playing)
    {
        if (playing.IsNew) playing.IsNew = false;
        else Tell(playing, Moment.Update);
    }

    public void MixPose(Pose pose)
    {
        Mix.Clear(pose.Count);
        if (!IsInTransition)
        {
            current.AddTo(Mix, pose, 1);
            return;
        }
        float part = Math.Clamp(passed / over, 0, 1);
        part = part * part * (3 - 2 * part);
        if (fadesFromPose) pose.Add(Mix, earlier, 1 - part);
        else current.AddTo(Mix, pose, 1 - part);
        next.AddTo(Mix, pose, part);
    }

    /// <summary>What it may move; null for everything.</summary>
    public bool[]? Mask(Pose pose)
    {
        if (plan.Source.Mask.Length == 0) return null;
        return mask is null || mask.Length != pose.Count ? mask = pose.Mask(plan.Source.Mask) : mask;
    }

    /// <summary>For a layer that adds to those below: the first moment of its clip, which stands for no change.</summary>
    public Mix? AddsTo(Pose pose)
    {
        if (!plan.Source.IsAdditive) return null;
        (reference ??= new()).Clear(pose.Count);
        current.AddFirst(reference, pose);
        if (IsInTransition) next.AddFirst(reference, pose);
        return reference;
    }

    public void Clips(List<ClipInfo> into)
    {
        float part = IsInTransition ? Math.Clamp(passed / over, 0, 1) : 0;
        current.Clips(into, 1 - part);
        if (IsInTransition) next.Clips(into, part);
    }
}
