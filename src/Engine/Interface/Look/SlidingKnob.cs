namespace Engine;

/// <summary>The knob of a switch: it lies at the left end of its groove while the toggle is off, and slides to the right one.</summary>
public class SlidingKnob : Component
{
    private const float Seconds = 0.15f;

    private Toggle? toggle;
    private TaskHandle? sliding;
    private float place;

    [Authored] public virtual LayoutRect? Knob { get; set; }
    /// <summary>From an end of the groove to the middle of the knob.</summary>
    [Authored] public virtual float Inset { get; set; } = 23;

    protected internal override void OnEnabled()
    {
        toggle = Get<Toggle>();
        if (toggle is null) return;
        toggle.Changed.Add(Slide);
        MoveTo(toggle.Value ? 1 : 0);
    }

    protected internal override void OnDisabled() => toggle?.Changed.Remove(Slide);

    private void Slide(bool on)
    {
        sliding?.Stop();
        sliding = StartTask(Slide(on ? 1 : 0));
    }

    private IEnumerator Slide(float to)
    {
        while (place != to)
        {
            MoveTo(Maths.MoveTowards(place, to, Clock.UnscaledDelta / Seconds));
            yield return null;
        }
    }

    private void MoveTo(float to)
    {
        place = to;
        if (IsMissing(Knob)) return;
        float eased = to * to * (3 - 2 * to);
        Knob.Set(Knob.AnchorMin with { X = eased }, Knob.AnchorMax with { X = eased }, Knob.AnchoredPosition with { X = Inset * (1 - 2 * eased) }, Knob.SizeDelta);
    }
}
