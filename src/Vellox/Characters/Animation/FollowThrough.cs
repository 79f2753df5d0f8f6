using Kestry.Animations;

namespace Kestry.Vellox.Characters;

/// <summary>
/// Lets the parts of a body react to its movement, in addition to the animation: the hooves stay where they are while
/// the body turns, then step to follow it. Ears and tail swing.
/// </summary>
public sealed class FollowThrough : Component
{
    // Seconds
    private const float MaxDelta = 1 / 20f;                 // the springs become unstable in longer frames
    /// <summary>After a walk, until the animation has moved all hooves to where they are while standing.</summary>
    private const float SecondsToStand = 0.25f;

    // Metres
    private const float MaxJump = 0.5f;                     // a body that moves farther in a frame was placed there
    private const float MaxDip = 0.05f;                     // by which the hips sink when the legs are spread

    /// <summary>Size of the area around the screen in which characters still move, as a fraction of it.</summary>
    private const float ViewMargin = 0.3f;

    private static readonly AnimatorParameter s_walkParameter = new("RunSpeed");
    // The hooves slide in these animations, or don't stand on the ground.
    private static readonly string[] s_slidingStates = ["SitDown", "Sit", "GetUp", "HoofBrake"];

    /// <summary>The animated model.</summary>
    [Authored] private Animator? _body = null;

    /// <summary>True for a character that does not walk, but is carried by the player. Its legs dangle.</summary>
    [Authored] private bool _isCarried = false;

    private readonly List<LooseBone> _looseBones = [];
    private readonly List<Leg> _legs = [];
    private Transform? _hips;
    private Vector3 _lastPosition, _lastForward, _animatedHips, _shownHips;
    private float _dip;                                     // metres by which the hips are lower than in the animation
    private float _secondsSinceWalk;
    private int _stateHash;
    private bool _canPlant, _isInView;

    /// <summary>Characters that the camera does not show are skipped. In a town, these are most of them.</summary>
    private bool IsInView => Camera.Main?.WorldToViewport(Transform.Position) is not { } position
        || position is { X: > -ViewMargin and < 1 + ViewMargin, Y: > -ViewMargin and < 1 + ViewMargin, Z: > 0 };

    protected override void OnStart()
    {
        if (_body == null) return;
        var body = _body.Transform;
        foreach (var side in (string[])["L", "R"])
            if (body.FindBelow("ear." + side) is { } ear)
                _looseBones.Add(new(ear, new(MathF.CopySign(0.25f, ear.LocalPosition.X), 0, 0)));
        if (body.FindBelow("tail") is { } tail) _looseBones.Add(new(tail, new(0, 0, -0.25f)));
        // Diagonal pairs step together, as in a trot.
        AddLeg("arm.L", "hoof.L", pair: 0);
        AddLeg("leg.R", "heel.R", pair: 0);
        AddLeg("arm.R", "hoof.R", pair: 1);
        AddLeg("leg.L", "heel.L", pair: 1);
        _hips = body.FindBelow("hips");

        void AddLeg(string upper, string lower, int pair)
        {
            if (body.FindBelow(upper) is not { } thigh || thigh.Find(lower) is not { } shin) return;
            if (_isCarried) _looseBones.Add(new(thigh, new(0, -0.3f, 0)));
            else _legs.Add(new(thigh, shin, body.ToLocal(shin.Position).Y, pair));
        }
    }

    /// <summary>Runs after the animation, because it changes the animated pose.</summary>
    protected override void LateUpdate()
    {
        float delta = Math.Min(Clock.Delta, MaxDelta);
        if (delta <= 0 || _body == null) return;
        bool wasSkipped = !_isInView;
        _isInView = IsInView;
        if (!_isInView) return;
        var (position, forward) = (Transform.Position, Transform.Forward);
        var movement = (position - _lastPosition).WithY(0);
        float sine = _lastForward.Z * forward.X - _lastForward.X * forward.Z;
        float turn = MathF.Atan2(sine, Vector3.Dot(_lastForward, forward));
        (_lastPosition, _lastForward) = (position, forward);
        bool isPlaced = wasSkipped || movement.Length() > MaxJump;
        if (isPlaced) (movement, turn) = (Vector3.Zero, 0);
        bool isWalking = _body.GetFloat(s_walkParameter) > 0.01f;
        _secondsSinceWalk = isWalking ? 0 : _secondsSinceWalk + delta;
        if (_legs.Count > 0 && _hips is not null)
            MoveLegs(_hips, new()
            {
                Position = position,
                Movement = movement,
                TurnSpeed = turn / delta,
                Delta = delta,
                IsPlaced = isPlaced,
                IsWalking = isWalking,
                IsStanding = _secondsSinceWalk > SecondsToStand,
                CanPlant = CanPlantHooves(_body)
            });
        foreach (var bone in _looseBones) bone.Swing(delta, isPlaced);
    }

    private bool CanPlantHooves(Animator body)
    {
        var state = body.InTransition(0) ? body.Next(0) : body.Current(0);
        if (state.PathHash == _stateHash) return _canPlant;
        (_stateHash, _canPlant) = (state.PathHash, true);
        foreach (var name in s_slidingStates) _canPlant &= !state.Is(name);
        return _canPlant;
    }

    private void MoveLegs(Transform hips, in Motion motion)
    {
        if (hips.LocalPosition != _shownHips) _animatedHips = hips.LocalPosition;
        hips.LocalPosition = _animatedHips - new Vector3(0, _dip, 0);
        _shownHips = hips.LocalPosition;
        float missing = -_dip;
        foreach (var leg in _legs) missing = Math.Max(missing, leg.Move(motion, _dip, _legs));
        _dip = Maths.Lerp(_dip, Math.Clamp(_dip + missing, 0, MaxDip), 1 - MathF.Exp(-20 * motion.Delta));
    }

    /// <summary>How the character has moved in the current frame.</summary>
    private readonly struct Motion
    {
        public required Vector3 Position { get; init; }
        /// <summary>Metres since the last frame, on the ground.</summary>
        public required Vector3 Movement { get; init; }
        /// <summary>Radians per second, clockwise.</summary>
        public required float TurnSpeed { get; init; }
        public required float Delta { get; init; }
        /// <summary>True if the character has not walked to its position, but was placed there.</summary>
        public required bool IsPlaced { get; init; }
        public required bool IsWalking { get; init; }
        /// <summary>False while the character walks, and until the animation of its last step has ended.</summary>
        public required bool IsStanding { get; init; }
        public required bool CanPlant { get; init; }

        /// <summary>True if the character makes steps, but does not move, for example because it is blocked.</summary>
        public bool IsOnSpot => IsWalking && Movement.Length() < 0.05f * Delta;

        /// <summary>Returns the velocity that a point on the body has because the body turns.</summary>
        public Vector3 TurnVelocity(Vector3 point) =>
            new Vector3(point.Z - Position.Z, 0, Position.X - point.X) * TurnSpeed;
    }

    /// <summary>A bone on a spring.</summary>
    /// <param name="end">A point on the bone that swings, relative to the bone.</param>
    private sealed class LooseBone(Transform bone, Vector3 end)
    {
        private const float Frequency = 15;                 // radians per second
        private const float Damping = 0.28f;                // 1 for a spring that does not swing at all
        private const float MaxAngle = 38;                  // degrees

        private AnimatedRotation _rotation;
        // Of the end: offset from its animated position, and velocity in the world.
        private Vector3 _lastGoal, _offset, _velocity;

        public void Swing(float delta, bool isPlaced)
        {
            _rotation.Restore(bone);
            var goal = bone.ToWorld(end);
            var goalVelocity = (goal - _lastGoal) / delta;
            if (isPlaced || _lastGoal == default) (_offset, _velocity, goalVelocity) = (default, default, default);
            _lastGoal = goal;
            var pull = _offset * Frequency * Frequency;
            var friction = (_velocity - goalVelocity) * (2 * Damping * Frequency);
            _velocity -= (pull + friction) * delta;
            _offset += (_velocity - goalVelocity) * delta;
            var direction = goal - bone.Position;
            bone.Rotation = Quaternion.Normalize(Limit(Maths.FromTo(direction, direction + _offset)) * bone.Rotation);
            _rotation.Keep(bone);
        }

        private static Quaternion Limit(Quaternion swing)
        {
            float angle = 2 * MathF.Acos(Math.Clamp(swing.W, -1, 1)) * Maths.ToDegrees;
            return angle <= MaxAngle ? swing : Quaternion.Slerp(Quaternion.Identity, swing, MaxAngle / angle);
        }
    }

    /// <summary>
    /// A leg whose hoof stays where it stands on the ground, until the animation lifts it or the body has turned too
    /// far away.
    /// </summary>
    private sealed class Leg(Transform thigh, Transform shin, float shinLength, int pair)
    {
        // Metres
        private const float SoleHeight = 0.015f;            // an animated hoof below this height stands on the ground
        private const float MaxOffset = 0.12f;              // between the hoof and its animated position
        /// <summary>
        /// Distance between a standing hoof and its animated position at which the hoof makes a step of its own: while
        /// the character walks, turns, or stands still.
        /// </summary>
        private const float MaxStride = 0.09f, MaxTwist = 0.05f, MaxRest = 0.025f;
        private const float StepHeight = 0.05f;
        private const float StrideLength = 0.33f;           // that the body moves while a hoof is on the ground

        private const float MinStepTime = 0.08f, MaxStepTime = 0.16f; // seconds
        private const float StepOverlap = 0.6f;             // progress of a step at which the other pair can begin

        private AnimatedRotation _thighRotation, _shinRotation;
        // From the animated position of the hoof to the real one, and the animated position in the last frame.
        private Vector3 _offset, _lastAnimated;
        private Vector3 _stepStart;                         // where the hoof stood before the current step
        private float _progress = 1;                        // of the current step, from 0 to 1
        private bool _isInAir;

        /// <summary>
        /// Moves the leg, and returns how many metres it is too short to reach the ground, or a negative number if it
        /// is bent.
        /// </summary>
        /// <param name="dip">Metres by which the hips, and so the whole leg, are lower than in the animation.</param>
        public float Move(in Motion motion, float dip, List<Leg> legs)
        {
            _thighRotation.Restore(thigh);
            _shinRotation.Restore(shin);
            var animated = shin.ToWorld(new(0, -shinLength, 0)) + new Vector3(0, dip, 0);
            var turnVelocity = motion.TurnVelocity(animated);
            float turnSpeed = turnVelocity.Length(), height = 0;
            _isInAir = animated.Y - motion.Position.Y > SoleHeight;
            if (motion.IsPlaced) (_offset, _progress) = (default, 1);
            else if (!motion.CanPlant) (_offset, _progress) = (_offset * MathF.Exp(-14 * motion.Delta), 1);
            else if (_progress < 1) height = Step(animated, turnVelocity, turnSpeed, motion.Delta);
            else if (_isInAir)
            {
                // The hoof lands ahead of its position in the animation, so that it is below the body in the middle of
                // its time on the ground.
                float timeOnGround = StrideLength * motion.Delta / Math.Max(motion.Movement.Length(), 1e-3f);
                var landing = Shorten(turnVelocity * (timeOnGround / 2));
                _offset = Vector3.Lerp(_offset, landing, 1 - MathF.Exp(-14 * motion.Delta));
            }
            else
            {
                // A standing character can move a hoof over the ground on purpose, for example to dig. Only the turn of
                // its body must not move the hoof.
                var bodyMovement = motion.IsWalking ? default : motion.Movement;
                var animatedMovement = (animated - _lastAnimated).WithY(0) - bodyMovement;
                bool isOnlyTurning = motion.IsStanding || motion.IsOnSpot;
                _offset -= isOnlyTurning ? turnVelocity * motion.Delta : animatedMovement;
                float restLimit = turnSpeed > 0.05f ? MaxTwist : MaxRest;
                float limit = motion.IsWalking ? MaxStride : restLimit;
                if (_offset.Length() > limit && Vector3.Dot(_offset, turnVelocity) <= 0 && !IsOtherPairRising(legs))
                    (_stepStart, _progress) = (animated + _offset, 0);
            }
            _lastAnimated = animated;
            _offset = Shorten(_offset);
            float missing = Reach(animated + _offset + new Vector3(0, height, 0));
            _thighRotation.Keep(thigh);
            _shinRotation.Keep(shin);
            return _isInAir || height > 0 || !motion.CanPlant ? -dip : missing;
        }

        /// <summary>Continues a step to the point where the hoof has to stand if the body keeps turning.</summary>
        /// <remarks>Returns the height of the hoof.</remarks>
        private float Step(Vector3 animated, Vector3 turnVelocity, float turnSpeed, float delta)
        {
            float duration = Math.Clamp(2 * MaxTwist / Math.Max(turnSpeed, 1e-3f), MinStepTime, MaxStepTime);
            _progress = Math.Min(1, _progress + delta / duration);
            var landing = animated + Shorten(turnVelocity * (duration * (1.5f - _progress)));
            float smoothProgress = _progress * _progress * (3 - 2 * _progress);
            _offset = (Vector3.Lerp(_stepStart, landing, smoothProgress) - animated).WithY(0);
            return StepHeight * MathF.Sin(MathF.PI * _progress);
        }

        private bool IsOtherPairRising(List<Leg> legs)
        {
            foreach (var other in legs)
                if (other.Pair != pair && (other._isInAir || other._progress < StepOverlap)) return true;
            return false;
        }

        private int Pair => pair;

        private static Vector3 Shorten(Vector3 offset) =>
            offset.Length() is > MaxOffset and var length ? offset * (MaxOffset / length) : offset;

        /// <summary>Bends the knee and turns the leg, so that the hoof reaches a point.</summary>
        /// <remarks>Returns how many metres the leg is too short, negative if it is bent.</remarks>
        private float Reach(Vector3 target)
        {
            Vector3 hip = thigh.Position, knee = shin.Position, sole = shin.ToWorld(new(0, -shinLength, 0));
            float upper = Vector3.Distance(hip, knee);
            float lower = Vector3.Distance(knee, sole);
            float distance = Vector3.Distance(hip, target);
            float missing = distance - upper - lower;
            if (Vector3.DistanceSquared(sole, target) < 1e-6f) return missing;
            float bend = Bend(upper, lower, distance) - Bend(upper, lower, Vector3.Distance(hip, sole));
            shin.LocalRotation *= Maths.Rotation(bend, Vector3.UnitX);
            var bentSole = shin.ToWorld(new(0, -shinLength, 0));
            thigh.Rotation = Quaternion.Normalize(Maths.FromTo(bentSole - hip, target - hip) * thigh.Rotation);
            return missing;
        }

        /// <summary>
        /// Returns the angle of the knee in degrees, 0 for a straight leg, at a given distance between hoof and hip.
        /// </summary>
        private static float Bend(float upper, float lower, float distance)
        {
            float cosine = (upper * upper + lower * lower - distance * distance) / (2 * upper * lower);
            return 180 - MathF.Acos(Math.Clamp(cosine, -1, 1)) * Maths.ToDegrees;
        }
    }
}
