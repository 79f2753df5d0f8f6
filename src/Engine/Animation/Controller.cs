namespace Engine;

/// <summary>
/// Which clips an <see cref="Animator"/> plays, and what leads from one to the next. Written as a settings file:
/// <code>
/// {"type": "Controller", "Model": "Models/Windmill", "Floats": {"Wind": 0}, "Triggers": ["Stop"],
///  "Layers": [{"States": {"Turning": {"Clip": "Turn", "SpeedBy": "Wind"}, "Stopping": {"Clip": "Stop"}},
///              "Transitions": [{"To": "Stopping", "When": ["Stop"]}, {"From": "Stopping", "To": "Turning", "When": ["Wind > 0.1"], "After": 1}]}]}
/// </code>
/// </summary>
public class Controller : SettingsAsset
{
    /// <summary>Whose clips it plays. A body with clips of the same names plays its own ones, which fit its size.</summary>
    [Authored] public Model? Model { get; set; }
    [Authored] private Clip[] clips { get; set; } = [];

    [Authored] public Dictionary<string, float> Floats { get; set; } = [];
    [Authored] public Dictionary<string, int> Ints { get; set; } = [];
    [Authored] public Dictionary<string, bool> Bools { get; set; } = [];
    [Authored] public string[] Triggers { get; set; } = [];
    [Authored] public ControllerLayer[] Layers { get; set; } = [];

    /// <summary>Calls within clips that a model file could not note down, by the name of the clip.</summary>
    [Authored] public Dictionary<string, ClipEvent[]> Events { get; set; } = [];

    /// <summary>
    /// Each clip gets a trigger and a state of its name, which can be reached from everywhere, tells when it begins and ends
    /// ("OnAnimationClipStart", "OnAnimationClipEnd"), and plays at the speed "__Speed__". Until then everything rests. A file without layers
    /// means this, also where it does not say so.
    /// </summary>
    [Authored] public bool PlaysByName { get; set; }

    /// <summary>So many empty clips, "Custom000" and so on, in whose place others can be put while the game runs.</summary>
    [Authored] public int Placeholders { get; set; }

    /// <summary>All that it plays.</summary>
    public virtual Clip[] Clips
    {
        get => Plan.Clips;
        set
        {
            clips = value;
            plan = null;
        }
    }

    private ControllerPlan? plan;

    internal virtual ControllerPlan Plan => plan ??= new(this, clips);

    /// <summary>What is played where the plan says this clip.</summary>
    internal virtual Clip Resolve(Clip planned) => planned;
    /// <summary>Changes when <see cref="Resolve"/> may answer differently.</summary>
    internal virtual int Version => 0;

    /// <summary>Faults are reported now, not when somebody first moves.</summary>
    protected internal override void OnFieldsRestored()
    {
        PlaysByName |= Layers.Length == 0;
        _ = Plan;
    }
}

/// <summary>States of which one is played at a time. Each layer lies over the ones before it.</summary>
public sealed class ControllerLayer
{
    [Authored] public string Name { get; set; } = "Base";
    [Authored] public float Weight { get; set; } = 1;
    /// <summary>Adds its movement to what lies below, in place of covering it.</summary>
    [Authored] public bool IsAdditive { get; set; }
    /// <summary>The objects, with all below them, that it moves: paths as in its clips. None for everything.</summary>
    [Authored] public string[] Mask { get; set; } = [];
    /// <summary>The state it begins with; otherwise the first one.</summary>
    [Authored] public string Start { get; set; } = "";
    /// <summary>By their names. "Sitting/Down" belongs to the group "Sitting".</summary>
    [Authored] public Dictionary<string, ControllerState> States { get; set; } = [];
    /// <summary>Behaviours of whole groups.</summary>
    [Authored] public Dictionary<string, StateBehaviour[]> Groups { get; set; } = [];
    /// <summary>The first one whose conditions hold is taken.</summary>
    [Authored] public ControllerTransition[] Transitions { get; set; } = [];
}

public sealed class ControllerState
{
    /// <summary>None for a rest.</summary>
    [Authored] public string Clip { get; set; } = "";
    /// <summary>Clips between which a float chooses.</summary>
    [Authored] public BlendPoint[] Blend { get; set; } = [];
    [Authored] public string BlendBy { get; set; } = "";
    [Authored] public float Speed { get; set; } = 1;
    /// <summary>A float that multiplies the speed. Below zero it plays backwards.</summary>
    [Authored] public string SpeedBy { get; set; } = "";
    /// <summary>Otherwise as its clip does.</summary>
    [Authored] public bool? Loops { get; set; }
    [Authored] public StateBehaviour[] Behaviours { get; set; } = [];
}

public sealed class BlendPoint
{
    [Authored] public string Clip { get; set; } = "";
    /// <summary>At this value of the float it plays alone.</summary>
    [Authored] public float At { get; set; }
    /// <summary>
    /// Metres a second that its steps are made for. While the object moves, the clips made for its speed are played, and just as fast as it really
    /// moves, so that feet stay where they are put. The float only says then that it walks by itself.
    /// </summary>
    [Authored] public float GaitSpeed { get; set; }
}

public sealed class ControllerTransition
{
    /// <summary>A state or a group; empty for any.</summary>
    [Authored] public string From { get; set; } = "";
    [Authored] public string To { get; set; } = "";
    /// <summary>All must hold: "Happy" (a trigger or a truth), "!Tired", "Wind > 0.5".</summary>
    [Authored] public string[] When { get; set; } = [];
    /// <summary>The part of the clip that must have been played; all of it, if there is no other condition.</summary>
    [Authored] public float? After { get; set; }
    /// <summary>Seconds for the way from one pose to the other.</summary>
    [Authored] public float Over { get; set; } = 0.15f;
}
