using Kestry.Cameras;
using Kestry.Tagging;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>Where shimmer flies to, in the interface's world.</summary>
public interface IShimmerTarget
{
    Vector3 ShimmerTargetPosition { get; }
}

/// <summary>
/// Carries a shimmer from its place in the world into the bar. It flies over the place, before a camera of its own: the interface's world is
/// hundreds of units high, and a shimmer would be a speck in it.
/// </summary>
public sealed class ShimmerCollectBehaviour : TokenCollectBehaviour
{
    private static readonly TaggedGameObjectLocator s_locator = new();

    [Authored] private float _maxTokenToBarAnimationDuration = 1, _minTokenToBarAnimationDuration = 0.7f;
    [Authored] private Curve _moveToBarSpeedCurve = Curve.Linear();
    [Authored] private Tag _tokenBarTag = ShimmerTags.ShimmerUI;
    [Authored] private Tag _tokenCameraTag = Tag.None;
    /// <summary>What is seen of it.</summary>
    [Authored] private List<SceneObject?> _visuals = [];
    /// <summary>First it takes a swing, in units of the interface.</summary>
    [Authored] private float _windUpDuration = 0.5f;
    [Authored] private Vector3 _windUpOffset = new(0, -25, 0);

    private bool _isActive;
    private Camera? _gui, _tokenCamera;
    private IShimmerTarget? _target;
    private Vector3 _initialPosition;

    protected override void OnDisabled()
    {
        _isActive = false;
        SetLayer(_visuals, "Default");
        Tweens.Kill(Object);
    }

    public override void Activate()
    {
        if (_isActive) return;
        _isActive = true;
        _gui = GetGuiCamera();
        _tokenCamera = s_locator.GetNearest(_tokenCameraTag, Vector3.Zero)?.Get<Camera>();
        _target = FindTarget(_tokenBarTag, s_locator);
        _initialPosition = Transform.Position;
        if (_gui != null && Camera.Main is { } main)
        {
            _initialPosition = RemapWorldPoint(_initialPosition, main, _gui);
            SetLayer(_visuals, "GUI");
        }
        var start = _initialPosition;
        new Sequence()
            .Append(Tweens.Value(0, 1, _windUpDuration, t => Place(_initialPosition = start + _windUpOffset * t)))
            .Append(Tweens.Value(0, 1, Dice.Range(_minTokenToBarAnimationDuration, _maxTokenToBarAnimationDuration), Fly).Ease(Ease.Linear))
            .Id(Object).Target(this).OnComplete(Finish);
    }

    /// <summary>It is there, whatever was left of its way.</summary>
    public void Finish()
    {
        if (!_isActive) return;
        _isActive = false;
        Tweens.Kill(Object);
        SetLayer(_visuals, "Default");
        OnCompleted();
    }

    /// <summary>In an arc about a point behind the screen.</summary>
    private void Fly(float t)
    {
        var target = PlaceOf(_target, _initialPosition);
        var pivot = _initialPosition + target;
        Place(pivot + Maths.Slerp(_initialPosition - pivot, target - pivot, _moveToBarSpeedCurve.At(t)));
    }

    private void Place(Vector3 position)
    {
        if (_gui != null && _tokenCamera != null)
        {
            var seen = _gui.WorldToScreen(position);
            position = _tokenCamera.ScreenToWorld(seen.WithZ((_tokenCamera.Near + _tokenCamera.Far) / 2));
        }
        Transform.Position = position;
    }

    // ---- Where things are on the screen ----

    public static Camera? GetGuiCamera() => CameraManager.IsInstanceNull ? null : CameraManager.Instance.GUICamera;

    /// <summary>The bar's place, as far away as the position; without a bar the position itself.</summary>
    public static Vector3 GetTargetPosition(Vector3 position, Tag tag, TaggedGameObjectLocator locator)
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentNullException.ThrowIfNull(locator);
        return PlaceOf(FindTarget(tag, locator), position);
    }

    private static IShimmerTarget? FindTarget(Tag tag, TaggedGameObjectLocator locator) => GetGuiCamera() == null ? null : locator.GetNearest(tag, Vector3.Zero)?.Get<IShimmerTarget>();
    private static Vector3 PlaceOf(IShimmerTarget? target, Vector3 position) => target?.ShimmerTargetPosition.WithZ(position.Z) ?? position;

    /// <summary>The point that one camera shows where the other one shows the given one.</summary>
    public static Vector3 RemapWorldPoint(Vector3 point, Camera source, Camera destination)
    {
        ArgumentNullException.ThrowIfNull(source);
        ArgumentNullException.ThrowIfNull(destination);
        return destination.ScreenToWorld(source.WorldToScreen(point));
    }

    public static void SetLayer(IEnumerable<SceneObject?> objects, string layerName)
    {
        int number = Layers.Find(layerName);
        foreach (var part in objects)
            if (part != null) part.Layer = number;
    }
}
