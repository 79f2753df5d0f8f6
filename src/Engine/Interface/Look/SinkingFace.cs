namespace Engine;

/// <summary>
/// The dyed face of a control: it sinks into its seat while the control is pressed, and turns to undyed wool while that sleeps. The dye names the
/// pictures in "Sprites/Interface/SHAPE" and "Sprites/Interface/SHAPESeat".
/// </summary>
public class SinkingFace : Component
{
    private const string Undyed = "Stone";
    private const float Seconds = 0.06f;

    private Selectable? control;
    private TaskHandle? sinking;
    private float depth;

    [Authored] public virtual LayoutRect? Face { get; set; }
    /// <summary>What stays when the face sinks; the picture on the same object when none is named.</summary>
    [Authored] public virtual Image? Seat { get; set; }
    [Authored] public virtual string Shape { get; set; } = "Button";
    [Authored] public virtual float Depth { get; set; } = 5;

    [Authored] public virtual string Dye
    {
        get;
        set
        {
            field = value;
            if (IsActiveAndEnabled) Paint(value);
        }
    } = "Coral";

    protected internal override void OnEnabled()
    {
        control = Get<Selectable>();
        if (control is not null) control.StateShown += Follow;
        Paint(control is null || control.IsInteractable() ? Dye : Undyed);
    }

    protected internal override void OnDisabled()
    {
        if (control is not null) control.StateShown -= Follow;
        MoveTo(0);
    }

    private void Paint(string dye)
    {
        var path = $"Sprites/Interface/{Shape}/{dye}";
        if (!Resources.Exists(path)) Log.WarnOnce($"there is no dye \"{path}\"{Files.Hint(path, Path.GetDirectoryName(path)!)}; what wears it cannot be seen");
        if (!IsMissing(Face) && Face.Get<Image>() is { } face) face.Sprite = Find(path);
        if ((IsMissing(Seat) ? Get<Image>() : Seat) is { } seat) seat.Sprite = Find($"Sprites/Interface/{Shape}Seat/{dye}");

        static Sprite? Find(string path) => Resources.Exists(path) ? Resources.Load<Sprite>(path) : null;
    }

    private void Follow(SelectionState state)
    {
        Paint(state == SelectionState.Disabled ? Undyed : Dye);
        float to = state == SelectionState.Pressed ? Depth : 0;
        sinking?.Stop();
        if (to != depth && Object.ActiveInHierarchy) sinking = StartTask(Sink(to));
    }

    private IEnumerator Sink(float to)
    {
        while (depth != to)
        {
            MoveTo(Maths.MoveTowards(depth, to, Depth * Clock.UnscaledDelta / Seconds));
            yield return null;
        }
    }

    private void MoveTo(float to)
    {
        if (!IsMissing(Face)) Face.AnchoredPosition += new Vector2(0, depth - to);
        depth = to;
    }
}
