namespace Engine;

/// <summary>
/// Lets a control sink when it is pressed: its face moves down, and the seat around it stays in place.
/// </summary>
public class SinkingFace : Component
{
    private const string Undyed = "Stone";                  // the colour of a disabled control
    private const float SinkSeconds = 0.06f;

    private Selectable? _control;
    private TaskHandle? _sinking;
    private float _depth;

    [Authored] public virtual LayoutRect? Face { get; set; }
    /// <summary>
    /// The image around the <see cref="Face"/>. Unlike the face, it does not move when the control is pressed. If null,
    /// the image on the same object is used.
    /// </summary>
    [Authored] public virtual Image? Seat { get; set; }
    [Authored] public virtual string Shape { get; set; } = "Button";
    /// <summary>Distance in UI units by which the <see cref="Face"/> moves down when the control is pressed.</summary>
    [Authored] public virtual float Depth { get; set; } = 5;

    /// <summary>
    /// The colour. For example, a "Button" in "Coral" has the sprites "Sprites/Interface/Button/Coral" and
    /// "Sprites/Interface/ButtonSeat/Coral".
    /// </summary>
    [Authored]
    public virtual string Dye
    {
        get;
        set
        {
            field = value;
            if (IsActiveAndEnabled) ApplyDye(value);
        }
    } = "Coral";

    protected internal override void OnEnabled()
    {
        _control = Get<Selectable>();
        if (_control is not null) _control.StateShown += ShowState;
        ApplyDye(_control is null || _control.IsInteractable() ? Dye : Undyed);
    }

    protected internal override void OnDisabled()
    {
        if (_control is not null) _control.StateShown -= ShowState;
        MoveTo(0);
    }

    private void ApplyDye(string dye)
    {
        var path = $"Sprites/Interface/{Shape}/{dye}";
        if (!Resources.Exists(path))
            Log.WarnOnce($"there is no dye \"{path}\"{Files.Hint(path, Path.GetDirectoryName(path)!)}; controls that use it are invisible");
        if (!IsMissing(Face) && Face.Get<Image>() is { } face) face.Sprite = LoadSprite(path);
        if ((IsMissing(Seat) ? Get<Image>() : Seat) is { } seat)
            seat.Sprite = LoadSprite($"Sprites/Interface/{Shape}Seat/{dye}");

        static Sprite? LoadSprite(string path) => Resources.Exists(path) ? Resources.Load<Sprite>(path) : null;
    }

    private void ShowState(SelectionState state)
    {
        ApplyDye(state == SelectionState.Disabled ? Undyed : Dye);
        float to = state == SelectionState.Pressed ? Depth : 0;
        _sinking?.Stop();
        if (to != _depth && Object.ActiveInHierarchy) _sinking = StartTask(Sink(to));
    }

    private IEnumerator Sink(float to)
    {
        while (_depth != to)
        {
            MoveTo(Maths.MoveTowards(_depth, to, Depth * Clock.UnscaledDelta / SinkSeconds));
            yield return null;
        }
    }

    private void MoveTo(float to)
    {
        if (!IsMissing(Face)) Face.AnchoredPosition += new Vector2(0, _depth - to);
        _depth = to;
    }
}
