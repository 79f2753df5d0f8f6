using Kestry.Patterns.Observer;

namespace Kestry.Flow;

/// <summary>A part of a view, which receives the same lifecycle calls as the view.</summary>
/// <remarks>Override those methods that the part needs.</remarks>
public class ViewComponent : SubjectObserver
{
    public View? CurrentView { get; set; }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        CurrentView = null;
    }

    /// <summary>Called before the flow runs an action that was triggered in the view.</summary>
    /// <remarks>Return false to cancel the action.</remarks>
    public virtual bool OnTriggerAction(string? action, Dictionary<string, object?>? parameters) => true;
    public virtual void CloseView(Dictionary<string, object?>? parameters) { }
    public virtual void GainFocus(Dictionary<string, object?>? parameters) { }
    public virtual void HandleAction(string? action, Dictionary<string, object?>? parameters) { }
    public virtual void LoseFocus(Dictionary<string, object?>? parameters) { }
    public virtual void OnFocusGain() { }
    public virtual void OnFocusLost() { }
    public virtual void OnViewClosed() { }
    public virtual void OnViewLoaded(Dictionary<string, object?>? parameters) { }
    public virtual void OnViewOpened() { }
    public virtual void OpenView(Dictionary<string, object?>? parameters) { }
    public virtual void OnViewLoading(Dictionary<string, object?>? parameters) { }

    // Called when a transition of the view starts. A component can't delay the end of the transition.
    public virtual void StartClosingSequence() { }
    public virtual void StartFocusGainingSequence() { }
    public virtual void StartFocusLosingSequence() { }
    public virtual void StartOpeningSequence() { }
}
