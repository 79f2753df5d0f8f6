using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>
/// Registers the area of the screen that a UI element covers, so that off-screen markers are not placed there.
/// </summary>
public sealed class UIOccupyArea : Component
{
    private const float ToleranceSquared = 1e-10f;

    [Authored] private BoxCollider2D? _occupyArea = null;
    /// <summary>Name of the area. The area is only registered while it has a name.</summary>
    [Authored] private string _occupyAreaKey = "";
    private Rect _occupyAreaRect;
    private bool _isInService;

    public string OccupyAreaKey
    {
        get => _occupyAreaKey;
        set
        {
            Unregister();
            _occupyAreaKey = value;
            Register();
        }
    }

    private static UIService? Service => CoreServices.Get<IUIService>() as UIService;

    protected override void OnEnabled()
    {
        _isInService = false;
        Register();
    }

    protected override void OnDisabled() => Unregister();

    protected override void Update()
    {
        if (_occupyAreaKey.Length == 0) return;
        Register();
        if (_occupyArea == null || !_isInService || Service is not { } service) return;
        var area = GetArea();
        bool isSamePlace = Vector2.DistanceSquared(area.Center, _occupyAreaRect.Center) < ToleranceSquared;
        bool isSameSize = Vector2.DistanceSquared(area.Size, _occupyAreaRect.Size) < ToleranceSquared;
        if (isSamePlace && isSameSize) return;
        _occupyAreaRect = area;
        service.SetOccupiedSpace(_occupyAreaKey, area);
    }

    private void Register()
    {
        if (!IsActiveAndEnabled || _isInService || _occupyAreaKey.Length == 0) return;
        if (_occupyArea == null || Service is not { } service) return;
        _occupyAreaRect = GetArea();
        service.SetOccupiedSpace(_occupyAreaKey, _occupyAreaRect);
        _isInService = true;
    }

    private void Unregister()
    {
        if (_occupyAreaKey.Length > 0) Service?.RemoveOccupiedSpace(_occupyAreaKey);
        _isInService = false;
    }

    private Rect GetArea()
    {
        var bounds = _occupyArea!.Bounds;
        return Rect.Between(bounds.Min.XY(), bounds.Max.XY());
    }
}
