namespace Engine;

/// <summary>
/// A part of a scene object. The engine calls the lifecycle methods below; those that are not overridden cost nothing.
/// </summary>
/// <remarks>
/// <see cref="OnWake"/> and <see cref="OnEnabled"/> run within the call that adds, copies or activates the object.
/// </remarks>
public abstract class Component : EngineObject
{
    private SceneObject? _owner;
    private bool _enabled = true, _isEnding;
    private List<TaskHandle>? _tasks;
    private List<Repeating>? _repeats;

    protected Component() => Kind = ComponentKind.Of(GetType());

    internal ComponentKind Kind { get; }
    internal bool HasWoken { get; private set; }
    internal bool HasStarted { get; private set; }
    internal bool IsOn { get; private set; }                // true from OnEnabled to OnDisabled

    /// <summary>False until the loader or the copier attaches the component to an object.</summary>
    /// <remarks>Its fields may already be set before that.</remarks>
    internal bool HasOwner => _owner is not null;

    /// <summary>False in templates, and while the component is being loaded.</summary>
    /// <remarks>Controls then accept any value, and don't call their listeners.</remarks>
    internal bool IsInScene => _owner is { IsTemplate: false };

    public SceneObject Object =>
        _owner ?? throw new InvalidOperationException($"{GetType().Name} is not attached to an object yet.");
    public Transform Transform
    {
        get
        {
            ThrowIfGone();
            return Object.Transform;
        }
    }

    /// <summary>The name of the object that the component is attached to.</summary>
    public override string Name
    {
        get => _owner is null ? GetType().Name : _owner.Name;
        set => Object.Name = value;
    }

    public bool Enabled
    {
        get => _enabled;
        set
        {
            if (_enabled == value) return;
            _enabled = value;
            if (IsGone || !HasWoken) return;
            if (value && Object.ActiveInHierarchy) TurnOn();
            else if (!value) TurnOff();
        }
    }

    public bool IsActiveAndEnabled => _enabled && !IsGone && _owner is { ActiveInHierarchy: true };

    public T? Get<T>() where T : class => Object.Get<T>();

    // ---- Lifecycle, in order ----

    /// <summary>
    /// Called after the loader has set the fields. Override it to set fields that content can leave out, such as a
    /// reference to a component on the same object.
    /// </summary>
    protected internal virtual void OnFieldsRestored() { }
    /// <summary>Called once, when the object becomes active for the first time.</summary>
    protected internal virtual void OnWake() { }
    /// <summary>
    /// Called after <see cref="OnWake"/>, and again whenever the component is enabled or its object is activated.
    /// </summary>
    protected internal virtual void OnEnabled() { }
    /// <summary>Called once before the first update, but never within the call that added the component.</summary>
    protected internal virtual void OnStart() { }
    protected internal virtual void Update() { }
    protected internal virtual void LateUpdate() { }
    protected internal virtual void OnDisabled() { }
    /// <summary>
    /// Called once after <see cref="OnEnabled"/>, and again whenever the size of the object's <see cref="LayoutRect"/>
    /// has changed, for example because its parent was resized.
    /// </summary>
    protected internal virtual void OnRectChanged() { }
    /// <summary>Called when the component is destroyed, unless <see cref="OnWake"/> was never called.</summary>
    /// <remarks>Services can still be used.</remarks>
    protected internal virtual void OnDestroyed() { }

    // Physics calls the methods below during a physics step, even on disabled components. They are called on the object
    // with the collider, and also on the object with the Rigidbody that the collider belongs to.
    //
    // When a collider is disabled or its object is deactivated, the end of its contacts is reported in the next physics
    // step. When a collider is destroyed, the end is reported immediately, while the collider can still be used.

    /// <summary>Called when two solid colliders begin to touch.</summary>
    /// <param name="other">
    /// The other object that is touched. If its collider belongs to a Rigidbody, this is the object with the Rigidbody,
    /// otherwise the one with the collider.
    /// </param>
    /// <param name="velocity">The velocity of the other object relative to this one, in metres per second.</param>
    protected internal virtual void OnContactBegan(SceneObject other, Vector3 velocity) { }
    protected internal virtual void OnContactEnded(SceneObject other) { }
    /// <summary>Called when two colliders begin to overlap, and at least one of them is a trigger.</summary>
    protected internal virtual void OnTriggerEntered(Collider other) { }
    /// <summary>Called once in each further physics step while the colliders overlap.</summary>
    protected internal virtual void OnTriggerStayed(Collider other) { }
    protected internal virtual void OnTriggerExited(Collider other) { }
    protected internal virtual void OnTriggerEntered(Collider2D other) { }
    protected internal virtual void OnTriggerStayed(Collider2D other) { }
    protected internal virtual void OnTriggerExited(Collider2D other) { }
    /// <summary>Called when a <see cref="Joint"/> on this object has broken. The joint is then disabled.</summary>
    /// <param name="force">The force that broke the joint, in newtons.</param>
    protected internal virtual void OnJointBroke(float force) { }

    /// <summary>Called with true when the window was minimised, and with false when it was restored.</summary>
    protected internal virtual void OnPaused(bool paused) { }
    protected internal virtual void OnFocused(bool focused) { }
    /// <summary>Called when the program quits. All objects still exist.</summary>
    protected internal virtual void OnQuit() { }

    // ---- Coroutines ----

    /// <summary>
    /// Starts a coroutine, and runs its first step immediately. See <see cref="Wait"/> for what a coroutine can wait
    /// for.
    /// </summary>
    /// <remarks>
    /// The coroutine stops early if the component is destroyed or its object is deactivated. On an inactive object it
    /// does not start at all.
    /// </remarks>
    public TaskHandle StartTask(IEnumerator steps)
    {
        ThrowIfGone();
        var task = new TaskHandle(steps, this);
        if (!Object.ActiveInHierarchy)
        {
            Log.Warning($"{GetType().Name} \"{Name}\": a coroutine was started on an inactive object and does not run", this);
            task.Stop();
            return task;
        }
        (_tasks ??= []).Add(task);
        TaskRunner.Begin(task);
        return task;
    }

    public void StopTask(TaskHandle? task) => task?.Stop();

    public void StopAllTasks()
    {
        if (_tasks is null) return;
        for (int i = _tasks.Count - 1; i >= 0; i--)
            if (i < _tasks.Count) _tasks[i].Stop();
    }

    internal void Forget(TaskHandle task) => _tasks?.Remove(task);

    /// <summary>
    /// Calls a method repeatedly, even on an inactive object, until the component is destroyed or
    /// <see cref="CancelRepeat"/> is called.
    /// </summary>
    /// <param name="first">Seconds until the first call.</param>
    public void Repeat(Action call, float first, float interval)
    {
        ThrowIfGone();
        (_repeats ??= []).Add(TaskRunner.Repeat(call, first, interval, this));
    }

    public void CancelRepeat()
    {
        foreach (var repeating in _repeats ?? []) repeating.IsOver = true;
        _repeats?.Clear();
    }

    // ---- Called by the engine ----

    internal void Join(SceneObject newOwner) => _owner = newOwner;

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
        // OnEnabled or OnRectChanged has disabled the component again.
        if (!IsOn) return;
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

    /// <summary>
    /// Called when the object becomes inactive or is destroyed. Unlike <see cref="TurnOff"/>, this method also stops
    /// the coroutines of the component.
    /// </summary>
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
        if (_isEnding) return;
        _isEnding = true;
        CancelRepeat();
        Deactivate();
        if (HasWoken) Guard.Run(Kind.HasDestroyed, this, static c => c.OnDestroyed());
        // Stops coroutines that were started in OnDisabled or OnDestroyed.
        StopAllTasks();
        IsGone = true;
    }
}
