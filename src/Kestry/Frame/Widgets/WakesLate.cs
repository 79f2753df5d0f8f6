namespace Kestry.UI;

/// <summary>
/// Lies around a sheet and closes it, but not at once: a double click on the button that brings the sheet falls here with its second half, and whoever
/// made it would see the sheet flash and vanish.
/// </summary>
public sealed class WakesLate : Component
{
    private const float Seconds = 0.8f;

    protected override void OnEnabled()
    {
        if (Get<KUIButton>() is not { } button) return;
        button.Interactable = false;
        StartTask(Wake(button));
    }

    private static IEnumerator Wake(KUIButton button)
    {
        yield return Wait.RealSeconds(Seconds);
        button.Interactable = true;
    }
}
