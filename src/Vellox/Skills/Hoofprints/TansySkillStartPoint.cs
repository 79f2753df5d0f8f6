using Kestry.Vellox.Trotlings.Proxies;
using Kestry.Vellox.TrotlingSkills;

namespace Kestry.Vellox.Skills;

/// <summary>Somebody stands beside half a vase, which grows out of the ground while its story is told.</summary>
public sealed class TansySkillStartPoint : SkillStartPoint
{
    /// <summary>The story takes a mare a little longer.</summary>
    public const float SkillStartTimeMare = 7, SkillStartTimeStal = 6.6f;

    private const string Intro = "Intro VO", MaresLine = "VO_TROTLINGSKILL_TANSY_INTRO_NPC_MARE", StallionsLine = "VO_TROTLINGSKILL_TANSY_INTRO_NPC_STAL";

    [Authored] private SceneObject? _vaseContainer = null;
    [Authored] private Transform? _vaseSpawnPoint = null;

    public SceneObject? VaseContainer => _vaseContainer == null ? null : _vaseContainer;

    protected override float SecondsToStart => IsStallion ? SkillStartTimeStal : SkillStartTimeMare;
    protected override Vector3 Sight => (_vaseSpawnPoint != null ? _vaseSpawnPoint : Transform).Position;

    private TrotlingProxy? Trotling => (Spot as StartPointNPCSpot)?.Trotling;
    private bool IsStallion => Trotling is { IsStallion: true };

    /// <param name="vaseSpot">Where this itself stands.</param>
    public void Setup(TrotlingProxy trotling, Vector3 vaseSpot, Vector3 spotPosition, float npcRotation)
    {
        (Spot as StartPointNPCSpot)?.Trotling = trotling;
        Place(trotling.Object, vaseSpot, spotPosition, npcRotation);
        Sequence?.SetSpeaker(trotling.Object);
    }

    public override void ResetToNPCMode()
    {
        if (VaseContainer is not { } vase) return;
        if (_vaseSpawnPoint != null) vase.Transform.Position = _vaseSpawnPoint.Position;
        vase.Transform.LocalScale = Vector3.Zero;
    }

    protected override void PrepareIntro() => Sequence?.SetVoiceoverClip(Intro, IsStallion ? StallionsLine : MaresLine);
}

/// <summary>Goes along a trail of prints.</summary>
public sealed class PathFollowingTarget : TrailTarget;
