namespace Engine;

/// <summary>
/// Applies a change whose event handlers may request further changes. These wait until all handlers have run, and then
/// only the latest one is applied.
/// </summary>
public sealed class CoalescedChange<T>(Action<T> apply)
{
    private T _latest = default!;
    private bool _isPending, _isApplying;

    public void Request(T value)
    {
        (_latest, _isPending) = (value, true);
        if (_isApplying) return;
        _isApplying = true;
        try
        {
            while (_isPending)
            {
                _isPending = false;
                apply(_latest);
            }
        }
        finally
        {
            _isApplying = false;
        }
    }
}
