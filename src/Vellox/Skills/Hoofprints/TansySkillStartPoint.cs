using Kestry.Vellox.Trotlings.Proxies;
using Kestry.Vellox.TrotlingSkills;

namespace Kestry.Vellox.Skills;

/// <summary>The start of a hoofprint trail: an NPC beside one half of a vase.</summary>
/// <remarks>The vase grows out of the ground during the introduction.</remarks>
public sealed class TansySkillStartPoint : SkillStartPoint
{
    /// <summary>
    /// Seconds until the trail appears. The NPC speaks during this time, and the voiceover of a mare is longer than
    /// that of a stallion.
    /// </summary>
    public const float SkillStartTimeMare = 7, SkillStartTimeStal = 6.6f;

    private const string Intro = "Intro VO", MareVoiceover = "VO_TROTLINGSKILL_TANSY_INTRO_NPC_MARE", StallionVoiceover = "VO_TROTLINGSKILL_TANSY_INTRO_NPC_STAL";

    [Authored] private SceneObject? _vaseContainer = null;
    [Authored] private Transform? _vaseSpawnPoint = null;
    [Authored] private SceneObject? _pointer = null;

    public SceneObject? VaseContainer => _vaseContainer.OrNull();

    protected override float SecondsToStart => IsStallion ? SkillStartTimeStal : SkillStartTimeMare;
    protected override Vector3 LookTarget => (_vaseSpawnPoint != null ? _vaseSpawnPoint : Transform).Position;

    private TrotlingProxy? Trotling => (Spot as StartPointNPCSpot)?.Trotling;
    private bool IsStallion => Trotling is { IsStallion: true };

    /// <param name="startPosition">Position of this object itself.</param>
    public void Setup(TrotlingProxy trotling, Vector3 startPosition, Vector3 npcPosition, float npcRotation)
    {
        (Spot as StartPointNPCSpot)?.Trotling = trotling;
        Place(trotling.Object, startPosition, npcPosition, npcRotation);
        trotling.SetSad(true, VaseContainer?.Transform);
    }

    /// <summary>Shows a marker at the edge of the screen while the NPC is out of view.</summary>
    public void PointToNpc() => _pointer?.SetActive(true);

    public override void ResetToNPCMode()
    {
        if (VaseContainer is not { } vase) return;
        if (_vaseSpawnPoint != null) vase.Transform.Position = _vaseSpawnPoint.Position;
        vase.Transform.LocalScale = Vector3.Zero;
    }

    protected override void PrepareIntro() =>
        Sequence?.SetVoiceoverClip(Intro, IsStallion ? StallionVoiceover : MareVoiceover);
}

/// <summary>An invisible object that moves along a hoofprint trail.</summary>
public sealed class PathFollowingTarget : TrailTarget;
