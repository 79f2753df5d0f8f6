namespace Kestry.Vellox.Markers;

/// <summary>An object to which the player can send the active character by tapping a marker or an NPC.</summary>
public interface IApproachTarget
{
    Transform? Goal { get; }

    /// <summary>
    /// The visible part of an object that the character can collect. A touch on any part of it sends the character
    /// here.
    /// </summary>
    /// <remarks>Null for all other objects, which have a collider of a fixed size.</remarks>
    Renderer? Body => null;

    /// <summary>
    /// Called when the player sends the active character here. If the character is already here, the object reacts as
    /// if the character had just arrived.
    /// </summary>
    void BeginApproach() { }

    /// <summary>
    /// Called when the player taps the marker on the screen. Returns true if the tap has activated another character.
    /// </summary>
    /// <remarks>
    /// A marker with the face of an inactive character activates that character and returns true.
    /// Any other marker returns false, and the tap sends the active character to this object.
    /// </remarks>
    bool CallCharacter() => false;
}
