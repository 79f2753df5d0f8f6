using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>Makes an NPC look at the player character while that character is near. At other times, the NPC looks at its chat partner, if it has one.</summary>
public sealed class Attention : Component
{
    private const float NoticeDistance = 4.5f, LoseDistance = 5.5f;     // metres
    private const float MaxAngle = 126;                     // degrees from straight ahead; an NPC does not turn its head to targets beyond this angle

    [Authored] private Gaze? _gaze = null;

    /// <summary>What this NPC looks at while the player character is not near, such as another NPC.</summary>
    public Transform? Company { get; set; }
    public bool SeesPlayerCharacter { get; private set; }

    protected override void Update()
    {
        if (_gaze == null) return;
        var character = CharacterUtilities.ActiveCharacter?.SceneObject?.Transform;
        SeesPlayerCharacter = character != null && Vector3.Distance(character.Position, Transform.Position) < (SeesPlayerCharacter ? LoseDistance : NoticeDistance);
        var target = SeesPlayerCharacter ? character : Company;
        _gaze.Goal = target != null && Maths.Angle(Transform.Forward, (target.Position - Transform.Position).WithY(0)) < MaxAngle ? target : null;
    }
}
