namespace Engine;

/// <summary>One row of text that the keyboard writes, while the field is selected.</summary>
public class InputField : Selectable, IPointerClickHandler, IUpdateSelectedHandler, ISubmitHandler
{
    private const float BlinkSeconds = 0.5f, RepeatDelay = 0.4f, RepeatSeconds = 0.04f;

    private string value = "";
    private int caret;
    private Image? caretMark;
    private double blinkStart, nextRepeat;
    private bool isEditing;

    [Authored] public virtual Text? TextComponent { get; set; }
    /// <summary>Seen while there is no text.</summary>
    [Authored] public virtual Graphic? Placeholder { get; set; }
    /// <summary>0 is no limit.</summary>
    [Authored] public virtual int CharacterLimit { get; set; }
    /// <summary>At each change, also one by code.</summary>
    [Authored] public virtual Listeners<string> Changed { get; set; } = new();
    [Authored] public virtual Listeners<string> EndEdit { get; set; } = new();

    [Authored] public virtual string Value { get => value; set => Set(value ?? "", isTold: true); }

    public virtual void SetWithoutNotice(string to) => Set(to, isTold: false);

    private void Set(string to, bool isTold)
    {
        to = to.ReplaceLineEndings(" ");
        if (CharacterLimit > 0 && to.Length > CharacterLimit) to = to[..CharacterLimit];
        if (to == value) return;
        value = to;
        caret = Math.Min(caret, to.Length);
        ShowText();
        if (isTold && IsInScene) Changed.Invoke(value);
    }

    // ---- Editing ----

    public virtual void OnPointerClick(PointerEvent e) => Edit();

    public override void OnSelect(EventData e)
    {
        base.OnSelect(e);
        Edit();
    }

    public override void OnDeselect(EventData e)
    {
        Finish();
        base.OnDeselect(e);
    }

    public virtual void OnSubmit(EventData e)
    {
        if (isEditing) Finish();
        else Edit();
    }

    /// <summary>Arrow keys move the caret while it is written into.</summary>
    public override void OnMove(MoveEvent e)
    {
        if (!isEditing || e.Direction is MoveDirection.Up or MoveDirection.Down) base.OnMove(e);
    }

    private void Edit()
    {
        if (isEditing || !IsActiveAndEnabled || !IsInteractable()) return;
        isEditing = true;
        caret = value.Length;
        blinkStart = Clock.UnscaledTime;
        ShowText();
    }

    private void Finish()
    {
        if (!isEditing) return;
        isEditing = false;
        ShowText();
        EndEdit.Invoke(value);
    }

    protected internal override void OnDisabled()
    {
        Finish();
        base.OnDisabled();
    }

    protected internal override void OnEnabled()
    {
        base.OnEnabled();
        ShowText();
    }

    public virtual void OnUpdateSelected(EventData e)
    {
        if (!isEditing) return;
        foreach (char c in Input.TypedText)
            if (!char.IsControl(c)) Insert(c);
        if (IsStruck(Key.Backspace) && caret > 0) Remove(PreviousStop());
        if (IsStruck(Key.Delete) && caret < value.Length)
        {
            int from = caret;
            caret = NextStop();
            Remove(from);
        }
        if (IsStruck(Key.Left)) MoveCaret(PreviousStop());
        if (IsStruck(Key.Right)) MoveCaret(NextStop());
        if (Input.KeyPressed(Key.Home)) MoveCaret(0);
        if (Input.KeyPressed(Key.End)) MoveCaret(value.Length);
        if (caretMark is not null) caretMark.Enabled = (Clock.UnscaledTime - blinkStart) % (2 * BlinkSeconds) < BlinkSeconds;
    }

    /// <summary>Pressed now, or held so long that it repeats.</summary>
    private bool IsStruck(Key key)
    {
        if (Input.KeyPressed(key))
        {
            nextRepeat = Clock.UnscaledTime + RepeatDelay;
            return true;
        }
        if (!Input.KeyHeld(key) || Clock.UnscaledTime < nextRepeat) return false;
        nextRepeat = Clock.UnscaledTime + RepeatSeconds;
        return true;
    }

    private void Insert(char c)
    {
        if (CharacterLimit > 0 && value.Length >= CharacterLimit) return;
        int after = caret + 1;
        var changed = value.Insert(caret, c.ToString());
        caret = after;
        Value = changed;
    }

    private void Remove(int from)
    {
        var changed = value.Remove(from, caret - from);
        caret = from;
        Value = changed;
        MoveCaret(from);
    }

    /// <summary>Never into the middle of what is seen as one letter.</summary>
    private int PreviousStop()
    {
        int stop = 0;
        foreach (int start in System.Globalization.StringInfo.ParseCombiningCharacters(value))
            if (start < caret) stop = start;
        return stop;
    }

    private int NextStop() => caret >= value.Length ? value.Length : caret + System.Globalization.StringInfo.GetNextTextElementLength(value, caret);

    private void MoveCaret(int to)
    {
        caret = to;
        blinkStart = Clock.UnscaledTime;
        ShowText();
    }

    // ---- Showing ----

    private void ShowText()
    {
        if (!HasOwner || IsMissing(TextComponent)) return;
        TextComponent.RichText = false;
        TextComponent.HorizontalOverflow = HorizontalOverflow.Overflow;
        TextComponent.Value = value;
        if (!IsMissing(Placeholder)) Placeholder.Enabled = value.Length == 0;
        ShowCaret(TextComponent);
    }

    private void ShowCaret(Text text)
    {
        if (!isEditing)
        {
            if (caretMark is not null) caretMark.Object.SetActive(false);
            text.Rect.AnchoredPosition = text.Rect.AnchoredPosition with { X = 0 };
            return;
        }
        if (IsMissing(caretMark))
        {
            caretMark = Objects.New("Caret", text.Transform, layoutRectangle: true).KeepOutOfCopies().Add<Image>();
            caretMark.ReceivesRays = false;
        }
        caretMark.Object.SetActive(true);
        caretMark.Color = text.Color;
        float at = text.WidthBefore(caret), room = text.Rect.Size.X;
        float start = text.Alignment.ToFactors().X * Math.Max(0, room - text.WidthBefore(value.Length));
        caretMark.Rect.Set(new(0, 0.5f), new(0, 0.5f), new(start + at, 0), new(Math.Max(2, text.Size / 12f), text.Size * 1.1f));
        // A text longer than its room moves so far that the caret is seen.
        text.Rect.AnchoredPosition = text.Rect.AnchoredPosition with { X = -Math.Max(0, at - room) };
    }
}
