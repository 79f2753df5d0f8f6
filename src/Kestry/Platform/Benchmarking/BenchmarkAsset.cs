using System.Globalization;

namespace Kestry.Benchmarking;

/// <summary>The threshold that a score has to reach for a performance level.</summary>
[Known]
public sealed class PerformanceTier
{
    [Authored] public PerformanceLevel Level { get; set; }
    [Authored] public long Threshold { get; set; }
}

/// <summary>A benchmark that saves its score and derives a performance level from it.</summary>
public abstract class BenchmarkAsset : SettingsAsset, IBenchmark
{
    public enum ComparisonOperator
    {
        Less = -2,
        LEqual = -1,
        Equal = 0,
        GEqual = 1,
        Greater = 2,
        NotEqual = int.MaxValue
    }

    [Authored] private string? _id = null;
    [Authored] private ComparisonOperator _comparison = ComparisonOperator.GEqual;
    [Authored] private List<PerformanceTier?> _tiers = [];
    [Authored] private string _guid = "";

    public event Action<IBenchmark>? Ended;
    public event Action<IBenchmark>? Started;

    public string? ID => _id;
    public abstract string Units { get; }

    /// <summary>0 if the benchmark has never been completed.</summary>
    public long Score
    {
        get
        {
            var text = Preferences.GetText(_guid);
            return long.TryParse(text, NumberStyles.Any, CultureInfo.InvariantCulture, out long score) ? score : 0;
        }
        protected set => Preferences.Set(_guid, value.ToString(CultureInfo.InvariantCulture));
    }

    /// <summary>The highest level whose threshold the score reaches, or <c>Low</c> if it reaches none.</summary>
    public PerformanceLevel PerformanceLevel
    {
        get
        {
            long score = Score;
            var level = PerformanceLevel.None;
            foreach (var tier in _tiers)
                if (tier is not null && tier.Level > level && Reaches(score, tier.Threshold)) level = tier.Level;
            return level == PerformanceLevel.None ? PerformanceLevel.Low : level;
        }
    }

    /// <summary>Any score above this is sufficient for the highest level, so measuring can stop.</summary>
    protected long SufficientScore => _tiers.Max(static tier => tier?.Threshold) ?? long.MaxValue;

    public abstract void Run(bool force = false);

    protected bool IsDue(bool force) => force || Score < 1;

    protected override void OnWake()
    {
        // The score is saved under this key, so the key must be the same at each launch.
        if (_guid.Length == 0) _guid = $"Benchmark {_id}";
    }

    protected void OnStarted() => Guard.Raise(Started, this);

    protected void OnEnded()
    {
        CollectGarbage();
        Guard.Raise(Ended, this);
    }

    /// <summary>Frees the memory that was only needed for the benchmark.</summary>
    internal static void CollectGarbage()
    {
        Resources.UnloadUnused();
        GC.Collect();
    }

    private bool Reaches(long score, long threshold) => _comparison switch
    {
        ComparisonOperator.Less => score < threshold,
        ComparisonOperator.LEqual => score <= threshold,
        ComparisonOperator.Equal => score == threshold,
        ComparisonOperator.GEqual => score >= threshold,
        ComparisonOperator.Greater => score > threshold,
        _ => score != threshold
    };
}
