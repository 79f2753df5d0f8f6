using Kestry.Animations;
using Kestry.Characters;
using Kestry.Core;
using Kestry.Vellox.Characters;

namespace Kestry.Vellox.Stages;

/// <summary>
/// Shows the player character as a spectator of something that happens outside the stage, such as a gift or the flight
/// show.
/// </summary>
/// <remarks>
/// The character watches, laughs and hops for joy, and then looks at the player, as a friend would. If there is no
/// character to show, this object is deactivated, together with what the character would stand on.
/// </remarks>
public sealed class Onlooker : Component
{
    private const float LookDuration = 1.4f;                 // seconds
    /// <summary>
    /// The speed of the character's animations. It is so close to the camera that its movements would flash at normal
    /// speed, which can cause seizures.
    /// </summary>
    private const float Speed = 0.65f;
    private const float HopDuration = 1 / Speed;             // seconds until the character has landed

    private static readonly AnimatorParameter s_hop = new("HappyDanceTrigger");

    /// <summary>ID of a character that never watches, because it performs.</summary>
    [Authored] private string _performer = "";
    /// <summary>
    /// The other spectators. If one of them has the ID of the character as its name, it is hidden, so that the player
    /// does not see the character twice.
    /// </summary>
    [Authored] private Transform? _spectators = null;
    /// <summary>The point at which the character looks when it looks at the player.</summary>
    [Authored] private Transform? _player = null;

    private Handle<SceneObject>? _template;
    private Animator? _body;
    private Gaze? _gaze;
    private float _secondsUntilLook, _lookSecondsLeft;

    /// <summary>What the character watches.</summary>
    [Authored] public Transform? Goal { get; set; }

    protected override void OnWake()
    {
        string id = StageCharacterManager.LastSelectedCharacterId;
        var descriptor = CoreServices.Get<ICharactersService>()?.GetDescriptor(id);
        if (id == _performer || descriptor?.TemplateReference is not { } template)
        {
            Object.SetActive(false);
            return;
        }
        _spectators?.FindBelow(id)?.Object.SetActive(false);
        _template = Content.Load<SceneObject>(template).WhenLoaded(Show);
    }

    /// <summary>Copies only the body, because the other parts of the template are for walking in a stage.</summary>
    private void Show(SceneObject character)
    {
        if (character.Get<ICharacterAnimator>()?.MainAnimator is not { } body) return;
        _body = Objects.Copy(body, Transform);
        _body.Speed = Speed;
        foreach (var part in _body.Object.AllInChildren<Transform>(inactive: true)) part.Object.Layer = Object.Layer;
        _gaze = Object.Add<Gaze>();
        _gaze.SetBody(_body.Transform);
    }

    /// <summary>Hops for joy, and then looks at the player.</summary>
    public void Rejoice()
    {
        _body?.SetTrigger(s_hop);
        LookAtPlayer(HopDuration);
    }

    public void Laugh() => _body?.PlayGesture(IdleGesture.Giggle);

    /// <summary>
    /// Looks at the player for a moment, as if to share the joy or to ask for help, and then watches again.
    /// </summary>
    /// <param name="delay">Seconds until the character looks at the player.</param>
    public void LookAtPlayer(float delay = 0) => (_secondsUntilLook, _lookSecondsLeft) = (delay, LookDuration);

    protected override void Update()
    {
        bool isLooking = _lookSecondsLeft > 0 && (_secondsUntilLook -= Clock.Delta) <= 0;
        if (isLooking) _lookSecondsLeft -= Clock.Delta;
        var goal = isLooking ? _player : Goal;
        _gaze?.Goal = goal.OrNull()?.Position;
    }

    protected override void OnDestroyed() => _template?.Release();
}
