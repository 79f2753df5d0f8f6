namespace Kestry.Timing;

/// <summary>Counts down while its owner calls <see cref="ManagedUpdate()"/> once a frame.</summary>
/// <remarks>Nobody in this program uses it.</remarks>
public class Timer(float startTime, bool useUnscaledTime = false) : BaseTimer(startTime)
{
    public virtual float DeltaTime => useUnscaledTime ? Clock.UnscaledDelta : Clock.Delta;

    public void ManagedUpdate() => UpdateTime(DeltaTime);
    public void ManagedUpdate(float deltaTime) => UpdateTime(deltaTime);
}
