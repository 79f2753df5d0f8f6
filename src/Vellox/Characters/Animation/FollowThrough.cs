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

    private static readonly AnimatorParameter walkParameter = new("RunSpeed");
    // The hooves slide in these animations, or don't stand on the ground.
    private static readonly string[] slidingStates = ["SitDown", "Sit", "GetUp", "HoofBrake"];

    /// <summary>The animated model.</summary>
    [Authored] private Animator? _body = null;

    /// <summary>True for a character that does not walk, but is carried by the player. Its legs dangle.</summary>
    [Authored] private bool _isCarried = false;

    private readonly List<LooseBone> looseBones = [];
    private readonly List<Leg> legs = [];
    private Transform? hips;
    private Vector3 lastPosition, lastForward, animatedHips, shownHips;
    private float dip;                                      // metres by which the hips are lower than in the animation
    private float secondsSinceWalk;
    private int stateHash;
    private bool canPlant, isInView;

    /// <summary>Characters that the camera does not show are skipped. In a town, these are most of them.</summary>
    private bool IsInView => Camera.Main?.WorldToViewport(Transform.Position) is not { } position
        || position is { X: > -ViewMargin and < 1 + ViewMargin, Y: > -ViewMargin and < 1 + ViewMargin, Z: > 0 };

    protected override void OnStart()
    {
        if (_body == null) return;
        var body = _body.Transform;
        foreach (var side in (string[])["L", "R"])
            if (body.FindBelow("ear." + side) is { } ear)
                looseBones.Add(new(ear, new(MathF.CopySign(0.25f, ear.LocalPosition.X), 0, 0)));
        if (body.FindBelow("tail") is { } tail) looseBones.Add(new(tail, new(0, 0, -0.25f)));
        // Diagonal pairs step together, as in a trot.
        AddLeg("arm.L", "hoof.L", pair: 0);
        AddLeg("leg.R", "heel.R", pair: 0);
        AddLeg("arm.R", "hoof.R", pair: 1);
        AddLeg("leg.L", "heel.L", pair: 1);
        hips = body.FindBelow("hips");

        void AddLeg(string upper, string lower, int pair)
        {
            if (body.FindBelow(upper) is not { } thigh || thigh.Find(lower) is not { } shin) return;
            if (_isCarried) looseBones.Add(new(thigh, new(0, -0.3f, 0)));
            else legs.Add(new(thigh, shin, body.ToLocal(shin.Position).Y, pair));
        }
    }

    /// <summary>Runs after the animation, because it changes the animated pose.</summary>
    protected override void LateUpdate()
    {
        float delta = Math.Min(Clock.Delta, MaxDelta);
        if (delta <= 0 || _body == null) return;
        bool wasSkipped = !isInView;
        isInView = IsInView;
        if (!isInView) return;
        var (position, forward) = (Transform.Position, Transform.Forward);
        var movement = (position - lastPosition).WithY(0);
        float sine = lastForward.Z * forward.X - lastForward.X * forward.Z;
        float turn = MathF.Atan2(sine, Vector3.Dot(lastForward, forward));
        (lastPosition, lastForward) = (position, forward);
        bool isPlaced = wasSkipped || movement.Length() > MaxJump;
        if (isPlaced) (movement, turn) = (Vector3.Zero, 0);
        bool isWalking = _body.GetFloat(walkParameter) > 0.01f;
        secondsSinceWalk = isWalking ? 0 : secondsSinceWalk + delta;
        if (legs.Count > 0 && hips is not null)
            MoveLegs(hips, new()
            {
                Position = position,
                Movement = movement,
                TurnSpeed = turn / delta,
                Delta = delta,
                IsPlaced = isPlaced,
                IsWalking = isWalking,
                IsStanding = secondsSinceWalk > SecondsToStand,
                CanPlant = CanPlantHooves(_body)
            });
        foreach (var bone in looseBones) bone.Swing(delta, isPlaced);
    }

    private bool CanPlantHooves(Animator body)
    {
        var state = body.InTransition(0) ? body.Next(0) : body.Current(0);
        if (state.PathHash == stateHash) return canPlant;
        (stateHash, canPlant) = (state.PathHash, true);
        foreach (var name in slidingStates) canPlant &= !state.Is(name);
        return canPlant;
    }

    private void MoveLegs(Transform hips, in Motion motion)
    {
        if (hips.LocalPosition != shownHips) animatedHips = hips.LocalPosition;
        hips.LocalPosition = animatedHips - new Vector3(0, dip, 0);
        shownHips = hips.LocalPosition;
        float missing = -dip;
        foreach (var leg in legs) missing = Math.Max(missing, leg.Move(motion, dip, legs));
        dip = Maths.Lerp(dip, Math.Clamp(dip + missing, 0, MaxDip), 1 - MathF.Exp(-20 * motion.Delta));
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

        private AnimatedRotation rotation;
        // Of the end: offset from its animated position, and velocity in the world.
        private Vector3 lastGoal, offset, velocity;

        public void Swing(float delta, bool isPlaced)
        {
            rotation.Restore(bone);
            var goal = bone.ToWorld(end);
            var goalVelocity = (goal - lastGoal) / delta;
            if (isPlaced || lastGoal == default) (offset, velocity, goalVelocity) = (default, default, default);
            lastGoal = goal;
            velocity -= (offset * Frequency * Frequency + (velocity - goalVelocity) * (2 * Damping * Frequency)) * delta;
            offset += (velocity - goalVelocity) * delta;
            var direction = goal - bone.Position;
            bone.Rotation = Quaternion.Normalize(Limit(Maths.FromTo(direction, direction + offset)) * bone.Rotation);
            rotation.Keep(bone);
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

        private AnimatedRotation thighRotation, shinRotation;
        // From the animated position of the hoof to the real one, and the animated position in the last frame.
        private Vector3 offset, lastAnimated;
        private Vector3 stepStart;                          // where the hoof stood before the current step
        private float progress = 1;                         // of the current step, from 0 to 1
        private bool isInAir;

        /// <summary>
        /// Moves the leg, and returns how many metres it is too short to reach the ground, or a negative number if it
        /// is bent.
        /// </summary>
        /// <param name="dip">Metres by which the hips, and so the whole leg, are lower than in the animation.</param>
        public float Move(in Motion motion, float dip, List<Leg> legs)
        {
            thighRotation.Restore(thigh);
            shinRotation.Restore(shin);
            var animated = shin.ToWorld(new(0, -shinLength, 0)) + new Vector3(0, dip, 0);
            var turnVelocity = motion.TurnVelocity(animated);
            float turnSpeed = turnVelocity.Length(), height = 0;
            isInAir = animated.Y - motion.Position.Y > SoleHeight;
            if (motion.IsPlaced) (offset, progress) = (default, 1);
            else if (!motion.CanPlant) (offset, progress) = (offset * MathF.Exp(-14 * motion.Delta), 1);
            else if (progress < 1) height = Step(animated, turnVelocity, turnSpeed, motion.Delta);
            else if (isInAir)
            {
                // The hoof lands ahead of its position in the animation, so that it is below the body in the middle of
                // its time on the ground.
                float timeOnGround = StrideLength * motion.Delta / Math.Max(motion.Movement.Length(), 1e-3f);
                var landing = Shorten(turnVelocity * (timeOnGround / 2));
                offset = Vector3.Lerp(offset, landing, 1 - MathF.Exp(-14 * motion.Delta));
            }
            else
            {
                // A standing character can move a hoof over the ground on purpose, for example to dig. Only the turn of
                // its body must not move the hoof.
                var animatedMovement = (animated - lastAnimated).WithY(0) - (motion.IsWalking ? default : motion.Movement);
                bool isOnlyTurning = motion.IsStanding || motion.IsOnSpot;
                offset -= isOnlyTurning ? turnVelocity * motion.Delta : animatedMovement;
                float restLimit = turnSpeed > 0.05f ? MaxTwist : MaxRest;
                float limit = motion.IsWalking ? MaxStride : restLimit;
                if (offset.Length() > limit && Vector3.Dot(offset, turnVelocity) <= 0 && !IsOtherPairRising(legs))
                    (stepStart, progress) = (animated + offset, 0);
            }
            lastAnimated = animated;
            offset = Shorten(offset);
            float missing = Reach(animated + offset + new Vector3(0, height, 0));
            thighRotation.Keep(thigh);
            shinRotation.Keep(shin);
            return isInAir || height > 0 || !motion.CanPlant ? -dip : missing;
        }

        /// <summary>Continues a step to the point where the hoof has to stand if the body keeps turning.</summary>
        /// <remarks>Returns the height of the hoof.</remarks>
        private float Step(Vector3 animated, Vector3 turnVelocity, float turnSpeed, float delta)
        {
            float duration = Math.Clamp(2 * MaxTwist / Math.Max(turnSpeed, 1e-3f), MinStepTime, MaxStepTime);
            progress = Math.Min(1, progress + delta / duration);
            var landing = animated + Shorten(turnVelocity * (duration * (1.5f - progress)));
            offset = (Vector3.Lerp(stepStart, landing, progress * progress * (3 - 2 * progress)) - animated).WithY(0);
            return StepHeight * MathF.Sin(MathF.PI * progress);
        }

        private bool IsOtherPairRising(List<Leg> legs)
        {
            foreach (var other in legs)
                if (other.Pair != pair && (other.isInAir || other.progress < StepOverlap)) return true;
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
