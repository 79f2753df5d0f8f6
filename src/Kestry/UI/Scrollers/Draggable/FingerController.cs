namespace Kestry.UI.Scrollers.Draggable;

/// <summary>
/// Tracks all fingers on the screen, and assigns them to the object that is being moved, rotated or scaled.
/// </summary>
/// <remarks>
/// Reads the touch screen directly: two fingers of a hand can turn an object, but <see cref="Input"/> reports them as a
/// single touch.
/// </remarks>
public class FingerController : Component
{
    public const int MaxFingerCount = 5;

    private readonly List<FingerComponent> _available = [];                // touches that are not assigned to an object
    private readonly Queue<FingerComponent> _inactive = [];
    private readonly Dictionary<int, FingerComponent> _active = [];

    public bool FingerIsAvailable => _available.Count > 0;

    protected override void OnWake()
    {
        for (int i = 0; i < MaxFingerCount; i++)
            _inactive.Enqueue(Objects.New("Finger" + i, Transform).KeepOutOfCopies().Add<FingerComponent>());
    }

    protected override void Update() => UpdateFingers();

    protected override void OnDestroyed()
    {
        _available.Clear();
        _inactive.Clear();
        _active.Clear();
    }

    /// <summary>Starts tracking new touches, and stops tracking those that have ended.</summary>
    /// <remarks>Can be called more than once per frame.</remarks>
    public void UpdateFingers()
    {
        foreach (int id in Input.Devices.Touches.Keys) Begin(id);
        foreach (int id in _active.Keys)
            if (!Input.Devices.Touches.ContainsKey(id)) End(id);
    }

    private void Begin(int id)
    {
        if (_active.ContainsKey(id) || !_inactive.TryDequeue(out var finger)) return;
        finger.SetFingerId(id);
        _available.Add(finger);
        _active[id] = finger;
    }

    private void End(int id)
    {
        if (!_active.Remove(id, out var finger)) return;
        finger.OnFingerEnded();
        finger.SetInactive();
        _available.Remove(finger);
        _inactive.Enqueue(finger);
    }

    /// <summary>Returns the touch with this ID, and assigns it to the caller.</summary>
    /// <remarks>Returns null if it is not tracked, or already assigned.</remarks>
    public FingerComponent? GetFinger(int fingerId)
    {
        for (int i = _available.Count - 1; i >= 0; i--)
            if (_available[i].FingerId == fingerId) return Take(i);
        return null;
    }

    /// <summary>Returns the newest touch that is not assigned to an object, and assigns it to the caller.</summary>
    /// <remarks>Returns null if there is none.</remarks>
    public FingerComponent? GetAvailableFinger() => _available.Count == 0 ? null : Take(_available.Count - 1);

    private FingerComponent Take(int index)
    {
        var finger = _available[index];
        _available.RemoveAt(index);
        (finger.Transform.LocalRotation, finger.Transform.LocalScale) = (Quaternion.Identity, Vector3.One);
        return finger;
    }

    public void SetFingerAvailable(FingerComponent? finger)
    {
        if (finger == null) return;
        _available.Add(finger);
        finger.SetOnFingerEnded(null);
    }
}
