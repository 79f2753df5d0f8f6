using Kestry.Core;
using Kestry.Vellox.Cameras;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Trotlings;

namespace Kestry.Vellox.Cutscenes;

/// <summary>
/// Stages a scripted moment, such as a conversation or a find, for the virtual camera on the same object. The player
/// character steps beside its partner. Like actors on a stage, both turn to each other, and half towards the camera.
/// </summary>
public sealed class Staging : Component
{
    /// <summary>Seconds until the characters turn to each other, and the duration of the turn.</summary>
    /// <remarks>They first wait until the player character stands.</remarks>
    private const float SecondsToTurn = 0.5f, TurnSeconds = 0.5f;
    private const float PositionTolerance = 0.25f;          // metres; a character that is this close does not move
    /// <summary>
    /// Metres. The player character stands a little closer to the camera than another character, but behind an object,
    /// because it would hide it.
    /// </summary>
    private const float DepthBesideCharacter = -0.55f, DepthBesideObject = 0.2f;
    /// <summary>
    /// How far the characters turn towards the camera when they look at each other: the tangent of the angle. 0.8 means
    /// about 39°.
    /// </summary>
    private const float CameraTurn = 0.8f;

    /// <summary>Metres between the player character and its partner, so that their long noses do not overlap.</summary>
    [Authored] private float _distance = WanderingNpc.FaceToFace;
    /// <summary>An object beside the partner that the partner speaks about, or null.</summary>
    /// <remarks>The player character stands on the other side.</remarks>
    [Authored] private Transform? _subject = null;
    /// <summary>Whether the partner turns to the player character, or to the subject.</summary>
    /// <remarks>False for objects, and for animals that move by themselves.</remarks>
    [Authored] private bool _turnsPartner = true;
    /// <summary>
    /// Whether the player character then turns from its partner to the player, for example to show what it has found.
    /// </summary>
    [Authored] private bool _facesPlayer = false;
    /// <summary>
    /// The middle between the characters as seen by the camera: metres to the right, up, and forwards.
    /// </summary>
    [Authored] private Vector3 _offset = new(0, -1, 7.7f);

    private TaskHandle? _turns;
    private Vector3 _partnerRotation;                       // before the moment

    /// <summary>The character or object that the player character meets.</summary>
    [Authored] public Transform? Partner { get; set; }

    /// <summary>Begins the moment. The camera has to be active.</summary>
    public void Begin()
    {
        End();
        if (IsMissing(Partner)) return;
        if (CharacterUtilities.ActiveCharacter?.SceneObject?.Transform is not { } character) return;
        if (CharacterUtilities.ActiveNavigator is not { Agent: { } agent } navigator) return;
        var position = FindPosition(character.Position, Partner.Position, agent);
        if (Vector3.Distance(character.Position, position) > PositionTolerance)
            navigator.SetDestination(position, overrideControlLock: true);
        var middle = (position + (_subject ?? Partner).Position) / 2;
        Transform.Position = middle - Vector3.Transform(_offset, Transform.Rotation);
        Camera.Main?.Get<KeepInSight>()?.OtherTargets.AddRange(_subject is null ? [Partner] : [Partner, _subject]);
        _partnerRotation = Partner.Euler;
        _turns = StartTask(Turn(character, Partner));
    }

    /// <summary>Ends the moment. The partner turns back, because otherwise it might block a trail.</summary>
    public void End()
    {
        if (_turns is null) return;
        StopTask(_turns);
        _turns = null;
        if (_turnsPartner && !IsMissing(Partner)) Partner.TurnTo(_partnerRotation, TurnSeconds);
        Camera.Main?.Get<KeepInSight>()?.OtherTargets.Clear();
    }

    protected override void OnDestroyed() => End();

    protected override void Update()
    {
        // The character may have walked into another zone, whose camera has taken over.
        if (_turns is null || CoreServices.Get<ICameraService>() is not { } cameras) return;
        if (Get<VirtualCamera>() is { } camera && cameras.GetActiveVirtualCamera() != camera) cameras.SwitchTo(camera);
    }

    /// <summary>Returns where the player character can stand beside its partner.</summary>
    private Vector3 FindPosition(Vector3 character, Vector3 partner, Navigator agent)
    {
        bool isOnLeft = _subject is null ? character.X < partner.X : partner.X < _subject.Position.X;
        float side = isOnLeft ? -_distance : _distance;
        float depth = _turnsPartner ? DepthBesideCharacter : DepthBesideObject;
        ReadOnlySpan<(float X, float Z)> offsets = [(side, depth), (-side, depth), (side, -depth), (-side, -depth)];
        foreach (var (x, z) in offsets)
            if (agent.FindSpaceAt(partner + new Vector3(x, 0, z), partner, out var position)) return position;
        // There is no space on either side of the partner, for example because it stands in a corner. Use any position
        // that does not overlap the partner.
        return agent.FindSpaceAround(partner, new(side, 0, -depth), out var fallback) ? fallback : character;
    }

    private IEnumerator Turn(Transform character, Transform partner)
    {
        yield return Wait.Seconds(SecondsToTurn);
        yield return Wait.While(static () => CharacterUtilities.ActiveNavigator is { Agent.HasPath: true });
        if (IsMissing(character) || IsMissing(partner)) yield break;
        TurnTowards(character, partner);
        if (_turnsPartner) TurnTowards(partner, _subject ?? character);
        if (!_facesPlayer) yield break;
        yield return Wait.Seconds(TurnSeconds);
        if (!IsMissing(character)) character.TurnTowards(character.Position - Vector3.UnitZ, TurnSeconds);
    }

    private static void TurnTowards(Transform character, Transform other)
    {
        float distance = Vector3.Distance(character.Position, other.Position);
        character.TurnTowards(other.Position - Vector3.UnitZ * distance * CameraTurn, TurnSeconds);
    }
}
