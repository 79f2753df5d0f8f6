using Kestry.Configurations;
using Kestry.Saving;
using Kestry.Serialization.Json;
using Kestry.Tagging;
using Kestry.Vellox.Activities;

namespace Kestry.Vellox.Minigames.Bubbles;

public sealed class BubbleMakerTags(string value) : Tag(value)
{
    public static readonly BubbleMakerTags BubbleMachine = new("BubbleMachine");
}

/// <summary>Configuration and save data of the bubble machines in a stage.</summary>
/// <remarks>Some names call a bubble machine a bubble maker.</remarks>
public interface IBubbleMakerService : IActivityService
{
    /// <summary>
    /// Seconds. The cooldown of a machine begins at the end of its activity, and lasts this long plus
    /// <see cref="ActivityLength"/>.
    /// </summary>
    float ActivityCooldown { get; }
    float ActivityLength { get; }
    int BubblesPerShimmerDrop { get; }
    /// <summary>If false, no machine in the stage can be started.</summary>
    /// <remarks>This includes machines that are loaded later.</remarks>
    bool IsEnabled { get; set; }
    bool SaveManagerAvailable { get; }
    /// <summary>
    /// How many shimmers fall out each time the player has popped <see cref="BubblesPerShimmerDrop"/> bubbles.
    /// </summary>
    int ShimmerPerBubble { get; }
    /// <param name="dateTime">Time in UTC at which the machine can be started again.</param>
    void SaveReactivationTime(int bubbleMakerID, DateTime dateTime);
    DateTime LoadReactivationTime(int bubbleMakerID);
}

/// <summary>The meaning of each value is described in <see cref="IBubbleMakerService"/>.</summary>
public sealed class BubbleMakerConfiguration : ActivityConfiguration
{
    public override string Key => "BubbleMaker";

    public float ActivityCooldown { get; private set; }
    public float ActivityLength { get; private set; }
    public int BubblesPerShimmerDrop { get; private set; }
    public int ShimmerPerBubble { get; private set; }

    protected override void LoadFromJsonFile(JsonFile document)
    {
        ActivityCooldown = document.Read(nameof(ActivityCooldown), 100f);
        ActivityLength = document.Read(nameof(ActivityLength), 15f);
        BubblesPerShimmerDrop = document.Read(nameof(BubblesPerShimmerDrop), 3);
        ShimmerPerBubble = document.Read(nameof(ShimmerPerBubble), 1);
    }
}

public sealed class BubbleMakerService : IBubbleMakerService
{
    private const string ReactivationTimeKey = "BubbleMakerReactivationTime";

    private readonly BubbleMakerConfiguration _configuration;

    public BubbleMakerService(BubbleMakerConfiguration configuration)
    {
        ArgumentNullException.ThrowIfNull(configuration);
        _configuration = configuration;
    }

    public static BubbleMakerService CreateService()
    {
        var configuration = DynamicConfiguration.Create<BubbleMakerConfiguration>();
        configuration.Load();
        return new(configuration);
    }

    public float ActivityCooldown => _configuration.ActivityCooldown;
    public float ActivityLength => _configuration.ActivityLength;
    public int BubblesPerShimmerDrop => _configuration.BubblesPerShimmerDrop;
    public int ShimmerPerBubble => _configuration.ShimmerPerBubble;
    public bool IsEnabled { get; set; } = true;
    public bool SaveManagerAvailable => !SaveManager.IsInstanceNull;

    public void SaveReactivationTime(int bubbleMakerID, DateTime dateTime) =>
        PersistedCooldown.Save(KeyOf(bubbleMakerID), dateTime);
    public DateTime LoadReactivationTime(int bubbleMakerID) =>
        PersistedCooldown.Load(KeyOf(bubbleMakerID), maxSeconds: ActivityCooldown + ActivityLength);

    private static string KeyOf(int bubbleMakerID) => $"{ReactivationTimeKey}_{bubbleMakerID}";

    public void Dispose() => Objects.Destroy(_configuration);
}
