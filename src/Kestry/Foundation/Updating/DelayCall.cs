using System.Runtime.InteropServices;

namespace Kestry.Utilities;

public delegate void DelayedDelegate();

/// <summary>Schedules callbacks for a later frame, or after a number of seconds in game time.</summary>
public static class DelayCall
{
    private const int DefaultQueueSize = 5;

    private static readonly List<TimeDelayedCall> s_timeDelayedCalls = new(DefaultQueueSize);
    private static readonly UpdateDelegate s_timedCallsUpdate = TimedCallsUpdate;
    private static readonly UpdateDelegate s_invokeDelayedCalls = InvokeDelayedCalls;
    private static bool s_timedCallsUpdateSubscribed, s_delayedSubscribed;
    // New calls are added to the first list. Each update runs the calls in the second list, and then swaps the lists.
    private static List<DelayedDelegate> s_queuedDelayedInvoke = [], s_delayedInvoke = [];
    private static ushort s_nextID;

    private struct TimeDelayedCall
    {
        public float SecondsRemaining;
        // Also true for a cancelled call; a new call can then reuse this entry.
        public bool IsComplete;
        public int ID;
        public string Tag;
        public DelayedDelegate? Callback;
    }

    static DelayCall() => Statics.Resetting += static () =>
    {
        s_timeDelayedCalls.Clear();
        s_queuedDelayedInvoke.Clear();
        s_delayedInvoke.Clear();
        s_timedCallsUpdateSubscribed = s_delayedSubscribed = false;
        s_nextID = 0;
    };

    // ---- Delays in frames ----

    /// <summary>
    /// Schedules a callback for the next frame or, if <see cref="UpdateRunner"/> has already been updated in the
    /// current frame, for the frame after that.
    /// </summary>
    public static void ByOneFrame(DelayedDelegate callback)
    {
        s_queuedDelayedInvoke.Add(callback);
        if (s_delayedSubscribed) return;
        UpdateRunner.UpdateCallback += s_invokeDelayedCalls;
        s_delayedSubscribed = true;
    }

    private static void InvokeDelayedCalls()
    {
        foreach (var callback in CollectionsMarshal.AsSpan(s_delayedInvoke)) InvokeCallback(callback);
        s_delayedInvoke.Clear();
        (s_delayedInvoke, s_queuedDelayedInvoke) = (s_queuedDelayedInvoke, s_delayedInvoke);
        if (s_delayedInvoke.Count > 0) return;
        UpdateRunner.UpdateCallback -= s_invokeDelayedCalls;
        s_delayedSubscribed = false;
    }

    private static void InvokeCallback(DelayedDelegate callback)
    {
        try
        {
            callback();
        }
        catch (MissingObjectException e)
        {
            Log.Error(callback.Target is null
                ? $"The object behind a delayed call has been destroyed. Make sure you cancel any requests that you don't need before cleaning up. {e.Message}"
                : $"The object '{callback.Method.DeclaringType?.Name}:{callback.Method.Name}' Delayed call has been destroyed. Make sure you cancel any requests that you don't need before cleaning up");
        }
        catch (Exception e)
        {
            Log.Exception(e, callback?.Target);              // the callback itself may be null
        }
    }

    // ---- Delays in seconds ----

    /// <summary>Schedules a callback after <paramref name="length"/> seconds of game time.</summary>
    /// <remarks>Returns an ID for <see cref="CancelWithID"/>.</remarks>
    public static int BySeconds(float length, DelayedDelegate callback, string tag = "")
    {
        var call = new TimeDelayedCall { SecondsRemaining = length, Callback = callback, Tag = tag, ID = GetNextID() };
        int free = s_timeDelayedCalls.FindIndex(static slot => slot.IsComplete);
        if (free < 0) s_timeDelayedCalls.Add(call);
        else s_timeDelayedCalls[free] = call;
        if (!s_timedCallsUpdateSubscribed)
        {
            UpdateRunner.UpdateCallback += s_timedCallsUpdate;
            s_timedCallsUpdateSubscribed = true;
        }
        return call.ID;
    }

    public static bool CancelWithID(int callID)
    {
        for (int i = 0; i < s_timeDelayedCalls.Count; i++)
            if (!s_timeDelayedCalls[i].IsComplete && s_timeDelayedCalls[i].ID == callID)
            {
                Complete(i);
                return true;
            }
        return false;
    }

    public static bool CancelWithTag(string? callTag)
    {
        if (string.IsNullOrEmpty(callTag)) return false;
        bool any = false;
        for (int i = 0; i < s_timeDelayedCalls.Count; i++)
            if (!s_timeDelayedCalls[i].IsComplete && s_timeDelayedCalls[i].Tag == callTag)
            {
                Complete(i);
                any = true;
            }
        return any;
    }

    private static void Complete(int index) =>
        s_timeDelayedCalls[index] = s_timeDelayedCalls[index] with { IsComplete = true };

    private static void TimedCallsUpdate()
    {
        bool anyPending = false;
        // Read the count before the loop: a callback that always schedules another call would otherwise extend the loop
        // forever.
        int count = s_timeDelayedCalls.Count;
        for (int i = 0; i < count; i++)
        {
            var call = s_timeDelayedCalls[i];
            if (call.IsComplete) continue;
            anyPending = true;
            call.SecondsRemaining -= Clock.Delta;
            // Update the list entry before the callback runs, because the callback may schedule another call, which can
            // reuse this entry.
            call.IsComplete = call.SecondsRemaining <= 0;
            s_timeDelayedCalls[i] = call.IsComplete ? call with { Callback = null } : call;
            if (!call.IsComplete) continue;
            try
            {
                call.Callback!();
            }
            catch (Exception e)
            {
                // "[Non-Debug Build]" stands for the name of the call, which is not stored.
                Log.Error("Unable to invoke delayed call '[Non-Debug Build]' as an exception was thrown");
                Log.Exception(e, call.Callback?.Target);
            }
        }
        if (anyPending) return;
        UpdateRunner.UpdateCallback -= s_timedCallsUpdate;
        s_timedCallsUpdateSubscribed = false;
    }

    private static int GetNextID() => ++s_nextID == 0 ? ++s_nextID : s_nextID;
}
