namespace Engine;

/// <summary>Calls its listeners when it is clicked, or submitted by a key.</summary>
public class Button : Selectable, IPointerClickHandler, ISubmitHandler
{
    /// <summary>The whole list may be taken away and put back.</summary>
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
        StartTask(ShowAgain());

        IEnumerator ShowAgain()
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
