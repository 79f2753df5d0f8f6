namespace Engine.Tests;

/// <summary>Writes down what the physics tells it.</summary>
public sealed class ContactRecorder : Component
{
    public readonly List<string> Events = [];
    public Action<string>? Also;
    public Vector3 Velocity { get; private set; }

    private void Write(string what)
    {
        Events.Add(what);
        Also?.Invoke(what);
    }

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        Velocity = velocity;
        Write($"touch {other.Name}");
    }

    protected override void OnContactEnded(SceneObject other) => Write($"part {other.Name}");
    protected override void OnTriggerEntered(Collider other) => Write($"enter {other.Name}");
    protected override void OnTriggerStayed(Collider other) => Write($"stay {other.Name}");
    protected override void OnTriggerExited(Collider other) => Write($"exit {other.Name}");
    protected override void OnTriggerEntered(Collider2D other) => Write($"enter {other.Name}");
    protected override void OnTriggerStayed(Collider2D other) => Write($"stay {other.Name}");
    protected override void OnTriggerExited(Collider2D other) => Write($"exit {other.Name}");
    protected override void OnJointBroke(float force) => Write("broke");
}
