using Kestry.Animations;
using Kestry.Splines;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// A move: an aerobatic figure of the flight show, such as a loop. Contains the spline that the player draws and the
/// character flies, and the splines before and after it.
/// </summary>
public sealed class MoveDefinition : SettingsAsset
{
    public const string ICON_PREFIX = "Icon_";
    private const string DentPrefix = "Dent_";

    /// <summary>Also the ID of the inventory item that unlocks the figure.</summary>
    [Authored] private string _id = "";
    [Authored] private SplineDefinition _startSpline = new();
    [Authored] private SplineDefinition _moveSpline = new();
    /// <summary>
    /// The character flies along this spline after the aerobatic figure, unless the figure is the last one of the show.
    /// </summary>
    [Authored] private SplineDefinition _backToStartSpline = new();
    /// <summary>
    /// If this aerobatic figure is the last one of the show, the character flies along this spline afterwards.
    /// </summary>
    [Authored] private SplineDefinition _toCenterSpline = new();
    /// <summary>Image of the figure, which the player traces.</summary>
    [Authored] private AssetReference? _sprite = null;

    public string ID => _id;
    public SplineDefinition StartSplineDefinition => _startSpline;
    public SplineDefinition MoveSplineDefinition => _moveSpline;
    public SplineDefinition BackToStartSplineDefinition => _backToStartSpline;
    public SplineDefinition ToCenterSplineDefinition => _toCenterSpline;
    public AssetReference? Sprite => _sprite;
    /// <summary>Name of the icon in the sprite atlas.</summary>
    public string IconSpriteID => ICON_PREFIX + _id;
    /// <summary>
    /// Name of the atlas sprite that shows a dent in the wood of the tray, in the shape of the aerobatic figure. It is
    /// shown until the player owns the figure.
    /// </summary>
    public string DentSpriteID => DentPrefix + _id;
}

[Known]
public sealed class SplineDefinition
{
    [Authored] public SplineAsset? Spline { get; private set; }
    [Authored] public SplineAnimationData SplineAnimationData { get; private set; } = new();
}

[Known]
public sealed class SplineAnimationData
{
    /// <summary>Sorted by <see cref="SplineAnimation.Ratio"/>.</summary>
    [Authored] public List<SplineAnimation> SplineAnimations { get; private set; } = [];
}

/// <summary>An animation of the character at some point of the spline.</summary>
[Known]
public sealed class SplineAnimation
{
    /// <summary>
    /// The point of the spline at which the animation starts, from 0 (start of the spline) to 1 (its end).
    /// </summary>
    [Authored] public float Ratio { get; private set; }
    [Authored] public AnimatorParameter AnimationParameter { get; private set; } = new();
}

/// <summary>All aerobatic figures, in the order in which the tray shows them.</summary>
public sealed class MoveCollection : SettingsAsset
{
    [Authored] private MoveDefinition[] _moves = [];

    public IReadOnlyList<MoveDefinition> Moves => _moves;
}
