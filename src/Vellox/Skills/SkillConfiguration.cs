using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Skills;

/// <summary>What can be tuned of a skill from afar. Nothing is known before its document has come.</summary>
public abstract class SkillConfiguration : FilterableConfiguration
{
    /// <summary>Metres from the trail: from the one on the child may change its mind, beyond the other it has gone.</summary>
    public float AbandonStartDistance { get; set; }
    public float AbandonMaxDistance { get; set; }
    /// <summary>Seconds to come back, and to the next trail.</summary>
    public float AbandonStateDuration { get; set; }
    public float CooldownInterval { get; set; }
    public int RewardsToDrop { get; set; }
    public float RewardMinRadius { get; set; }
    public float RewardMaxRadius { get; set; }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        if (document is null) return;
        AbandonStartDistance = document.Read(nameof(AbandonStartDistance), 8f);
        AbandonMaxDistance = document.Read(nameof(AbandonMaxDistance), 24f);
        AbandonStateDuration = document.Read(nameof(AbandonStateDuration), 10f);
        CooldownInterval = document.Read(nameof(CooldownInterval), 900f);
        RewardsToDrop = document.Read(nameof(RewardsToDrop), 20);
        RewardMinRadius = document.Read(nameof(RewardMinRadius), 1.5f);
        RewardMaxRadius = document.Read(nameof(RewardMaxRadius), 2.5f);
    }
}
