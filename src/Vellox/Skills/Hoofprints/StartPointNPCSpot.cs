using Kestry.Vellox.Skills;
using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.TrotlingSkills;

/// <summary>What only one of the friends can do.</summary>
public interface ITrotlingSkill
{
    /// <summary>Tells any other friend whose work this is.</summary>
    void PlayStartHintVoiceover();
}

/// <summary>Around somebody who waits where a trail of prints begins.</summary>
public sealed class StartPointNPCSpot : SkillSpot
{
    public TrotlingProxy? Trotling { get; set; }

    protected override Transform? Speaker => Trotling != null ? Trotling.Transform : null;
    protected override float Margin => 0.5f;
    protected override bool RemembersWhoCame => true;
}
