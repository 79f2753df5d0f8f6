namespace Kestry.Vellox;

/// <summary>What a room of the game brings along. <see cref="Features"/> names the rooms in their order; each overrides what it has.</summary>
public abstract class Feature
{
    /// <summary>All of them, once the program has opened them.</summary>
    public static IReadOnlyList<Feature> All { get; internal set; } = [];

    /// <summary>How its records lie in their files. Before anything is read or written.</summary>
    public virtual void AddFormatters() { }

    /// <summary>Services that exist only while a place does, and how they follow what happens there. Before anybody stands in it.</summary>
    public virtual void AddServices(Theatre.Stage place, ServiceCollection services) { }
}
