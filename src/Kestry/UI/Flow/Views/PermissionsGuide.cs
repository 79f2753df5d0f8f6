using Kestry.Cameras;
using Kestry.Platforms;

namespace Kestry.Flow;

/// <summary>
/// Surrounds the system dialog that asks for camera access, and points at its "OK" button. Closes when the player has
/// answered.
/// </summary>
/// <remarks>Not used by this app.</remarks>
public class PermissionsGuide : View
{
    [Authored] protected SceneObject? Arrow = null;
    [Authored] protected BoxCollider? TopText = null;
    [Authored] protected BoxCollider? LeftText = null;
    [Authored] protected BoxCollider? RightText = null;
    [Authored] protected BoxCollider? BottomText = null;

    protected override void OnWake()
    {
        base.OnWake();
        if (CameraManager.Instance.GUICamera is { } camera)
        {
            var low = camera.ViewportToWorld(Vector3.Zero);
            var high = camera.ViewportToWorld(Vector3.One);
            Arrange(Permissions.NativePopupBounds, Permissions.NativeOkButtonBounds, low, high);
        }
        if (FlowManager.IsInstanceNull) OnViewLoaded([]);
    }

    private void Arrange(Box popup, Box button, Vector3 low, Vector3 high)
    {
        Place(TopText, new(0, (high.Y + popup.Max.Y) / 2), new(high.X - low.X, high.Y - popup.Max.Y));
        Place(LeftText, new((low.X + popup.Min.X) / 2, 0), new(popup.Min.X - low.X, popup.Size.Y));
        Place(RightText, new((high.X + popup.Max.X) / 2, 0), new(high.X - popup.Max.X, popup.Size.Y));
        Place(BottomText, new(0, (low.Y + popup.Min.Y) / 2), new(high.X - low.X, popup.Min.Y - low.Y));
        if (Arrow == null) return;
        var arrow = Arrow.Transform;
        arrow.Position = new(button.Min.X - 20, button.Min.Y - 40, arrow.Position.Z);
        var direction = button.Center - arrow.Position;
        arrow.Euler = new(0, 0, -MathF.Atan2(direction.X, direction.Y) / Maths.ToRadians);
    }

    private static void Place(BoxCollider? area, Vector2 center, Vector2 size)
    {
        if (area == null) return;
        area.Transform.Position = new(center, area.Transform.Position.Z);
        area.Size = new(Vector2.Abs(size), 1);
    }

    public override void OnViewLoaded(Dictionary<string, object?>? parameters)
    {
        base.OnViewLoaded(parameters);
        if (Permissions.GetDeviceStatus(PermissionMediaType.Camera) == PermissionStatusType.Granted)
            OnPermissionsComplete();
        else
            Request(PermissionMediaType.Camera);
    }

    public virtual void RequestMicPermission() => Request(PermissionMediaType.Mic);

    /// <summary>Called when the player has answered, whatever the answer was.</summary>
    protected virtual void OnPermissionsComplete()
    {
        if (!FlowManager.IsInstanceNull) FlowManager.Instance.TriggerAction("CLOSE");
    }

    private void Request(PermissionMediaType media) =>
        Permissions.RequestPermission(media, Object.Name, nameof(OnPermissionsComplete));
}
