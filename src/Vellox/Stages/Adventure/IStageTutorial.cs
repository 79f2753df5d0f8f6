namespace Kestry.Vellox.Stages;

/// <summary>A tutorial that controls a visit to a stage.</summary>
/// <remarks>The stage does not load its layers until the tutorial has ended.</remarks>
public interface IStageTutorial
{
    event Action? Ended;
    bool IsRunning { get; }
    /// <summary>
    /// Seconds by which the stage delays its last loading steps, such as moving the camera, so that the tutorial can
    /// begin first.
    /// </summary>
    float IntroDuration { get; }
}
