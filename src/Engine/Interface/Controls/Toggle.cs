namespace Engine;

/// <summary>A switch that each click turns on or off. At most one toggle in a group is on.</summary>
public class Toggle : Selectable, IPointerClickHandler, ISubmitHandler
{
    private bool _value;

    /// <summary>A graphic that is only visible while the toggle is on, such as a tick.</summary>
    [Authored] public virtual Graphic? Mark { get; set; }
    [Authored] public virtual float MarkFadeDuration { get; set; } = 0.1f;
    [Authored] public virtual Listeners<bool> Changed { get; set; } = new();

    [Authored]
    public virtual ToggleGroup? Group
    {
        get;
        set
        {
            if (field == value) return;
            field?.Unregister(this);
            field = value;
            if (_value) value?.Chosen = this;
            if (IsActiveAndEnabled) value?.Register(this);
        }
    }

    /// <summary>True if the toggle is on. Changing it calls the listeners.</summary>
    [Authored] public virtual bool Value { get => _value; set => Set(value, notify: true); }

    public virtual void SetWithoutNotice(bool on) => Set(on, notify: false);

    private void Set(bool on, bool notify)
    {
        if (on && !IsMissing(Group)) Group.Chosen = this;
        if (on == _value) return;
        bool isActive = IsActiveAndEnabled;
        if (!on && isActive && !IsMissing(Group) && !Group.MaySwitchOff(this)) return;
        _value = on;
        if (on && isActive && !IsMissing(Group)) Group.SwitchOffOthers(this, notify);
        if (HasOwner) ShowValue(instant: !isActive || !notify);
        if (notify && IsInScene) Changed.Invoke(_value);
    }

    /// <summary>
    /// Shows the mark of the toggle, such as a tick, while the toggle is on, and hides it while it is off. The mark
    /// fades, unless the change is instant.
    /// </summary>
    protected virtual void ShowValue(bool instant)
    {
        if (!IsMissing(Mark)) Mark.CrossFade(Color.White.WithAlpha(_value ? 1 : 0), instant ? 0 : MarkFadeDuration);
    }

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        if (!IsMissing(Group)) Group.Register(this);
        ShowValue(instant: true);
    }

    protected internal override void OnDisabled()
    {
        if (!IsMissing(Group)) Group.Unregister(this);
        base.OnDisabled();
    }

    public virtual void OnPointerClick(PointerEvent e)
    {
        if (e.Button == PointerButton.Left) TapDebounce.Once(this, Flip);
    }

    public virtual void OnSubmit(EventData e) => Flip();

    private void Flip()
    {
        if (IsActiveAndEnabled && IsInteractable()) Value = !Value;
    }
}

/// <summary>
/// Allows only one of its toggles to be on at a time. If <see cref="AllowAllOff"/> is false, the toggle that is on can
/// only be switched off by switching on another one.
/// </summary>
public class ToggleGroup : Component
{
    private readonly List<Toggle> _toggles = [];

    [Authored] public virtual bool AllowAllOff { get; set; }

    public IReadOnlyList<Toggle> Toggles => _toggles;
    public bool AnyOn => _toggles.Exists(static toggle => toggle.Value);
    public IEnumerable<Toggle> ActiveToggles => _toggles.Where(static toggle => toggle.Value);

    /// <summary>
    /// The toggle that was switched on last. If another toggle is enabled while this one is on, the other one is
    /// switched off.
    /// </summary>
    /// <remarks>
    /// Code may switch on a toggle before all toggles of the group are enabled. Then a toggle that is on in the content
    /// file must not replace it.
    /// </remarks>
    internal Toggle? Chosen { private get; set; }

    public virtual void Register(Toggle toggle)
    {
        if (_toggles.Contains(toggle)) return;
        if (Chosen is { Value: true, IsActiveAndEnabled: true } chosen && chosen != toggle && chosen.Group == this)
            toggle.Value = false;
        _toggles.Add(toggle);
        if (toggle.Value) SwitchOffOthers(toggle, notify: true);
    }

    public virtual void Unregister(Toggle toggle) => _toggles.Remove(toggle);

    internal bool MaySwitchOff(Toggle toggle)
    {
        if (AllowAllOff || !IsActiveAndEnabled || !_toggles.Contains(toggle)) return true;
        return _toggles.Exists(other => other != toggle && other.Value);
    }

    internal void SwitchOffOthers(Toggle on, bool notify)
    {
        if (!IsActiveAndEnabled) return;
        foreach (var other in _toggles.ToArray())
        {
            if (other == on) continue;
            if (notify) other.Value = false;
            else other.SetWithoutNotice(false);
        }
    }
}
