namespace Engine;

[Known]
public sealed class DropdownOption
{
    [Authored] public string Text = "";
    /// <summary>Shown in the closed dropdown while this option is selected. The open list only shows texts.</summary>
    [Authored] public Sprite? Picture;
}

/// <summary>Shows the selected option, and opens a list of all options when it is clicked.</summary>
public class Dropdown : Selectable, IPointerClickHandler, ISubmitHandler, ICancelHandler
{
    private int _value;
    private SceneObject? _list, _clickBlocker;

    [Authored]
    public virtual List<DropdownOption> Options
    {
        get;
        set
        {
            field = value;
            if (!IsInScene) return;
            SetWithoutNotice(Value);                         // the value may be out of range for the new options
            RefreshShownValue();
        }
    } = [];

    /// <summary>
    /// When the dropdown is opened, a copy of this template is shown as the list of options. The template itself is
    /// never visible.
    /// </summary>
    /// <remarks>
    /// The first toggle in the template is copied for each option. The first text in this toggle shows the text of the
    /// option.
    /// </remarks>
    [Authored] public virtual LayoutRect? Template { get; set; }
    [Authored] public virtual Text? CaptionText { get; set; }
    [Authored] public virtual Image? CaptionPicture { get; set; }
    [Authored] public virtual Listeners<int> Changed { get; set; } = new();

    public bool IsOpen => !IsMissing(_list);

    /// <summary>Index of the selected option. Changing it calls the listeners.</summary>
    [Authored] public virtual int Value { get => _value; set => Set(value, notify: true); }

    public virtual void SetWithoutNotice(int to) => Set(to, notify: false);

    private void Set(int to, bool notify)
    {
        // While the object is being loaded, the value may be set before the options, so it can't be limited yet.
        if (IsInScene && Options.Count > 0) to = Math.Clamp(to, 0, Options.Count - 1);
        if (to == _value) return;
        _value = to;
        RefreshShownValue();
        if (notify && IsInScene) Changed.Invoke(_value);
    }

    /// <summary>Updates the text of the closed dropdown.</summary>
    /// <remarks>Call this after changing one of the entries in <see cref="Options"/>.</remarks>
    public virtual void RefreshShownValue()
    {
        var option = _value >= 0 && _value < Options.Count ? Options[_value] : null;
        if (!IsMissing(CaptionText)) CaptionText.Value = option?.Text ?? "";
        if (!IsMissing(CaptionPicture))
        {
            CaptionPicture.Sprite = option?.Picture;
            CaptionPicture.Enabled = option?.Picture is not null;
        }
    }

    // ---- Lifecycle ----

    protected internal override void OnWake()
    {
        base.OnWake();
        if (!IsMissing(Template)) Template.Object.SetActive(false);
        RefreshShownValue();
    }

    protected internal override void OnDisabled()
    {
        Close();
        base.OnDisabled();
    }

    // ---- The list ----

    public virtual void OnPointerClick(PointerEvent e)
    {
        if (e.Button == PointerButton.Left) Open();
    }

    public virtual void OnSubmit(EventData e) => Open();
    public virtual void OnCancel(EventData e) => Close();

    public virtual void Open()
    {
        if (IsOpen || !IsActiveAndEnabled || !IsInteractable()) return;
        if (IsMissing(Template) || TargetCanvas is not { } canvas) return;
        var copy = Objects.Copy(Template, Template.Parent);
        _list = copy.Object.KeepOutOfCopies();
        _list.Name = "Options";
        _list.SetActive(true);
        Fill(copy);

        // Show the list in front of everything else. An invisible button behind it receives all other clicks and closes
        // the list.
        _clickBlocker = CreateClickBlocker(canvas);
        // Fixes the size, which would otherwise change with the new parent.
        copy.Set(copy.Pivot, copy.Pivot, Vector2.Zero, copy.Size);
        copy.Position = Template.Position;
        copy.SetParent(canvas, keepWorld: true);
        Layout.RebuildNow(copy);
        Shrink(copy);
        KeepWithin(copy, canvas);
    }

    public virtual void Close()
    {
        Objects.Destroy(_list);
        Objects.Destroy(_clickBlocker);
        _list?.SetActive(false);
        _clickBlocker?.SetActive(false);
        _list = _clickBlocker = null;
    }

    private LayoutRect? TargetCanvas => Object.InParents<Canvas>()?.Root.Transform as LayoutRect;

    private void Fill(LayoutRect copy)
    {
        if (copy.Object.InChildren<Toggle>(inactive: true) is not { } itemTemplate) return;
        for (int i = 0; i < Options.Count; i++)
        {
            int index = i;
            var item = Objects.Copy(itemTemplate, itemTemplate.Transform.Parent);
            item.Object.Name = Options[i].Text;
            item.Object.SetActive(true);
            item.SetWithoutNotice(i == _value);
            if (item.Object.InChildren<Text>(inactive: true) is { } text) text.Value = Options[i].Text;
            item.Changed.Add(_ => Choose(index));
        }
        itemTemplate.Object.SetActive(false);
    }

    private void Choose(int index)
    {
        Value = index;
        Close();
    }

    private SceneObject CreateClickBlocker(LayoutRect canvas)
    {
        var blocker = Objects.New("Closes the options", canvas, layoutRectangle: true).KeepOutOfCopies();
        ((LayoutRect)blocker.Transform).Set(Vector2.Zero, Vector2.One, Vector2.Zero, Vector2.Zero);
        blocker.Add<Image>().Color = Color.Clear;
        var button = blocker.Add<Button>();
        button.Transition = Transition.None;
        button.Navigation.Mode = NavigationMode.None;
        button.Click.Add(Close);
        return blocker;
    }

    /// <summary>Reduces the height of a scrolling list if its options need less space than the template has.</summary>
    private static void Shrink(LayoutRect copy)
    {
        if (copy.Get<ScrollRect>() is not { Content: { } content, Viewport: { } view }) return;
        float height = content.Size.Y + copy.Size.Y - view.Size.Y;
        if (height < copy.Size.Y) copy.SetSize(1, height);
    }

    /// <summary>Opens the list upwards if it would extend beyond the lower edge of the canvas.</summary>
    private void KeepWithin(LayoutRect copy, LayoutRect canvas)
    {
        Span<Vector3> corners = stackalloc Vector3[4];
        copy.Corners(corners);
        if (canvas.ToLocal(corners[0]).Y >= canvas.Rect.YMin) return;
        var (low, high) = (corners[0].Y, corners[1].Y);
        ((LayoutRect)Transform).Corners(corners);
        float gap = corners[0].Y - high;
        copy.Position += new Vector3(0, corners[1].Y + 2 * gap - low, 0);
    }
}
