using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>Contacts of solid colliders, and whatever is in a trigger.</summary>
internal sealed class ContactTracker3D : ContactTracker<Collider>
{
    private const float TouchGap = 0.002f, PartGap = 0.02f;   // resting things tremble: a contact ends later than it begins

    protected override bool HasShape(Collider collider) => collider.Shape is not null;
    protected override bool HandlesContacts(Collider collider) => collider.HandlesContacts;
    protected override bool IsTrigger(Collider collider) => collider.IsTrigger;

    protected override void FindNear(Collider collider, List<Collider> into)
    {
        var box = ((RigidBodyShape)collider.Shape!).WorldBoundingBox;
        ColliderCollector.Box(Box.Between(box.Min - new Vector3(PartGap), box.Max + new Vector3(PartGap)), into);
    }

    protected override bool AreTouching(Collider a, Collider b, bool isTrigger, bool wereBefore) =>
        !ReferenceEquals(a.Body, b.Body) && Gap(a.Shape!, b.Shape!) is var gap && (isTrigger ? gap <= 0 : gap <= (wereBefore ? PartGap : TouchGap));

    public static float Gap(IShape a, IShape b)
    {
        if (a is not ConvexShape) (a, b) = (b, a);
        return a is ConvexShape solid ? b.Gap(solid, solid.RigidBody.Orientation, solid.RigidBody.Position) : float.MaxValue;     // ground never meets ground
    }

    protected override void Notify(ContactChange news, Collider to, Collider other, bool isTrigger)
    {
        var owner = to.Rigidbody?.Object;
        Tell(to.Object);
        if (owner is not null && !ReferenceEquals(owner, to.Object)) Tell(owner);

        void Tell(SceneObject o)
        {
            if (isTrigger)
            {
                if (news == ContactChange.Began) Call(o, other, static (c, other) => c.OnTriggerEntered(other));
                else if (news == ContactChange.Stayed) Call(o, other, static (c, other) => c.OnTriggerStayed(other));
                else Call(o, other, static (c, other) => c.OnTriggerExited(other));
                return;
            }
            var whole = other.Rigidbody?.Object ?? other.Object;
            if (news == ContactChange.Began)
            {
                var velocity = (other.Body?.Velocity ?? Vector3.Zero) - (to.Body?.Velocity ?? Vector3.Zero);
                Call(o, (whole, velocity), static (c, contact) => c.OnContactBegan(contact.whole, contact.velocity));
            }
            else if (news == ContactChange.Ended) Call(o, whole, static (c, whole) => c.OnContactEnded(whole));
        }
    }
}
