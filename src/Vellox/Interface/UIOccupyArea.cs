using Kestry.Core;
using Kestry.UI;

namespace Kestry.Vellox.UI;

/// <summary>Keeps the part of the screen that an element takes up known, so that markers of things far away keep out of it.</summary>
public sealed class UIOccupyArea : Component
{
    private const float SameSquared = 1e-10f;

    [Authored] private BoxCollider2D? _occupyArea = null;
    [Authored] private string _occupyAreaKey = "";
    private Rect _occupyAreaRect;
    private bool _isInService;

    public string OccupyAreaKey
    {
        get => _occupyAreaKey;
        set
        {
            Withdraw();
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

    protected override void OnDisabled() => Withdraw();

    protected override void Update()
    {
        if (_occupyAreaKey.Length == 0) return;
        Register();
        if (_occupyArea == null || !_isInService || Service is not { } service) return;
        var now = Area();
        if (Vector2.DistanceSquared(now.Center, _occupyAreaRect.Center) < SameSquared && Vector2.DistanceSquared(now.Size, _occupyAreaRect.Size) < SameSquared) return;
        _occupyAreaRect = now;
        service.SetOccupiedSpace(_occupyAreaKey, now);
    }

    private void Register()
    {
        if (!IsActiveAndEnabled || _isInService || _occupyAreaKey.Length == 0 || _occupyArea == null || Service is not { } service) return;
        _occupyAreaRect = Area();
        service.SetOccupiedSpace(_occupyAreaKey, _occupyAreaRect);
        _isInService = true;
    }

    private void Withdraw()
    {
        if (_occupyAreaKey.Length > 0) Service?.RemoveOccupiedSpace(_occupyAreaKey);
        _isInService = false;
    }

    private Rect Area()
    {
        var bounds = _occupyArea!.Bounds;
        return Rect.Between(bounds.Min.XY(), bounds.Max.XY());
    }
}
