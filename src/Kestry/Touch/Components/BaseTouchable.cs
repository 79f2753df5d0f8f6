using Kestry.Patterns.Observer;

namespace Kestry.TouchInput;

public enum BaseTouchableState { IsActive, IsDeactive }

/// <summary>What widgets in the world have in common that are moved by touches.</summary>
public class BaseTouchable : Subject
{
    public BaseTouchableState State { get; set; }
    /// <summary>Off, the widget refuses touches.</summary>
    public bool IsActive { get; private set; } = true;
    public bool IsTouchLocked { get; set; }

    // Free for grouping widgets.
    protected int GroupKey { get; set; } = -1;
    protected int ObjKey { get; set; } = -1;

    /// <summary>While it is set, nobody changes whether the widget is active.</summary>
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
