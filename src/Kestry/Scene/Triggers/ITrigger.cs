namespace Kestry.Triggers;

/// <summary>Raises events when something happens to an object. Handlers can be authored or added by code.</summary>
public interface ITrigger
{
    bool IsEnabled { set; }
}

public interface IAxisTrigger : ITrigger;
public interface ICancellationTrigger : ITrigger;
public interface IIntersectionTrigger : ITrigger;
public interface IPeriodicTrigger : ITrigger;
public interface IPointerTrigger : ITrigger;
public interface ISelectionTrigger : ITrigger;
public interface ISubmissionTrigger : ITrigger;
public interface IJointTrigger;

[Flags]
public enum PointerTriggerEventFlags
{
    None = 0,
    Clicked = 2,
    DragDetected = 4,
    DragEnded = 8,
    DragMoved = 16,
    DragStarted = 32,
    Dropped = 64,
    Entered = 128,
    Exited = 256,
    Pressed = 512,
    Released = 1024,
    Scrolled = 2048
}

[Flags]
public enum SelectionTriggerEventFlags { None = 0, Deselected = 2, Selected = 4, Supplanted = 8, Updated = 16 }

[Flags]
public enum IntersectionTriggerEventFlags { None = 0, Entered = 2, Exited = 4, Updated = 8 }
