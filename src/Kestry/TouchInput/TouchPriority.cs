namespace Kestry.TouchInput;

/// <summary>
/// Determines the order in which a new touch is offered to the objects under it. Among objects of the same priority, the nearest one comes first. Objects that
/// the UI covers are not offered the touch.
/// </summary>
public enum TouchPriority
{
    /// <summary>Controls that must receive a touch before all other objects, such as directional buttons, and dialogs that have to be answered.</summary>
    Critical,
    Interface1, Interface2, Interface3,
    /// <summary>Objects that the player drags to decorate a room, such as furniture or a paintbrush.</summary>
    Interface4,
    /// <summary>Answer buttons of a dialog.</summary>
    Interface5,
    /// <summary>Sliders and scrolling lists in the scene, and touch blockers.</summary>
    Interface6,
    /// <summary>Characters, signs, and small buttons in the scene.</summary>
    High,
    /// <summary>Places to walk to, such as seats.</summary>
    High2,
    /// <summary>Most objects that can be tapped or carried, and lines to trace.</summary>
    Medium,
    /// <summary>
    /// Camera control. Handlers of this and all lower priorities are also offered touches that have turned out to be too long for a tap. See
    /// <see cref="TouchHandler.TapTimeout"/>.
    /// </summary>
    Low,
    Low2,
    /// <summary>The default priority, for example of buttons in the scene. Also used for the ground, where a tap sends the player character.</summary>
    Lowest
}
