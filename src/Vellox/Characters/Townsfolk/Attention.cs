using Kestry.Animations;
using Kestry.Characters;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Trotlings;

/// <summary>Makes an NPC look at the player character while that character is near.</summary>
/// <remarks>
/// While the player character is not near, the NPC looks at its chat partner, if it has one. A sad NPC also looks at
/// the camera, to ask the player for help.
/// </remarks>
public sealed class Attention : Component
{
    // Metres
    private const float NoticeDistance = 4.5f, LoseDistance = 5.5f;
    private const float FaceDistance = 0.5f;                // from the middle of a character to its face
    private const float BrokenObjectHeight = 0.4f;          // from the ground to the middle of a broken object

    private const float MaxAngle = 126;                     // degrees by which an NPC can turn its head
    private const float SadLookTime = 2.2f;                 // seconds until a sad NPC looks at something else

    private static readonly AnimatorParameter s_isSadParameter = new("IsSad");

    [Authored] private Gaze? _gaze = null;

    private Transform? _brokenObject;
    private double? _sadSince;

    /// <summary>What this NPC looks at while the player character is not near, such as another NPC.</summary>
    public Transform? Company { get; set; }
    public bool SeesPlayerCharacter { get; private set; }

    /// <param name="brokenObject">
    /// The object that makes the NPC sad, if it is in the stage. The NPC looks at this object and at the player in
    /// turn.
    /// </param>
    public void SetSad(bool isSad, Transform? brokenObject)
    {
        (_sadSince, _brokenObject) = (isSad ? Clock.Time : null, brokenObject);
        Get<ICharacterAnimator>()?.MainAnimator?.SetBool(s_isSadParameter, isSad);
    }

    protected override void Update()
    {
        if (_gaze == null) return;
        var character = CharacterUtilities.ActiveCharacter?.SceneObject?.Transform;
        float maxDistance = SeesPlayerCharacter ? LoseDistance : NoticeDistance;
        SeesPlayerCharacter = character != null
            && Vector3.Distance(character.Position, Transform.Position) < maxDistance;
        var goal = FindGoal(SeesPlayerCharacter ? character : Company);
        _gaze.Goal = goal is { } point && CanTurnHeadTo(point) ? goal : null;
    }

    private bool CanTurnHeadTo(Vector3 point) =>
        Maths.Angle(Transform.Forward, (point - Transform.Position).WithY(0)) < MaxAngle;

    private Vector3? FindGoal(Transform? companion)
    {
        if (_sadSince is { } start)
        {
            if ((Clock.Time - start) / SadLookTime % 2 >= 1) return Camera.Main?.Transform.Position;
            if (_brokenObject != null) return _brokenObject.Position + new Vector3(0, BrokenObjectHeight, 0);
        }
        return companion != null ? companion.ToWorld(new(0, Gaze.EyeHeight, FaceDistance)) : null;
    }
}
