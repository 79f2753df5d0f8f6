using Kestry.Vellox.Skills;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.TrotlingSkills;

/// <summary>A mission that only one of the characters can do.</summary>
public interface ITrotlingSkill
{
    /// <summary>Tells the player which character can do this mission.</summary>
    void PlayStartHintVoiceover();
}

/// <summary>Detects characters near the NPC at the start of a hoofprint trail.</summary>
public sealed class StartPointNPCSpot : SkillSpot
{
    public TrotlingProxy? Trotling { get; set; }

    protected override Transform? Speaker => Trotling != null ? Trotling.Transform : null;
    protected override float Margin => 0.5f;
    protected override bool DetectsEarlyArrivals => true;
}
