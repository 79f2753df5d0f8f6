namespace Engine;

/// <summary>
/// Applies a change whose event handlers may request another one. Requests made meanwhile wait until all handlers have run; only the latest is applied.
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
