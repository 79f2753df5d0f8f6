using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>Looks at the child who comes near, and otherwise at whoever one is talking with.</summary>
public sealed class Attention : Component
{
    private const float Reach = 4.5f, LetsGo = 5.5f;        // metres
    private const float Behind = 126;                       // degrees from which on nobody looks round

    [Authored] private Gaze? _gaze = null;

    /// <summary>Somebody to look at while no child is near.</summary>
    public Transform? Company { get; set; }
    public bool SeesPlayerCharacter { get; private set; }

    protected override void Update()
    {
        if (_gaze == null) return;
        var child = CharacterUtilities.ActiveCharacter?.SceneObject?.Transform;
        SeesPlayerCharacter = child != null && Vector3.Distance(child.Position, Transform.Position) < (SeesPlayerCharacter ? LetsGo : Reach);
        var sight = SeesPlayerCharacter ? child : Company;
        _gaze.Goal = sight != null && Maths.Angle(Transform.Forward, (sight.Position - Transform.Position).WithY(0)) < Behind ? sight : null;
    }
}
