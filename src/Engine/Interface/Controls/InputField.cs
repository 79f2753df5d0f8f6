namespace Engine;

/// <summary>A single-line text field. The player types into it while it is selected.</summary>
public class InputField : Selectable, IPointerClickHandler, IUpdateSelectedHandler, ISubmitHandler
{
    private const float BlinkSeconds = 0.5f, RepeatDelay = 0.4f, RepeatSeconds = 0.04f;

    private string _value = "";
    private int _caret;
    private Image? _caretImage;
    private double _blinkStart, _nextRepeat;
    private bool _isEditing;

    [Authored] public virtual Text? TextComponent { get; set; }
    /// <summary>Visible while the field is empty.</summary>
    [Authored] public virtual Graphic? Placeholder { get; set; }
    /// <summary>Maximum number of characters, or 0 for no limit.</summary>
    [Authored] public virtual int CharacterLimit { get; set; }
    /// <summary>Called after each change of the text, whether by the player or by code.</summary>
    [Authored] public virtual Listeners<string> Changed { get; set; } = new();
    /// <summary>Called when the player stops editing, even if the text is still the same.</summary>
    [Authored] public virtual Listeners<string> EndEdit { get; set; } = new();

    [Authored] public virtual string Value { get => _value; set => Set(value ?? "", notify: true); }

    public virtual void SetWithoutNotice(string to) => Set(to, notify: false);

    private void Set(string to, bool notify)
    {
        to = to.ReplaceLineEndings(" ");
        if (CharacterLimit > 0 && to.Length > CharacterLimit) to = to[..CharacterLimit];
        if (to == _value) return;
        _value = to;
        _caret = Math.Min(_caret, to.Length);
        ShowText();
        if (notify && IsInScene) Changed.Invoke(_value);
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
        if (_isEditing) EndEditing();
        else BeginEditing();
    }

    /// <summary>
    /// While the player is typing, the left and right arrow keys move the caret, and don't select another control.
    /// </summary>
    public override void OnMove(MoveEvent e)
    {
        if (!_isEditing || e.Direction is MoveDirection.Up or MoveDirection.Down) base.OnMove(e);
    }

    private void BeginEditing()
    {
        if (_isEditing || !IsActiveAndEnabled || !IsInteractable()) return;
        _isEditing = true;
        Input.Devices.TextField = Object;
        _caret = _value.Length;
        _blinkStart = Clock.UnscaledTime;
        ShowText();
    }

    private void EndEditing()
    {
        if (!_isEditing) return;
        _isEditing = false;
        if (ReferenceEquals(Input.Devices.TextField, Object)) Input.Devices.TextField = null;
        ShowText();
        EndEdit.Invoke(_value);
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
        if (!_isEditing) return;
        foreach (char c in Input.TypedText)
            if (!char.IsControl(c)) Insert(c);
        if (IsPressedOrRepeated(Key.Backspace) && _caret > 0) Remove(PreviousCaretPosition());
        if (IsPressedOrRepeated(Key.Delete) && _caret < _value.Length)
        {
            int from = _caret;
            _caret = NextCaretPosition();
            Remove(from);
        }
        if (IsPressedOrRepeated(Key.Left)) MoveCaret(PreviousCaretPosition());
        if (IsPressedOrRepeated(Key.Right)) MoveCaret(NextCaretPosition());
        if (Input.KeyPressed(Key.Home)) MoveCaret(0);
        if (Input.KeyPressed(Key.End)) MoveCaret(_value.Length);
        if (_caretImage is not null)
            _caretImage.Enabled = (Clock.UnscaledTime - _blinkStart) % (2 * BlinkSeconds) < BlinkSeconds;
    }

    /// <summary>Returns whether a key was pressed in this frame, or has been held long enough to repeat.</summary>
    private bool IsPressedOrRepeated(Key key)
    {
        if (Input.KeyPressed(key))
        {
            _nextRepeat = Clock.UnscaledTime + RepeatDelay;
            return true;
        }
        if (!Input.KeyHeld(key) || Clock.UnscaledTime < _nextRepeat) return false;
        _nextRepeat = Clock.UnscaledTime + RepeatSeconds;
        return true;
    }

    private void Insert(char c)
    {
        if (CharacterLimit > 0 && _value.Length >= CharacterLimit) return;
        int newCaret = _caret + 1;
        var changed = _value.Insert(_caret, c.ToString());
        _caret = newCaret;
        Value = changed;
    }

    private void Remove(int from)
    {
        var changed = _value.Remove(from, _caret - from);
        _caret = from;
        Value = changed;
        MoveCaret(from);
    }

    /// <summary>Returns the caret position before the current one.</summary>
    /// <remarks>Several characters that are displayed as a single one are skipped together.</remarks>
    private int PreviousCaretPosition()
    {
        int position = 0;
        foreach (int start in System.Globalization.StringInfo.ParseCombiningCharacters(_value))
            if (start < _caret) position = start;
        return position;
    }

    private int NextCaretPosition()
    {
        if (_caret >= _value.Length) return _value.Length;
        return _caret + System.Globalization.StringInfo.GetNextTextElementLength(_value, _caret);
    }

    private void MoveCaret(int to)
    {
        _caret = to;
        _blinkStart = Clock.UnscaledTime;
        ShowText();
    }

    // ---- Display ----

    private void ShowText()
    {
        if (!HasOwner || IsMissing(TextComponent)) return;
        TextComponent.RichText = false;
        TextComponent.HorizontalOverflow = HorizontalOverflow.Overflow;
        TextComponent.Value = _value;
        if (!IsMissing(Placeholder)) Placeholder.Enabled = _value.Length == 0;
        ShowCaret(TextComponent);
    }

    private void ShowCaret(Text text)
    {
        if (!_isEditing)
        {
            if (_caretImage is not null) _caretImage.Object.SetActive(false);
            text.Rect.AnchoredPosition = text.Rect.AnchoredPosition with { X = 0 };
            return;
        }
        if (IsMissing(_caretImage))
        {
            _caretImage = Objects.New("Caret", text.Transform, layoutRectangle: true).KeepOutOfCopies().Add<Image>();
            _caretImage.ReceivesRays = false;
        }
        _caretImage.Object.SetActive(true);
        _caretImage.Color = text.Color;
        float caretOffset = text.WidthBefore(_caret), width = text.Rect.Size.X;
        float start = text.Alignment.ToFactors().X * Math.Max(0, width - text.WidthBefore(_value.Length));
        var caretSize = new Vector2(Math.Max(2, text.Size / 12f), text.Size * 1.1f);
        _caretImage.Rect.Set(new(0, 0.5f), new(0, 0.5f), new(start + caretOffset, 0), caretSize);
        // Scroll a text that is too long, so that the caret stays visible.
        text.Rect.AnchoredPosition = text.Rect.AnchoredPosition with { X = -Math.Max(0, caretOffset - width) };
    }
}
