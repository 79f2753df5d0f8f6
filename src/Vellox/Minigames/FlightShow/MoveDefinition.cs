using Kestry.Animations;
using Kestry.Splines;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>A figure: how it is flown, which is also how it is drawn, and the ways there and back.</summary>
public sealed class MoveDefinition : SettingsAsset
{
    public const string ICON_PREFIX = "Icon_";
    private const string DentPrefix = "Dent_";

    /// <summary>Also the id of the item by which a child owns it.</summary>
    [Authored] private string _id = "";
    [Authored] private SplineDefinition _startSpline = new();
    [Authored] private SplineDefinition _moveSpline = new();
    /// <summary>After one that is not the last.</summary>
    [Authored] private SplineDefinition _backToStartSpline = new();
    /// <summary>After the last one.</summary>
    [Authored] private SplineDefinition _toCenterSpline = new();
    /// <summary>To be drawn over.</summary>
    [Authored] private AssetReference? _sprite = null;

    public string ID => _id;
    public SplineDefinition StartSplineDefinition => _startSpline;
    public SplineDefinition MoveSplineDefinition => _moveSpline;
    public SplineDefinition BackToStartSplineDefinition => _backToStartSpline;
    public SplineDefinition ToCenterSplineDefinition => _toCenterSpline;
    public AssetReference? Sprite => _sprite;
    /// <summary>Its picture in the atlas.</summary>
    public string IconSpriteID => ICON_PREFIX + _id;
    /// <summary>There, too: its shape in the wood of the tray, before a child owns it.</summary>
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
    /// <summary>In the order in which they come.</summary>
    [Authored] public List<SplineAnimation> SplineAnimations { get; private set; } = [];
}

/// <summary>Somewhere on the way the friend does something.</summary>
[Known]
public sealed class SplineAnimation
{
    /// <summary>Part of the whole way.</summary>
    [Authored] public float Ratio { get; private set; }
    [Authored] public AnimatorParameter AnimationParameter { get; private set; } = new();
}

/// <summary>All figures that there are, in the order of the tray.</summary>
public sealed class MoveCollection : SettingsAsset
{
    [Authored] private MoveDefinition[] _moves = [];

    public IReadOnlyList<MoveDefinition> Moves => _moves;
}
