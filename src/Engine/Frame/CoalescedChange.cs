namespace Engine;

/// <summary>
/// A change that others are told of. Whoever hears of it may ask for the next one at once: that comes when all have heard, and the last wish counts.
/// </summary>
public sealed class CoalescedChange<T>(Action<T> fulfil)
{
    private T wish = default!;
    private bool isOpen, isBusy;

    public void Request(T what)
    {
        (wish, isOpen) = (what, true);
        if (isBusy) return;
        isBusy = true;
        try
        {
            while (isOpen)
            {
                isOpen = false;
                fulfil(wish);
            }
        }
        finally
        {
            isBusy = false;
        }
    }
}
