using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Skills
{
    /// <summary>The start of a critter rescue.</summary>
    /// <remarks>The guide waits here, and calls a few times before it runs ahead.</remarks>
    public sealed class CritterRescueStartPoint : SkillStartPoint
    {
        public const float SkillStartTime = 3.5f;

        /// <summary>The point that the camera of the cutscene looks at.</summary>
        [Authored] private Transform? _lookAtObject = null;

        /// <summary>Raised when the guide should dance during the introduction.</summary>
        public event Action? CritterIntroDanceActivated;

        public SceneObject? HotSpotGameObject => NPCSpot?.Object;
        /// <summary>The point that the camera of the cutscene looks at, not the position of the camera.</summary>
        public Vector3 CameraPosition => NPCSpot?.CameraFollowTransformReference?.Position ?? Vector3.Zero;

        protected override float SecondsToStart => SkillStartTime;
        protected override Vector3 LookTarget => (Spot?.Transform ?? Transform).Position;

        private CritterRescue.StartPointNPCSpot? NPCSpot => Spot as CritterRescue.StartPointNPCSpot;

        /// <param name="startPosition">New position of this start point.</param>
        public void Setup(SceneObject npc, Vector3 startPosition, Vector3 npcPosition, float npcRotation)
        {
            NPCSpot?.NPCReference = npc;
            Place(npc, startPosition, npcPosition, npcRotation);
            if (_lookAtObject != null) _lookAtObject.Position = CameraPosition;
        }

        public void SetExclamationVisibility(bool isVisible) => NPCSpot?.SetExclamationVisibility(isVisible);

        /// <summary>Makes the guide dance during the introduction. Called by the cutscene.</summary>
        public void ActivateCritterJump() => Guard.Raise(CritterIntroDanceActivated);
    }

    /// <summary>An invisible object that moves along the trail.</summary>
    public sealed class CritterPathFollowingTarget : TrailTarget;
}

namespace Kestry.Vellox.CritterRescue
{
    /// <summary>Detects characters near the guide.</summary>
    /// <remarks>An exclamation mark is visible while the guide waits for a character that has fallen behind.</remarks>
    public sealed class StartPointNPCSpot : SkillSpot
    {
        [Authored] private ParticleSystem? _spawnPoof = null;
        [Authored] private Transform? _cameraFollowTransformReference = null;
        [Authored] private SceneObject? _exclamationVisuals = null;

        public SceneObject? NPCReference { get; set; }
        public Transform? CameraFollowTransformReference => _cameraFollowTransformReference;

        protected override Transform? Speaker => NPCReference != null ? NPCReference.Transform : null;
        protected override float Margin => 0;
        protected override bool DetectsEarlyArrivals => false;

        public override void Show()
        {
            base.Show();
            _spawnPoof?.Play();
        }

        public void SetExclamationVisibility(bool isVisible) => _exclamationVisuals?.SetActive(isVisible);

        protected override void Update()
        {
            base.Update();
            if (_exclamationVisuals is { ActiveInHierarchy: true } exclamationMark && Camera.Main is { } camera)
                exclamationMark.Transform.LookAt(camera.Transform.Position);
        }
    }
}
