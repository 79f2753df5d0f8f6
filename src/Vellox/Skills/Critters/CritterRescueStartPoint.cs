using Kestry.Vellox.Skills;

namespace Kestry.Vellox.Skills
{
    /// <summary>The guide waits here. Whoever understands it is shown the way after a few calls.</summary>
    public sealed class CritterRescueStartPoint : SkillStartPoint
    {
        public const float SkillStartTime = 3.5f;

        /// <summary>Where the scene's camera looks.</summary>
        [Authored] private Transform? _lookAtObject = null;

        /// <summary>The scene has come to the guide's dance.</summary>
        public event Action? CritterIntroDanceActivated;

        public SceneObject? HotSpotGameObject => NPCSpot?.Object;
        public Vector3 CameraPosition => NPCSpot?.CameraFollowTransformReference?.Position ?? Vector3.Zero;

        protected override float SecondsToStart => SkillStartTime;
        protected override Vector3 Sight => (Spot?.Transform ?? Transform).Position;
        protected override float Distance => Activities.ConversationPose.BesideSmallOnes;

        private CritterRescue.StartPointNPCSpot? NPCSpot => Spot as CritterRescue.StartPointNPCSpot;

        /// <param name="vaseSpot">Where this itself stands.</param>
        public void Setup(SceneObject npc, Vector3 vaseSpot, Vector3 spotPosition, float npcRotation)
        {
            NPCSpot?.NPCReference = npc;
            Place(npc, vaseSpot, spotPosition, npcRotation);
            if (_lookAtObject != null) _lookAtObject.Position = CameraPosition;
        }

        public void SetExclamationVisibility(bool isVisible) => NPCSpot?.SetExclamationVisibility(isVisible);

        /// <summary>Called by its scene.</summary>
        public void ActivateCritterJump() => Guard.Raise(CritterIntroDanceActivated);
    }

    /// <summary>Goes along a trail before the guide, which turns to it.</summary>
    public sealed class CritterPathFollowingTarget : TrailTarget;
}

namespace Kestry.Vellox.CritterRescue
{
    /// <summary>Around the guide, wherever that is. There is a "!" over it while it waits for somebody who has fallen behind.</summary>
    public sealed class StartPointNPCSpot : SkillSpot
    {
        [Authored] private ParticleSystem? _spawnPoof = null;
        [Authored] private Transform? _cameraFollowTransformReference = null;
        [Authored] private SceneObject? _exclamationVisuals = null;

        public SceneObject? NPCReference { get; set; }
        public Transform? CameraFollowTransformReference => _cameraFollowTransformReference;

        protected override Transform? Speaker => NPCReference != null ? NPCReference.Transform : null;
        protected override float Margin => 0;
        protected override bool RemembersWhoCame => false;

        public override void Show()
        {
            base.Show();
            _spawnPoof?.Play();
        }

        public void SetExclamationVisibility(bool isVisible) => _exclamationVisuals?.SetActive(isVisible);

        protected override void Update()
        {
            base.Update();
            if (_exclamationVisuals is { ActiveInHierarchy: true } mark && Camera.Main is { } viewer) mark.Transform.LookAt(viewer.Transform.Position);
        }
    }
}
