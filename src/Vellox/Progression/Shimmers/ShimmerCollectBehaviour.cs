using Kestry.Cameras;
using Kestry.Tagging;
using Kestry.Vellox.Tokens;

namespace Kestry.Vellox.Progression;

/// <summary>The place on the screen to which collected shimmers fly.</summary>
/// <remarks>Its position is in the world space of the UI.</remarks>
public interface IShimmerTarget
{
    Vector3 ShimmerTargetPosition { get; }
}

/// <summary>Moves a collected shimmer from its position in the stage into the bar.</summary>
/// <remarks>
/// During the flight, a separate camera draws the shimmer in front of the stage. The UI camera can't be used for this:
/// the UI's world space is hundreds of units high, so the shimmer would look tiny in it.
/// </remarks>
public sealed class ShimmerCollectBehaviour : TokenCollectBehaviour
{
    private static readonly TaggedGameObjectLocator s_locator = new();

    [Authored] private float _maxTokenToBarAnimationDuration = 1, _minTokenToBarAnimationDuration = 0.7f;
    /// <summary>
    /// Not a speed: the completed part of the path into the bar, depending on the elapsed part of the duration. Both
    /// are from 0 to 1.
    /// </summary>
    [Authored] private Curve _moveToBarSpeedCurve = Curve.Linear();
    [Authored] private Tag _tokenBarTag = ShimmerTags.ShimmerUI;
    [Authored] private Tag _tokenCameraTag = Tag.None;
    /// <summary>The visible parts of the shimmer.</summary>
    /// <remarks>They are on the UI layer while the shimmer flies into the shimmer bar.</remarks>
    [Authored] private List<SceneObject?> _visuals = [];
    /// <summary>
    /// Before the flight, the shimmer winds up: it moves by this offset in UI units, for this duration in seconds.
    /// </summary>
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
        float flightDuration = Dice.Range(_minTokenToBarAnimationDuration, _maxTokenToBarAnimationDuration);
        new Sequence()
            .Append(Tweens.Value(0, 1, _windUpDuration, t => SetPosition(_initialPosition = start + _windUpOffset * t)))
            .Append(Tweens.Value(0, 1, flightDuration, Fly).Ease(Ease.Linear))
            .Id(Object).Target(this).OnComplete(Finish);
    }

    /// <summary>Completes the flight immediately.</summary>
    public void Finish()
    {
        if (!_isActive) return;
        _isActive = false;
        Tweens.Kill(Object);
        SetLayer(_visuals, "Default");
        OnCompleted();
    }

    /// <summary>Moves the shimmer in an arc around a point behind the screen.</summary>
    private void Fly(float t)
    {
        var target = GetPositionOf(_target, _initialPosition);
        var pivot = _initialPosition + target;
        SetPosition(pivot + Maths.Slerp(_initialPosition - pivot, target - pivot, _moveToBarSpeedCurve.At(t)));
    }

    private void SetPosition(Vector3 position)
    {
        if (_gui != null && _tokenCamera != null)
        {
            var screenPosition = _gui.WorldToScreen(position);
            position = _tokenCamera.ScreenToWorld(screenPosition.WithZ((_tokenCamera.Near + _tokenCamera.Far) / 2));
        }
        Transform.Position = position;
    }

    // ---- Screen positions ----

    public static Camera? GetGuiCamera() => CameraManager.IsInstanceNull ? null : CameraManager.Instance.GUICamera;

    /// <summary>
    /// Returns the position of the <see cref="IShimmerTarget"/> with this tag, but with the depth of
    /// <paramref name="position"/>. If there is no such target, returns <paramref name="position"/> unchanged.
    /// </summary>
    public static Vector3 GetTargetPosition(Vector3 position, Tag tag, TaggedGameObjectLocator locator)
    {
        ArgumentNullException.ThrowIfNull(tag);
        ArgumentNullException.ThrowIfNull(locator);
        return GetPositionOf(FindTarget(tag, locator), position);
    }

    private static IShimmerTarget? FindTarget(Tag tag, TaggedGameObjectLocator locator) =>
        GetGuiCamera() == null ? null : locator.GetNearest(tag, Vector3.Zero)?.Get<IShimmerTarget>();
    private static Vector3 GetPositionOf(IShimmerTarget? target, Vector3 position) =>
        target?.ShimmerTargetPosition.WithZ(position.Z) ?? position;

    /// <summary>
    /// Returns the point that has the same screen position in the destination camera as the given point has in the
    /// source camera.
    /// </summary>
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
