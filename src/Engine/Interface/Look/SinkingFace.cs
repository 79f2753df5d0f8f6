namespace Engine;

/// <summary>
/// Lets a control sink when it is pressed. The control consists of two images: the face moves down, and the seat around it stays in place. While the control is
/// disabled, both have the colour of undyed wool. The face shows the sprite "Sprites/Interface/SHAPE/DYE", and the seat shows
/// "Sprites/Interface/SHAPESeat/DYE". SHAPE and DYE stand for the values of <see cref="Shape"/> and <see cref="Dye"/>.
/// </summary>
public class SinkingFace : Component
{
    private const string Undyed = "Stone";
    private const float SinkSeconds = 0.06f;

    private Selectable? control;
    private TaskHandle? sinking;
    private float depth;

    [Authored] public virtual LayoutRect? Face { get; set; }
    /// <summary>
    /// The image around the <see cref="Face"/> of a control, such as a button. When the control is pressed, its face sinks, but this image stays in place. If
    /// null, the image on the same object is used.
    /// </summary>
    [Authored] public virtual Image? Seat { get; set; }
    [Authored] public virtual string Shape { get; set; } = "Button";
    [Authored] public virtual float Depth { get; set; } = 5;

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
        control = Get<Selectable>();
        if (control is not null) control.StateShown += ShowState;
        ApplyDye(control is null || control.IsInteractable() ? Dye : Undyed);
    }

    protected internal override void OnDisabled()
    {
        if (control is not null) control.StateShown -= ShowState;
        MoveTo(0);
    }

    private void ApplyDye(string dye)
    {
        var path = $"Sprites/Interface/{Shape}/{dye}";
        if (!Resources.Exists(path)) Log.WarnOnce($"there is no dye \"{path}\"{Files.Hint(path, Path.GetDirectoryName(path)!)}; controls that use it are invisible");
        if (!IsMissing(Face) && Face.Get<Image>() is { } face) face.Sprite = LoadSprite(path);
        if ((IsMissing(Seat) ? Get<Image>() : Seat) is { } seat) seat.Sprite = LoadSprite($"Sprites/Interface/{Shape}Seat/{dye}");

        static Sprite? LoadSprite(string path) => Resources.Exists(path) ? Resources.Load<Sprite>(path) : null;
    }

    private void ShowState(SelectionState state)
    {
        ApplyDye(state == SelectionState.Disabled ? Undyed : Dye);
        float to = state == SelectionState.Pressed ? Depth : 0;
        sinking?.Stop();
        if (to != depth && Object.ActiveInHierarchy) sinking = StartTask(Sink(to));
    }

    private IEnumerator Sink(float to)
    {
        while (depth != to)
        {
            MoveTo(Maths.MoveTowards(depth, to, Depth * Clock.UnscaledDelta / SinkSeconds));
            yield return null;
        }
    }

    private void MoveTo(float to)
    {
        if (!IsMissing(Face)) Face.AnchoredPosition += new Vector2(0, depth - to);
        depth = to;
    }
}
