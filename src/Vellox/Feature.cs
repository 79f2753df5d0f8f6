namespace Kestry.Vellox;

/// <summary>
/// Base class for the features of the game, such as props or minigames. Each feature overrides the methods that it
/// needs. <see cref="Features"/> creates all features.
/// </summary>
public abstract class Feature
{
    /// <summary>All features. Empty until <see cref="Features.Register"/> is called.</summary>
    public static IReadOnlyList<Feature> All { get; internal set; } = [];

    /// <summary>Registers the serialization formats of the feature.</summary>
    /// <remarks>Called before anything is read or written.</remarks>
    public virtual void AddFormatters() { }

    /// <summary>
    /// Adds services that are disposed together with the stage, and subscribes them to the events of the stage. Called
    /// before any character is in the stage.
    /// </summary>
    public virtual void AddServices(Theatre.Stage stage, ServiceCollection services) { }
}
