namespace Engine;

/// <summary>
/// Applies a change whose event handlers may request further changes. These wait until all handlers have run, and then
/// only the latest one is applied.
/// </summary>
public sealed class CoalescedChange<T>(Action<T> apply)
{
    private T latest = default!;
    private bool isPending, isApplying;

    public void Request(T value)
    {
        (latest, isPending) = (value, true);
        if (isApplying) return;
        isApplying = true;
        try
        {
            while (isPending)
            {
                isPending = false;
                apply(latest);
            }
        }
        finally
        {
            isApplying = false;
        }
    }
}
