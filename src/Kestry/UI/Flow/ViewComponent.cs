using Kestry.Patterns.Observer;

namespace Kestry.Flow;

/// <summary>A part of a screen that lives through all that its view lives through. It acts where it overrides.</summary>
public class ViewComponent : SubjectObserver
{
    public View? CurrentView { get; set; }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        CurrentView = null;
    }

    /// <summary>False keeps the flow from carrying the action out.</summary>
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

    // The view's own transition decides when it goes on; a component only hears that one begins.
    public virtual void StartClosingSequence() { }
    public virtual void StartFocusGainingSequence() { }
    public virtual void StartFocusLosingSequence() { }
    public virtual void StartOpeningSequence() { }
}
