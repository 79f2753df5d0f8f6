namespace Kestry.TouchInput;

/// <summary>
/// Determines the order in which a new touch is offered to the objects under it. If several have the same priority, the
/// nearest one comes first.
/// </summary>
/// <remarks>Objects that are covered by the UI don't receive touches, whatever their priority is.</remarks>
public enum TouchPriority
{
    /// <summary>
    /// Controls that must receive a touch before all other objects, such as directional buttons, and dialogs that have
    /// to be answered.
    /// </summary>
    Critical,
    Interface1, Interface2, Interface3,
    /// <summary>
    /// The priority of objects that the player drags to decorate a room, such as furniture or a paintbrush.
    /// </summary>
    Interface4,
    /// <summary>The priority of the answer buttons of a dialog.</summary>
    Interface5,
    /// <summary>The priority of sliders and scrolling lists in the scene, and of touch blockers.</summary>
    Interface6,
    /// <summary>The priority of characters, signs, and small buttons in the scene.</summary>
    High,
    /// <summary>The priority of places to walk to, such as seats.</summary>
    High2,
    /// <summary>The priority of most objects that can be tapped or carried, and of lines to trace.</summary>
    Medium,
    /// <summary>
    /// The priority of the camera control. If an object loses a touch, the touch is offered again, but only to handlers
    /// of this and all lower priorities. See <see cref="TouchHandler.Keeps"/>.
    /// </summary>
    Low,
    Low2,
    /// <summary>
    /// The default priority, for example of buttons in the scene. Also used for the ground: a tap on it sends the
    /// player character to that place.
    /// </summary>
    Lowest
}
