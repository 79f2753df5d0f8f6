namespace Engine;

[Known]
public sealed class DropdownOption
{
    [Authored] public string Text = "";
    [Authored] public Sprite? Picture;
}

/// <summary>
/// Shows one of several options, and all of them in a list when it is clicked. The list is a copy of a hidden template below it; the first toggle
/// in there is copied for each option, with the first text in it.
/// </summary>
public class Dropdown : Selectable, IPointerClickHandler, ISubmitHandler, ICancelHandler
{
    private int value;
    private SceneObject? list, sheet;

    [Authored]
    public virtual List<DropdownOption> Options
    {
        get;
        set
        {
            field = value;
            if (!IsInScene) return;
            SetWithoutNotice(Value);                         // there may be fewer now
            RefreshShownValue();
        }
    } = [];

    [Authored] public virtual LayoutRect? Template { get; set; }
    [Authored] public virtual Text? CaptionText { get; set; }
    [Authored] public virtual Image? CaptionPicture { get; set; }
    [Authored] public virtual Listeners<int> Changed { get; set; } = new();

    public bool IsOpen => !IsMissing(list);

    /// <summary>Which option is shown. Changing it tells the listeners.</summary>
    [Authored] public virtual int Value { get => value; set => Set(value, isTold: true); }

    public virtual void SetWithoutNotice(int to) => Set(to, isTold: false);

    private void Set(int to, bool isTold)
    {
        if (IsInScene && Options.Count > 0) to = Math.Clamp(to, 0, Options.Count - 1);         // they may come later
        if (to == value) return;
        value = to;
        RefreshShownValue();
        if (isTold && IsInScene) Changed.Invoke(value);
    }

    /// <summary>After one of the options has changed.</summary>
    public virtual void RefreshShownValue()
    {
        var option = value >= 0 && value < Options.Count ? Options[value] : null;
        if (!IsMissing(CaptionText)) CaptionText.Value = option?.Text ?? "";
        if (!IsMissing(CaptionPicture))
        {
            CaptionPicture.Sprite = option?.Picture;
            CaptionPicture.Enabled = option?.Picture is not null;
        }
    }

    // ---- Life ----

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
        if (IsOpen || !IsActiveAndEnabled || !IsInteractable() || IsMissing(Template) || TargetCanvas is not { } canvas) return;
        var copy = Objects.Copy(Template, Template.Parent);
        list = copy.Object.KeepOutOfCopies();
        list.Name = "Options";
        list.SetActive(true);
        Fill(copy);

        // Above everything else, over a sheet that takes all other clicks.
        sheet = MakeSheet(canvas);
        copy.Set(copy.Pivot, copy.Pivot, Vector2.Zero, copy.Size);          // no longer as wide as part of its parent
        copy.Position = Template.Position;
        copy.SetParent(canvas, keepWorld: true);
        Layout.RebuildNow(copy);
        Shrink(copy);
        StayWithin(copy, canvas);
    }

    public virtual void Close()
    {
        Objects.Destroy(list);
        Objects.Destroy(sheet);
        list?.SetActive(false);
        sheet?.SetActive(false);
        list = sheet = null;
    }

    private LayoutRect? TargetCanvas => Object.InParents<Canvas>()?.Root.Transform as LayoutRect;

    private void Fill(LayoutRect copy)
    {
        if (copy.Object.InChildren<Toggle>(inactive: true) is not { } pattern) return;
        for (int i = 0; i < Options.Count; i++)
        {
            int index = i;
            var item = Objects.Copy(pattern, pattern.Transform.Parent);
            item.Object.Name = Options[i].Text;
            item.Object.SetActive(true);
            item.SetWithoutNotice(i == value);
            if (item.Object.InChildren<Text>(inactive: true) is { } text) text.Value = Options[i].Text;
            item.Changed.Add(_ => Choose(index));
        }
        pattern.Object.SetActive(false);
    }

    private void Choose(int index)
    {
        Value = index;
        Close();
    }

    private SceneObject MakeSheet(LayoutRect canvas)
    {
        var made = Objects.New("Closes the options", canvas, layoutRectangle: true).KeepOutOfCopies();
        ((LayoutRect)made.Transform).Set(Vector2.Zero, Vector2.One, Vector2.Zero, Vector2.Zero);
        made.Add<Image>().Color = Color.Clear;
        var button = made.Add<Button>();
        button.Transition = Transition.None;
        button.Navigation.Mode = NavigationMode.None;
        button.Click.Add(Close);
        return made;
    }

    /// <summary>A list that scrolls is as high as its template, or as all options when these are fewer.</summary>
    private static void Shrink(LayoutRect copy)
    {
        if (copy.Get<ScrollRect>() is not { Content: { } content, Viewport: { } view }) return;
        float height = content.Size.Y + copy.Size.Y - view.Size.Y;
        if (height < copy.Size.Y) copy.SetSize(1, height);
    }

    /// <summary>A list that would hang out of the screen opens upwards.</summary>
    private void StayWithin(LayoutRect copy, LayoutRect canvas)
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
