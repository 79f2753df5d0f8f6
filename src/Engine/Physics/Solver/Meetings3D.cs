using Jitter2.Collision.Shapes;

namespace Engine;

/// <summary>Contacts of solid colliders, and whatever is in a trigger.</summary>
internal sealed class Meetings3D : Meetings<Collider>
{
    private const float TouchGap = 0.002f, PartGap = 0.02f;   // resting things tremble: a contact ends later than it begins

    protected override bool IsThere(Collider collider) => collider.Shape is not null;
    protected override bool Hears(Collider collider) => collider.HearsMeetings;
    protected override bool IsTrigger(Collider collider) => collider.IsTrigger;

    protected override void FindNear(Collider collider, List<Collider> into)
    {
        var box = ((RigidBodyShape)collider.Shape!).WorldBoundingBox;
        Near.Box(Box.Between(box.Min - new Vector3(PartGap), box.Max + new Vector3(PartGap)), into);
    }

    protected override bool AreTogether(Collider a, Collider b, bool isTrigger, bool wereBefore) =>
        !ReferenceEquals(a.Body, b.Body) && Gap(a.Shape!, b.Shape!) is var gap && (isTrigger ? gap <= 0 : gap <= (wereBefore ? PartGap : TouchGap));

    public static float Gap(IShape a, IShape b)
    {
        if (a is not Solid) (a, b) = (b, a);
        return a is Solid solid ? b.Gap(solid, solid.RigidBody.Orientation, solid.RigidBody.Position) : float.MaxValue;     // ground never meets ground
    }

    protected override void Tell(News news, Collider to, Collider other, bool isTrigger)
    {
        var owner = to.Rigidbody?.Object;
        Tell(to.Object);
        if (owner is not null && !ReferenceEquals(owner, to.Object)) Tell(owner);

        void Tell(SceneObject o)
        {
            if (isTrigger)
            {
                if (news == News.Begun) Call(o, other, static (c, other) => c.OnTriggerEntered(other));
                else if (news == News.Lasts) Call(o, other, static (c, other) => c.OnTriggerStayed(other));
                else Call(o, other, static (c, other) => c.OnTriggerExited(other));
                return;
            }
            var whole = other.Rigidbody?.Object ?? other.Object;
            if (news == News.Begun)
            {
                var velocity = (other.Body?.Velocity ?? Vector3.Zero) - (to.Body?.Velocity ?? Vector3.Zero);
                Call(o, (whole, velocity), static (c, contact) => c.OnContactBegan(contact.whole, contact.velocity));
            }
            else if (news == News.Ended) Call(o, whole, static (c, whole) => c.OnContactEnded(whole));
        }
    }
}
