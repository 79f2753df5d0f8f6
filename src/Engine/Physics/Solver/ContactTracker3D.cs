using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>Tracks contacts between solid colliders, and which colliders are in a trigger.</summary>
internal sealed class ContactTracker3D : ContactTracker<Collider>
{
    // Metres. A contact begins when the gap is at most MaxTouchGap, and ends above MinSeparation, which is larger
    // because objects at rest tremble.
    private const float MaxTouchGap = 0.002f, MinSeparation = 0.02f;

    protected override bool HasShape(Collider collider) => collider.Shape is not null;
    protected override bool HandlesContacts(Collider collider) => collider.HandlesContacts;
    protected override bool IsTrigger(Collider collider) => collider.IsTrigger;

    protected override void FindNear(Collider collider, List<Collider> into)
    {
        var box = ((RigidBodyShape)collider.Shape!).WorldBoundingBox;
        var margin = new Vector3(MinSeparation);
        ColliderCollector.Box(Box.Between(box.Min - margin, box.Max + margin), into);
    }

    protected override bool AreTouching(Collider a, Collider b, bool isTrigger, bool wereBefore)
    {
        if (ReferenceEquals(a.Body, b.Body)) return false;
        float gap = Gap(a.Shape!, b.Shape!);
        if (isTrigger) return gap <= 0;
        return gap <= (wereBefore ? MinSeparation : MaxTouchGap);
    }

    public static float Gap(IShape a, IShape b)
    {
        if (a is not ConvexShape) (a, b) = (b, a);
        // The gap between two ground meshes is not measured, because neither of them can move into the other.
        if (a is not ConvexShape convexShape) return float.MaxValue;
        return b.Gap(convexShape, convexShape.RigidBody.Orientation, convexShape.RigidBody.Position);
    }

    protected override void Notify(ContactChange change, Collider to, Collider other, bool isTrigger)
    {
        // Hundreds of colliders are always in a trigger, such as the ground below an NPC, and hardly any has to know.
        if (change == ContactChange.Stayed && !to.HandlesStays) return;
        var owner = to.Rigidbody?.Object;
        NotifyObject(to.Object);
        if (owner is not null && !ReferenceEquals(owner, to.Object)) NotifyObject(owner);

        void NotifyObject(SceneObject o)
        {
            if (isTrigger)
            {
                if (change == ContactChange.Began) Call(o, other, static (c, other) => c.OnTriggerEntered(other));
                else if (change == ContactChange.Stayed) Call(o, other, static (c, other) => c.OnTriggerStayed(other));
                else Call(o, other, static (c, other) => c.OnTriggerExited(other));
                return;
            }
            var otherObject = other.Rigidbody?.Object ?? other.Object;
            if (change == ContactChange.Began)
            {
                var velocity = (other.Body?.Velocity ?? Vector3.Zero) - (to.Body?.Velocity ?? Vector3.Zero);
                var contact = (otherObject, velocity);
                Call(o, contact, static (c, contact) => c.OnContactBegan(contact.otherObject, contact.velocity));
            }
            else if (change == ContactChange.Ended)
            {
                Call(o, otherObject, static (c, otherObject) => c.OnContactEnded(otherObject));
            }
        }
    }
}
