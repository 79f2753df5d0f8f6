namespace Kestry.Vellox.Stages;

/// <summary>Leads a visit, as a tutorial does. Until it has ended the place brings no layers of its own.</summary>
public interface IStageTutorial
{
    event Action? Ended;
    bool IsRunning { get; }
    /// <summary>Seconds that the camera and whatever else waits leave to its beginning.</summary>
    float IntroDuration { get; }
}
