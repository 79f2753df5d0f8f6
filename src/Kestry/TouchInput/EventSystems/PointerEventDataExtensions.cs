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
        (self.PointerId, self.Button) = (eventData.PointerId, eventData.Button);
        (self.Position, self.Delta, self.PressPosition, self.ScrollDelta) = (eventData.Position, eventData.Delta, eventData.PressPosition, eventData.ScrollDelta);
        (self.WorldPosition, self.WorldNormal) = (eventData.WorldPosition, eventData.WorldNormal);
        (self.CurrentRay, self.PressRay) = (eventData.CurrentRay, eventData.PressRay);
        (self.EnterObject, self.DragObject, self.ClickObject, self.RawPressObject) = (eventData.EnterObject, eventData.DragObject, eventData.ClickObject, eventData.RawPressObject);
        (self.ClickTime, self.ClickCount, self.EligibleForClick) = (eventData.ClickTime, eventData.ClickCount, eventData.EligibleForClick);
        (self.UseDragThreshold, self.Dragging) = (eventData.UseDragThreshold, eventData.Dragging);
        (self.FullyExited, self.Reentered) = (eventData.FullyExited, eventData.Reentered);
        (self.Pressure, self.TangentialPressure, self.Twist) = (eventData.Pressure, eventData.TangentialPressure, eventData.Twist);
        (self.AltitudeAngle, self.AzimuthAngle) = (eventData.AltitudeAngle, eventData.AzimuthAngle);
        (self.Radius, self.RadiusVariance) = (eventData.Radius, eventData.RadiusVariance);
    }
}
