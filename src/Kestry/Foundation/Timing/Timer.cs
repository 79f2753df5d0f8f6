namespace Kestry.Timing;

/// <summary>A countdown whose owner has to call <see cref="ManagedUpdate()"/> once per frame.</summary>
/// <remarks>Not used by this app.</remarks>
public class Timer(float startTime, bool useUnscaledTime = false) : BaseTimer(startTime)
{
    public virtual float DeltaTime => useUnscaledTime ? Clock.UnscaledDelta : Clock.Delta;

    public void ManagedUpdate() => UpdateTime(DeltaTime);
    public void ManagedUpdate(float deltaTime) => UpdateTime(deltaTime);
}
