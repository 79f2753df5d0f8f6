namespace Kestry.Vellox.Markers;

/// <summary>Has signs, or somebody who asks for something: where the child is welcome.</summary>
public interface IApproachTarget
{
    Transform? Goal { get; }

    /// <summary>The child follows the invitation. Whoever stands there already has come.</summary>
    void BeginApproach() { }

    /// <summary>The sign shows a friend's face, and a tap on it calls that friend. False while there is nobody to be called.</summary>
    bool CallCharacter() => false;
}
