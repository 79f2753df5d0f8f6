using Kestry.TouchInput;

namespace Kestry.Characters;

// This file leads the character in front of the object on which a touch has landed, such as a house.
public sealed partial class CameraTouchHandler
{
    private const float MinSlide = 1;                       // metres, from one house to the next

    // Where the touch leads if it has begun on an object, such as a house, and has not left it since.
    private Vector3? _groundBeforeObject;
    // The point under the finger and its position on the screen, when this ground was searched.
    private Vector3 _pointOnObject;
    private Vector2 _positionOfPoint;
    private Vector2 _positionOnObject;                      // where the finger has last been on an object

    /// <summary>True if the finger is on an object that is transparent because it hides the character.</summary>
    /// <remarks>The player then means the ground behind it. Also true if nothing is under the finger.</remarks>
    private bool IsOnFadedObject =>
        _camera == null || FindTouchedObject(_camera, _camera.ScreenRay(_touchPosition)) is null;

    /// <summary>Checks whether the finger has slid to another object, or to the ground.</summary>
    /// <remarks>
    /// The view may also move the object away from under the finger. In this case, the finger still means this object.
    /// </remarks>
    private void FollowToNextObject()
    {
        if (FindObject() is not null)
        {
            _positionOnObject = _touchPosition;
            // A chair that comes between the camera and the object makes no difference.
            float slide = _camera!.ScreenRay(_touchPosition).DistanceTo(_pointOnObject);
            if (slide > MinSlide && TapLimits.HasDrifted(_positionOfPoint, _touchPosition)) LeadToObject();
        }
        else if (TapLimits.HasDrifted(_positionOnObject, _touchPosition)) _groundBeforeObject = null;
    }

    /// <summary>Lets the touch lead to the ground in front of what the player sees under the finger.</summary>
    /// <remarks>Has no effect if this is the ground, the sky or an exit.</remarks>
    private void LeadToObject()
    {
        if (FindObject() is not { } hit) return;
        // The colliders of props are larger than what the player sees of them.
        bool isVisible = hit.Collider is MeshCollider
            || TouchManager.Instance.FindFirst(_touchPosition) is { } first && first != Object;
        if (!isVisible || FindGroundOn(new(hit.Point, -Vector3.UnitY)) is not { } below) return;
        if ((FindReachable(below, MaxMeshDistance) ?? FindGroundBefore(below)) is not { } ground) return;
        if (ExitGate.FindAt(ground) is not null) return;
        (_groundBeforeObject, _pointOnObject) = (ground, hit.Point);
        _positionOfPoint = _positionOnObject = _touchPosition;
    }

    /// <summary>Returns the object under the finger, even if it has faded. Null for the ground and the sky.</summary>
    private Hit? FindObject()
    {
        if (_camera == null) return null;
        var ray = _camera.ScreenRay(_touchPosition);
        int mask = _camera.CullingMask;
        bool isHit = Physics.Raycast(ray, out var hit, float.PositiveInfinity, mask, TriggerMode.Ignore);
        return isHit && !IsGround(hit) ? hit : null;
    }
}
