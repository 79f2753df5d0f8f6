using Kestry.Core;
using Kestry.Proxies;
using Kestry.Tagging;

namespace Kestry.Theatre;

/// <summary>What code elsewhere may ask of the place where the child is.</summary>
public interface IStage
{
    /// <summary>It belongs to the stage from now on, and stands there again after the next start.</summary>
    void Add(ObjectProxy proxy);
    void Remove(ObjectProxy proxy);

    /// <summary>Loads another part of the stage behind a loading screen.</summary>
    /// <param name="isPositionOffset">The position counts from where the last transition has led.</param>
    void Transition(Vector3 position, bool isPositionOffset);
    /// <param name="onTransitionLocationLoaded">Once, before the loading screen leaves.</param>
    void Transition(Vector3 position, Action? onTransitionLocationLoaded, bool isPositionOffset);
    void Transition(Tag positionTag, Action? onTransitionLocationLoaded, bool isPositionOffset);
}

public interface IStageSerializable
{
    void Load();
    void Load(Vector3 startPosition);
    void Save();
}

public interface ITheatreService
{
    /// <summary>The place where the child is, or none.</summary>
    IStage? ActiveStage { get; set; }
}

public sealed class TheatreService : ITheatreService
{
    /// <summary>A stage that was destroyed is none any more.</summary>
    public IStage? ActiveStage { get => EngineObject.IsMissing(field) ? null : field; set; }

    public static ITheatreService GetOrCreate()
    {
        if (CoreServices.Get<ITheatreService>() is { } known) return known;
        var made = new TheatreService();
        CoreServices.Set<ITheatreService>(made);
        return made;
    }
}

public class TheatreTags(string value) : Tag(value)
{
    public static readonly TheatreTags Probe = new("Probe"), Prop = new("Prop"), PropProbe = new("PropProbe"), Scenery = new("Scenery"), SceneryProbe = new("SceneryProbe");
}
