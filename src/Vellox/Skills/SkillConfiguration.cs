using Kestry.Configurations;
using Kestry.Serialization.Json;

namespace Kestry.Vellox.Skills;

/// <summary>Remote configuration of a skill. All values are 0 until the configuration file has been loaded.</summary>
public abstract class SkillConfiguration : FilterableConfiguration
{
    /// <summary>Distance in metres from the trail or guide at which a character counts as walking away.</summary>
    /// <remarks>It may still return.</remarks>
    public float AbandonStartDistance { get; set; }
    /// <summary>Distance in metres from the trail or guide at which the mission is aborted immediately.</summary>
    public float AbandonMaxDistance { get; set; }
    /// <summary>Seconds from the moment when the character starts to walk away until the mission is aborted.</summary>
    /// <remarks>The character can return before that.</remarks>
    public float AbandonStateDuration { get; set; }
    /// <summary>Seconds between a completed mission and the next one.</summary>
    /// <remarks>An aborted mission can be started again immediately.</remarks>
    public float CooldownInterval { get; set; }
    /// <summary>Number of shimmers that the player gets for a mission.</summary>
    /// <remarks>They appear in a ring around the character.</remarks>
    public int RewardsToDrop { get; set; }
    /// <summary>Minimum radius of the ring of shimmers, in metres. The radius is random.</summary>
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
