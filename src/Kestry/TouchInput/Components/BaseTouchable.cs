using Kestry.Patterns.Observer;

namespace Kestry.TouchInput;

public enum BaseTouchableState { IsActive, IsDeactive }

/// <summary>Base class of touch-driven widgets that are placed in the scene instead of on a canvas.</summary>
public class BaseTouchable : Subject
{
    /// <summary>Records whether a button is pressed.</summary>
    /// <remarks>Unlike the property <see cref="IsActive"/>, it has no effect.</remarks>
    public BaseTouchableState State { get; set; }
    /// <summary>While false, the widget refuses touches.</summary>
    public bool IsActive { get; private set; } = true;
    /// <summary>Records whether a toggle button is pressed. It does not lock anything.</summary>
    public bool IsTouchLocked { get; set; }

    // Apps can store any numbers here, for example to identify a widget and its group. The framework does not use them.
    protected int GroupKey { get; set; } = -1;
    protected int ObjKey { get; set; } = -1;

    /// <summary>While true, <see cref="SetActive"/> has no effect.</summary>
    protected bool ActiveStateOverride { get; set; }

    public void SetActive(bool isActive)
    {
        if (!ActiveStateOverride) IsActive = isActive;
    }

    public bool IsActiveStateOverride() => ActiveStateOverride;
    public void SetActiveStateOverride(bool isOverridden) => ActiveStateOverride = isOverridden;
    public int GetObjKey() => ObjKey;
    public void SetObjKey(int key) => ObjKey = key;
    public int GetGroupKey() => GroupKey;
    public void SetGroupKey(int key) => GroupKey = key;
}
