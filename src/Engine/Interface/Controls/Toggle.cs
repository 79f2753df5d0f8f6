namespace Engine;

/// <summary>On or off; each click changes it. In a group at most one is on.</summary>
public class Toggle : Selectable, IPointerClickHandler, ISubmitHandler
{
    private bool value;

    /// <summary>Seen while it is on.</summary>
    [Authored] public virtual Graphic? Mark { get; set; }
    [Authored] public virtual float MarkFadeDuration { get; set; } = 0.1f;
    [Authored] public virtual Listeners<bool> Changed { get; set; } = new();

    [Authored] public virtual ToggleGroup? Group
    {
        get;
        set
        {
            if (field == value) return;
            field?.Unregister(this);
            field = value;
            if (this.value) value?.Chosen = this;
            if (IsActiveAndEnabled) value?.Register(this);
        }
    }

    /// <summary>Changing it tells the listeners.</summary>
    [Authored] public virtual bool Value { get => value; set => Set(value, isTold: true); }

    public virtual void SetWithoutNotice(bool on) => Set(on, isTold: false);

    private void Set(bool on, bool isTold)
    {
        if (on && !IsMissing(Group)) Group.Chosen = this;
        if (on == value) return;
        bool isHere = IsActiveAndEnabled;
        if (!on && isHere && !IsMissing(Group) && !Group.MaySwitchOff(this)) return;
        value = on;
        if (on && isHere && !IsMissing(Group)) Group.SwitchOffOthers(this, isTold);
        if (HasOwner) ShowValue(instant: !isHere || !isTold);
        if (isTold && IsInScene) Changed.Invoke(value);
    }

    /// <summary>At once, unless somebody may see it change.</summary>
    protected virtual void ShowValue(bool instant)
    {
        if (!IsMissing(Mark)) Mark.CrossFade(Color.White.WithAlpha(value ? 1 : 0), instant ? 0 : MarkFadeDuration);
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

/// <summary>Of its toggles at most one is on, and at least one unless it allows none.</summary>
public class ToggleGroup : Component
{
    private readonly List<Toggle> toggles = [];

    [Authored] public virtual bool AllowAllOff { get; set; }

    public IReadOnlyList<Toggle> Toggles => toggles;
    public bool AnyOn => toggles.Exists(static toggle => toggle.Value);
    public IEnumerable<Toggle> ActiveToggles => toggles.Where(static toggle => toggle.Value);

    /// <summary>The last one that was switched on. A screen may do so as it wakes, before any is seen: then what is on in its content gives way.</summary>
    internal Toggle? Chosen { private get; set; }

    public virtual void Register(Toggle toggle)
    {
        if (toggles.Contains(toggle)) return;
        if (Chosen is { Value: true, IsActiveAndEnabled: true } chosen && chosen != toggle && chosen.Group == this) toggle.Value = false;
        toggles.Add(toggle);
        if (toggle.Value) SwitchOffOthers(toggle, isTold: true);
    }

    public virtual void Unregister(Toggle toggle) => toggles.Remove(toggle);

    internal bool MaySwitchOff(Toggle toggle) => AllowAllOff || !IsActiveAndEnabled || !toggles.Contains(toggle) || toggles.Exists(other => other != toggle && other.Value);

    internal void SwitchOffOthers(Toggle on, bool isTold)
    {
        if (!IsActiveAndEnabled) return;
        foreach (var other in toggles.ToArray())
        {
            if (other == on) continue;
            if (isTold) other.Value = false;
            else other.SetWithoutNotice(false);
        }
    }
}
