namespace Engine;

/// <summary>Defines which clips an <see cref="Animator"/> plays, and the transitions between them.</summary>
/// <example>
/// A controller is written as a settings file:
/// <code>
/// {"type": "Controller", "Model": "Models/Windmill", "Floats": {"Wind": 0}, "Triggers": ["Stop"],
///  "Layers": [{"States": {"Turning": {"Clip": "Turn", "SpeedBy": "Wind"}, "Stopping": {"Clip": "Stop"}},
///              "Transitions": [{"To": "Stopping", "When": ["Stop"]},
///                              {"From": "Stopping", "To": "Turning", "When": ["Wind > 0.1"], "After": 1}]}]}
/// </code>
/// </example>
public class Controller : SettingsAsset
{
    private ControllerPlan? _plan;

    /// <summary>
    /// The model whose clips are played. If the animated object has its own clips of the same names, those are played
    /// instead, because they fit its size.
    /// </summary>
    [Authored] public Model? Model { get; set; }
    [Authored] private Clip[] clips { get; set; } = [];

    /// <summary>The float parameters by name, with their initial values.</summary>
    /// <remarks>Code sets the values on each animator.</remarks>
    [Authored] public Dictionary<string, float> Floats { get; set; } = [];
    [Authored] public Dictionary<string, int> Ints { get; set; } = [];
    [Authored] public Dictionary<string, bool> Bools { get; set; } = [];
    /// <summary>Names of parameters that are reset after a transition has used them.</summary>
    [Authored] public string[] Triggers { get; set; } = [];
    [Authored] public ControllerLayer[] Layers { get; set; } = [];

    /// <summary>Additional clip events, by the name of the clip. Model files cannot contain events.</summary>
    [Authored] public Dictionary<string, ClipEvent[]> Events { get; set; } = [];

    /// <summary>
    /// If true, each clip has a trigger of the same name, which plays the clip whatever the current state is.
    /// </summary>
    /// <remarks>
    /// If true, each clip also calls the methods "OnAnimationClipStart" and "OnAnimationClipEnd". The float "__Speed__"
    /// sets the speed of the clips, except in states that the controller's file defines. Always true for a controller
    /// without layers, whose object does not move until a trigger is set.
    /// </remarks>
    [Authored] public bool PlaysByName { get; set; }

    /// <summary>Number of empty clips to add, called "Custom000" and so on.</summary>
    /// <remarks>They can be replaced with other clips while the game runs.</remarks>
    [Authored] public int Placeholders { get; set; }

    /// <summary>
    /// All clips that the controller can play: those of the model, additional clips and placeholders. Setting this
    /// property replaces only the additional clips.
    /// </summary>
    public virtual Clip[] Clips
    {
        get => Plan.Clips;
        set
        {
            clips = value;
            _plan = null;
        }
    }

    internal virtual ControllerPlan Plan => _plan ??= new(this, clips);

    /// <summary>
    /// Returns the clip to play instead of <paramref name="planned"/>, or <paramref name="planned"/> itself if it was
    /// not replaced.
    /// </summary>
    internal virtual Clip Resolve(Clip planned) => planned;
    /// <summary>A version number. It changes when <see cref="Resolve"/> may return other clips than before.</summary>
    internal virtual int Version => 0;

    /// <summary>
    /// Resolves all names in the file now, so that errors are logged when the file is loaded, not when an object is
    /// first animated.
    /// </summary>
    protected internal override void OnFieldsRestored()
    {
        PlaysByName |= Layers.Length == 0;
        _ = Plan;
    }
}

/// <summary>A set of states, of which one is played at a time.</summary>
/// <remarks>Each layer is applied on top of those before it.</remarks>
public sealed class ControllerLayer
{
    [Authored] public string Name { get; set; } = "Base";
    [Authored] public float Weight { get; set; } = 1;
    /// <summary>
    /// Adds the movement of this layer to the pose of the previous layers, instead of replacing that pose.
    /// </summary>
    [Authored] public bool IsAdditive { get; set; }
    /// <summary>
    /// Paths of the objects that this layer moves, written like <see cref="ClipTrack.Path"/>. The children of these
    /// objects are included. Empty for all objects.
    /// </summary>
    [Authored] public string[] Mask { get; set; } = [];
    /// <summary>Name of the initial state. By default the first one.</summary>
    [Authored] public string Start { get; set; } = "";
    /// <summary>States by name. "Sitting/Down" is the state "Down" of the group "Sitting".</summary>
    [Authored] public Dictionary<string, ControllerState> States { get; set; } = [];
    /// <summary>Behaviours for all states of a group, by the name of the group.</summary>
    [Authored] public Dictionary<string, StateBehaviour[]> Groups { get; set; } = [];
    /// <summary>The first transition whose conditions are met is taken.</summary>
    [Authored] public ControllerTransition[] Transitions { get; set; } = [];
}

public sealed class ControllerState
{
    /// <summary>Name of the clip. Empty for a state in which nothing moves.</summary>
    [Authored] public string Clip { get; set; } = "";
    /// <summary>Clips to blend between, depending on the value of the float <see cref="BlendBy"/>.</summary>
    [Authored] public BlendPoint[] Blend { get; set; } = [];
    [Authored] public string BlendBy { get; set; } = "";
    [Authored] public float Speed { get; set; } = 1;
    /// <summary>Name of an entry of <see cref="Controller.Floats"/>.</summary>
    /// <remarks>The speed is multiplied by its value. A negative speed plays the clip backwards.</remarks>
    [Authored] public string SpeedBy { get; set; } = "";
    /// <summary>
    /// If null, a state with a single clip loops if the clip does, and a state that blends several clips always loops.
    /// </summary>
    [Authored] public bool? Loops { get; set; }
    /// <summary>
    /// Starts the clip at a different time on each object, so that characters side by side do not blink and breathe in
    /// unison.
    /// </summary>
    [Authored] public bool IsStaggered { get; set; }
    [Authored] public StateBehaviour[] Behaviours { get; set; } = [];
}

public sealed class BlendPoint
{
    [Authored] public string Clip { get; set; } = "";
    /// <summary>The value of the float <see cref="ControllerState.BlendBy"/> at which only this clip plays.</summary>
    [Authored] public float At { get; set; }
    /// <summary>
    /// The speed in metres per second at which the character walks in this clip. Zero if it does not walk.
    /// </summary>
    /// <remarks>
    /// While the character moves, the clip with the closest speed is played, a little faster or slower so that the feet
    /// do not slide. For a character that is carried or pushed without walking, set the float that
    /// <see cref="ControllerState.BlendBy"/> names to 0.
    /// </remarks>
    [Authored] public float GaitSpeed { get; set; }
}

public sealed class ControllerTransition
{
    /// <summary>Name of a state or a group. Empty for any state.</summary>
    [Authored] public string From { get; set; } = "";
    [Authored] public string To { get; set; } = "";
    /// <summary>Conditions, which must all be met: "Happy" (a trigger or a bool), "!Tired", "Wind > 0.5".</summary>
    [Authored] public string[] When { get; set; } = [];
    /// <summary>Fraction of the clip that must have been played before this transition.</summary>
    /// <remarks>The default is 1 if there are no other conditions, or else 0.</remarks>
    [Authored] public float? After { get; set; }
    /// <summary>Seconds in which the pose changes from the old state to the new one.</summary>
    [Authored] public float Over { get; set; } = 0.15f;
}
