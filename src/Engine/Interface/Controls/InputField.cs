namespace Engine;

/// <summary>A single-line text field. The player types into it while it is selected.</summary>
public class InputField : Selectable, IPointerClickHandler, IUpdateSelectedHandler, ISubmitHandler
{
    private const float BlinkSeconds = 0.5f, RepeatDelay = 0.4f, RepeatSeconds = 0.04f;

    private string value = "";
    private int caret;
    private Image? caretImage;
    private double blinkStart, nextRepeat;
    private bool isEditing;

    [Authored] public virtual Text? TextComponent { get; set; }
    /// <summary>Visible while the field is empty.</summary>
    [Authored] public virtual Graphic? Placeholder { get; set; }
    /// <summary>Maximum number of characters, or 0 for no limit.</summary>
    [Authored] public virtual int CharacterLimit { get; set; }
    /// <summary>Called after each change of the text, whether by the player or by code.</summary>
    [Authored] public virtual Listeners<string> Changed { get; set; } = new();
    /// <summary>Called when the player stops editing, even if the text is still the same.</summary>
    [Authored] public virtual Listeners<string> EndEdit { get; set; } = new();

    [Authored] public virtual string Value { get => value; set => Set(value ?? "", notify: true); }

    public virtual void SetWithoutNotice(string to) => Set(to, notify: false);

    private void Set(string to, bool notify)
    {
        to = to.ReplaceLineEndings(" ");
        if (CharacterLimit > 0 && to.Length > CharacterLimit) to = to[..CharacterLimit];
        if (to == value) return;
        value = to;
        caret = Math.Min(caret, to.Length);
        ShowText();
        if (notify && IsInScene) Changed.Invoke(value);
    }

    // ---- Editing ----

    public virtual void OnPointerClick(PointerEvent e) => BeginEditing();

    public override void OnSelect(EventData e)
    {
        base.OnSelect(e);
        BeginEditing();
    }

    public override void OnDeselect(EventData e)
    {
        EndEditing();
        base.OnDeselect(e);
    }

    public virtual void OnSubmit(EventData e)
    {
        if (isEditing) EndEditing();
        else BeginEditing();
    }

    /// <summary>
    /// While the player is typing, the left and right arrow keys move the caret, and don't select another control.
    /// </summary>
    public override void OnMove(MoveEvent e)
    {
        if (!isEditing || e.Direction is MoveDirection.Up or MoveDirection.Down) base.OnMove(e);
    }

    private void BeginEditing()
    {
        if (isEditing || !IsActiveAndEnabled || !IsInteractable()) return;
        isEditing = true;
        Input.Devices.TextField = Object;
        caret = value.Length;
        blinkStart = Clock.UnscaledTime;
        ShowText();
    }

    private void EndEditing()
    {
        if (!isEditing) return;
        isEditing = false;
        if (ReferenceEquals(Input.Devices.TextField, Object)) Input.Devices.TextField = null;
        ShowText();
        EndEdit.Invoke(value);
    }

    protected internal override void OnDisabled()
    {
        EndEditing();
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
        if (IsPressedOrRepeated(Key.Backspace) && caret > 0) Remove(PreviousCaretPosition());
        if (IsPressedOrRepeated(Key.Delete) && caret < value.Length)
        {
            int from = caret;
            caret = NextCaretPosition();
            Remove(from);
        }
        if (IsPressedOrRepeated(Key.Left)) MoveCaret(PreviousCaretPosition());
        if (IsPressedOrRepeated(Key.Right)) MoveCaret(NextCaretPosition());
        if (Input.KeyPressed(Key.Home)) MoveCaret(0);
        if (Input.KeyPressed(Key.End)) MoveCaret(value.Length);
        if (caretImage is not null)
            caretImage.Enabled = (Clock.UnscaledTime - blinkStart) % (2 * BlinkSeconds) < BlinkSeconds;
    }

    /// <summary>Returns whether a key was pressed in this frame, or has been held long enough to repeat.</summary>
    private bool IsPressedOrRepeated(Key key)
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
        int newCaret = caret + 1;
        var changed = value.Insert(caret, c.ToString());
        caret = newCaret;
        Value = changed;
    }

    private void Remove(int from)
    {
        var changed = value.Remove(from, caret - from);
        caret = from;
        Value = changed;
        MoveCaret(from);
    }

    /// <summary>Returns the caret position before the current one.</summary>
    /// <remarks>Several characters that are displayed as a single one are skipped together.</remarks>
    private int PreviousCaretPosition()
    {
        int position = 0;
        foreach (int start in System.Globalization.StringInfo.ParseCombiningCharacters(value))
            if (start < caret) position = start;
        return position;
    }

    private int NextCaretPosition() => caret >= value.Length ? value.Length : caret + System.Globalization.StringInfo.GetNextTextElementLength(value, caret);

    private void MoveCaret(int to)
    {
        caret = to;
        blinkStart = Clock.UnscaledTime;
        ShowText();
    }

    // ---- Display ----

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
            if (caretImage is not null) caretImage.Object.SetActive(false);
            text.Rect.AnchoredPosition = text.Rect.AnchoredPosition with { X = 0 };
            return;
        }
        if (IsMissing(caretImage))
        {
            caretImage = Objects.New("Caret", text.Transform, layoutRectangle: true).KeepOutOfCopies().Add<Image>();
            caretImage.ReceivesRays = false;
        }
        caretImage.Object.SetActive(true);
        caretImage.Color = text.Color;
        float caretOffset = text.WidthBefore(caret), width = text.Rect.Size.X;
        float start = text.Alignment.ToFactors().X * Math.Max(0, width - text.WidthBefore(value.Length));
        caretImage.Rect.Set(new(0, 0.5f), new(0, 0.5f), new(start + caretOffset, 0), new(Math.Max(2, text.Size / 12f), text.Size * 1.1f));
        // Scroll a text that is too long, so that the caret stays visible.
        text.Rect.AnchoredPosition = text.Rect.AnchoredPosition with { X = -Math.Max(0, caretOffset - width) };
    }
}
