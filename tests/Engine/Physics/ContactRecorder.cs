namespace Engine.Tests;

/// <summary>Records all contact and trigger events, and lets a test react to them.</summary>
public sealed class ContactRecorder : Component
{
    public readonly List<string> Events = [];
    public Action<string>? OnEvent;
    public Vector3 Velocity { get; private set; }

    private void Record(string name)
    {
        Events.Add(name);
        OnEvent?.Invoke(name);
    }

    protected override void OnContactBegan(SceneObject other, Vector3 velocity)
    {
        Velocity = velocity;
        Record($"touch {other.Name}");
    }

    protected override void OnContactEnded(SceneObject other) => Record($"part {other.Name}");
    protected override void OnTriggerEntered(Collider other) => Record($"enter {other.Name}");
    protected override void OnTriggerStayed(Collider other) => Record($"stay {other.Name}");
    protected override void OnTriggerExited(Collider other) => Record($"exit {other.Name}");
    protected override void OnTriggerEntered(Collider2D other) => Record($"enter {other.Name}");
    protected override void OnTriggerStayed(Collider2D other) => Record($"stay {other.Name}");
    protected override void OnTriggerExited(Collider2D other) => Record($"exit {other.Name}");
    protected override void OnJointBroke(float force) => Record("broke");
}
