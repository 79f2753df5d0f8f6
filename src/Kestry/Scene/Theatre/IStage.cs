using Kestry.Core;
using Kestry.Proxies;
using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>A level whose objects are loaded when the player is near. Implemented by <see cref="Stage"/>.</summary>
public interface IStage
{
    /// <summary>Adds an object to the stage permanently. It is still there after a restart of the app.</summary>
    void Add(ObjectProxy proxy);
    void Remove(ObjectProxy proxy);

    /// <summary>Moves the player to another part of the stage.</summary>
    /// <remarks>A loading screen is shown while that part is loaded.</remarks>
    /// <param name="isPositionOffset">
    /// If true, the position is relative to the destination of the last transition.
    /// </param>
    void Transition(Vector3 position, bool isPositionOffset);
    /// <param name="onTransitionLocationLoaded">Called once, before the loading screen is hidden.</param>
    void Transition(Vector3 position, Action? onTransitionLocationLoaded, bool isPositionOffset);
    void Transition(Tag positionTag, Action? onTransitionLocationLoaded, bool isPositionOffset);
}

public interface IStageSerializable
{
    void Load();
    /// <param name="startPosition">The position at which the player starts. The objects near it are loaded.</param>
    void Load(Vector3 startPosition);
    void Save();
}

public interface ITheatreService
{
    /// <summary>Null if the player is not in a stage.</summary>
    IStage? ActiveStage { get; set; }
}

public sealed class TheatreService : ITheatreService
{
    /// <summary>Also null if the stage has been destroyed.</summary>
    public IStage? ActiveStage { get => EngineObject.IsMissing(field) ? null : field; set; }

    public static ITheatreService GetOrCreate()
    {
        if (CoreServices.Get<ITheatreService>() is { } existing) return existing;
        var service = new TheatreService();
        CoreServices.Set<ITheatreService>(service);
        return service;
    }
}

public class TheatreTags(string value) : Tag(value)
{
    public static readonly TheatreTags Probe = new("Probe");
    public static readonly TheatreTags Prop = new("Prop");
    public static readonly TheatreTags PropProbe = new("PropProbe");
    public static readonly TheatreTags Scenery = new("Scenery");
    public static readonly TheatreTags SceneryProbe = new("SceneryProbe");
}
