namespace Kestry.EventSystems.Extensions;

public static class PointerEventDataExtensions
{
    /// <summary>
    /// Copies all data from another event, except for the pressed object, the hovered objects and
    /// <see cref="EventData.IsUsed"/>.
    /// </summary>
    public static void CopyFrom(this PointerEvent self, PointerEvent eventData)
    {
        ArgumentNullException.ThrowIfNull(self);
        ArgumentNullException.ThrowIfNull(eventData);
        self.PointerId = eventData.PointerId;
        self.Button = eventData.Button;
        self.Position = eventData.Position;
        self.Delta = eventData.Delta;
        self.PressPosition = eventData.PressPosition;
        self.ScrollDelta = eventData.ScrollDelta;
        self.WorldPosition = eventData.WorldPosition;
        self.WorldNormal = eventData.WorldNormal;
        self.CurrentRay = eventData.CurrentRay;
        self.PressRay = eventData.PressRay;
        self.EnterObject = eventData.EnterObject;
        self.DragObject = eventData.DragObject;
        self.ClickObject = eventData.ClickObject;
        self.RawPressObject = eventData.RawPressObject;
        self.ClickTime = eventData.ClickTime;
        self.ClickCount = eventData.ClickCount;
        self.EligibleForClick = eventData.EligibleForClick;
        self.UseDragThreshold = eventData.UseDragThreshold;
        self.Dragging = eventData.Dragging;
        self.FullyExited = eventData.FullyExited;
        self.Reentered = eventData.Reentered;
        self.Pressure = eventData.Pressure;
        self.TangentialPressure = eventData.TangentialPressure;
        self.Twist = eventData.Twist;
        self.AltitudeAngle = eventData.AltitudeAngle;
        self.AzimuthAngle = eventData.AzimuthAngle;
        self.Radius = eventData.Radius;
        self.RadiusVariance = eventData.RadiusVariance;
    }
}
