namespace Engine;

/// <summary>Calls its listeners when it is clicked, or when Enter is pressed while it is selected.</summary>
public class Button : Selectable, IPointerClickHandler, ISubmitHandler
{
    /// <summary>Called on each click.</summary>
    /// <remarks>To suspend all listeners for a while, replace the list and restore it later.</remarks>
    [Authored] public virtual Listeners Click { get; set; } = new();

    public virtual void OnPointerClick(PointerEvent e)
    {
        if (e.Button == PointerButton.Left) Press();
    }

    public virtual void OnSubmit(EventData e)
    {
        Press();
        if (!IsActiveAndEnabled || !IsInteractable()) return;
        Show(SelectionState.Pressed);
        StartTask(ResetState());

        IEnumerator ResetState()
        {
            yield return Wait.UnscaledSeconds(Colors.FadeDuration);
            Show();
        }
    }

    private void Press()
    {
        if (IsActiveAndEnabled && IsInteractable()) Click.Invoke();
    }
}
