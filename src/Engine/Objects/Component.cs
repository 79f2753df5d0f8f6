namespace Engine;

/// <summary>
/// A part of a scene object. The engine calls the steps below; override what is needed, since a step that nobody overrides
/// costs nothing. Wake and enabled run inside the call that adds, copies or activates.
/// </summary>
public abstract class Component : EngineObject
{
    private SceneObject? owner;
    private bool enabled = true, isEnding;
    private List<TaskHandle>? tasks;
    private List<Repeating>? repeats;

    internal ComponentKind Kind { get; }
    internal bool HasWoken { get; private set; }
    internal bool HasStarted { get; private set; }
    internal bool IsOn { get; private set; }                // between the enabled and the disabled step

    protected Component() => Kind = ComponentKind.Of(GetType());

    /// <summary>False while the loader or a copy makes it, which set fields before and after it belongs to somebody.</summary>
    internal bool HasOwner => owner is not null;

    /// <summary>No template, and not still being made: a value that is set now is a change.</summary>
    internal bool IsInScene => owner is { IsTemplate: false };

    public SceneObject Object => owner ?? throw new InvalidOperationException($"{GetType().Name} belongs to no object yet");
    public Transform Transform
    {
        get
        {
            ThrowIfGone();
            return Object.Transform;
        }
    }

    /// <summary>The name of the object that carries it.</summary>
    public override string Name
    {
        get => owner is null ? GetType().Name : owner.Name;
        set => Object.Name = value;
    }

    public bool Enabled
    {
        get => enabled;
        set
        {
            if (enabled == value) return;
            enabled = value;
            if (IsGone || !HasWoken) return;
            if (value && Object.ActiveInHierarchy) TurnOn();
            else if (!value) TurnOff();
        }
    }

    public bool IsActiveAndEnabled => enabled && !IsGone && owner is { ActiveInHierarchy: true };

    public T? Get<T>() where T : class => Object.Get<T>();

    // ---- Steps, in the order of a life ----

    /// <summary>After the loader has filled the fields, before wake. Fill here what content may leave out because it is plain from the object.</summary>
    protected internal virtual void OnFieldsRestored() { }
    /// <summary>Once, when the object first is active.</summary>
    protected internal virtual void OnWake() { }
    /// <summary>Right after wake, and at every later activation.</summary>
    protected internal virtual void OnEnabled() { }
    /// <summary>Once, before the first update, in a later frame step than the code that added it.</summary>
    protected internal virtual void OnStart() { }
    protected internal virtual void Update() { }
    protected internal virtual void LateUpdate() { }
    protected internal virtual void OnDisabled() { }
    /// <summary>The size of its <see cref="LayoutRect"/> has changed, also by the parent's; and once after it was enabled.</summary>
    protected internal virtual void OnRectChanged() { }
    /// <summary>At the end, if it ever woke. Services still stand.</summary>
    protected internal virtual void OnDestroyed() { }

    // The physics calls these within its step, on disabled components, too. They reach the components beside the collider and beside its
    // Rigidbody. What ends because something was disabled or deactivated is told in the next step, never within the call that did it; what ends
    // because it is destroyed is told just before, while it can still be asked who it was.

    /// <summary>Two solid colliders touch.</summary>
    /// <param name="other">The object of the other one's Rigidbody, or its own if it has none.</param>
    /// <param name="velocity">How the other one came, seen from here, in metres a second.</param>
    protected internal virtual void OnContactBegan(SceneObject other, Vector3 velocity) { }
    protected internal virtual void OnContactEnded(SceneObject other) { }
    /// <summary>Two colliders overlap, and at least one of them is a trigger.</summary>
    protected internal virtual void OnTriggerEntered(Collider other) { }
    /// <summary>Once in each further step.</summary>
    protected internal virtual void OnTriggerStayed(Collider other) { }
    protected internal virtual void OnTriggerExited(Collider other) { }
    protected internal virtual void OnTriggerEntered(Collider2D other) { }
    protected internal virtual void OnTriggerStayed(Collider2D other) { }
    protected internal virtual void OnTriggerExited(Collider2D other) { }
    /// <summary>A joint of this object gave way.</summary>
    /// <param name="force">What it took, in newtons.</param>
    protected internal virtual void OnJointBroke(float force) { }

    /// <summary>The window was minimised, or is back.</summary>
    protected internal virtual void OnPaused(bool paused) { }
    protected internal virtual void OnFocused(bool focused) { }
    /// <summary>The program closes; everything still stands.</summary>
    protected internal virtual void OnQuit() { }

    // ---- Tasks ----

    /// <summary>
    /// Runs steps over many frames. The first one runs now; nothing runs on an inactive object. A task ends with its last step,
    /// with its component, and when its object is deactivated. See <see cref="Wait"/> for what a step may wait for.
    /// </summary>
    public TaskHandle StartTask(IEnumerator steps)
    {
        ThrowIfGone();
        var task = new TaskHandle(steps, this);
        if (!Object.ActiveInHierarchy)
        {
            Log.Warning($"{GetType().Name} \"{Name}\": a task was started on an inactive object, it does not run", this);
            task.Stop();
            return task;
        }
        (tasks ??= []).Add(task);
        TaskRunner.Begin(task);
        return task;
    }

    public void StopTask(TaskHandle? task) => task?.Stop();

    public void StopAllTasks()
    {
        if (tasks is null) return;
        for (int i = tasks.Count - 1; i >= 0; i--)
            if (i < tasks.Count) tasks[i].Stop();
    }

    internal void Forget(TaskHandle task) => tasks?.Remove(task);

    /// <summary>Calls again and again, also while the object is inactive or the component disabled, until destroyed or cancelled.</summary>
    public void Repeat(Action call, float first, float interval)
    {
        ThrowIfGone();
        (repeats ??= []).Add(TaskRunner.Repeat(call, first, interval, this));
    }

    public void CancelRepeat()
    {
        foreach (var repeating in repeats ?? []) repeating.IsOver = true;
        repeats?.Clear();
    }

    // ---- What the engine does with it ----

    internal void Join(SceneObject to) => owner = to;

    internal void Wake()
    {
        if (!HasWoken)
        {
            HasWoken = true;
            Guard.Run(Kind.HasWake, this, static c => c.OnWake());
        }
        if (IsActiveAndEnabled) TurnOn();
    }

    internal void TurnOn()
    {
        if (IsOn || IsGone) return;
        IsOn = true;
        Guard.Run(Kind.HasEnabled, this, static c => c.OnEnabled());
        CallRectChanged();
        if (!IsOn) return;                                  // its own steps switched it off again
        if (!HasStarted && Kind.HasStartOrUpdates) Updates.AwaitStart(this);
        else Updates.Add(this);
    }

    internal void CallRectChanged()
    {
        if (IsOn && Object.Transform is LayoutRect) Guard.Run(Kind.HasRectChanged, this, static c => c.OnRectChanged());
    }

    internal void Start()
    {
        if (!IsOn || HasStarted) return;
        HasStarted = true;
        Guard.Run(Kind.HasStart, this, static c => c.OnStart());
        if (IsOn) Updates.Add(this);
    }

    /// <summary>Its object is not active any more.</summary>
    internal void Deactivate()
    {
        StopAllTasks();
        TurnOff();
    }

    internal void TurnOff()
    {
        if (!IsOn) return;
        IsOn = false;
        Updates.Remove(this);
        Guard.Run(Kind.HasDisabled, this, static c => c.OnDisabled());
    }

    internal override void End()
    {
        if (isEnding) return;
        isEnding = true;
        CancelRepeat();
        Deactivate();
        if (HasWoken) Guard.Run(Kind.HasDestroyed, this, static c => c.OnDestroyed());
        StopAllTasks();                                     // those that its last steps began
        IsGone = true;
    }
}
