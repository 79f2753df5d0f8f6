using Kestry.Saving;

namespace Kestry.Rewards;

public sealed class PointCounter : IPointCounter
{
    private int _value;

    public PointCounter(string id, string tableID)
    {
        (ID, TableID) = (id, tableID);
        _value = Math.Max(0, SaveManager.Instance.Load(CountKey, 0));
    }

    public event Action<IPointCounter>? ThresholdReached;
    public event Action<IPointCounter>? ValueChanged;

    public string ID { get; }
    public string TableID { get; }

    public int Threshold { get; set; }

    public int Value
    {
        get => _value;
        set
        {
            ArgumentOutOfRangeException.ThrowIfNegative(value);
            _value = value;
            SaveManager.Instance.Save(CountKey, value);
            if (value >= Threshold) Guard.Raise(ThresholdReached, this);
            Guard.Raise(ValueChanged, this);
        }
    }

    private string CountKey => $"PointCounter.{ID}.Count";
}
