using Kestry.Commands;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// Contains the data that all steps of a flight show use: the aerobatic figures that are left, such as a loop, and the
/// scores of those that the player has drawn.
/// </summary>
public sealed class FlightShowData : IDisposable
{
    private List<MoveDefinition> _definitions = [];
    private List<float> _traceScores = [];
    private readonly CommandInvoker _commandInvoker = new();  // could also revert changes, but nothing does that

    /// <summary>The remaining aerobatic figures of the show.</summary>
    /// <remarks>The player is drawing the first one, or the character is flying it.</remarks>
    public IReadOnlyList<MoveDefinition> MoveDefinitions => _definitions;
    public IReadOnlyList<float> TraceScores => _traceScores;

    public void Set(List<MoveDefinition> definitions)
    {
        ArgumentNullException.ThrowIfNull(definitions);
        _commandInvoker.Execute(new SetPrivateValueCommand<FlightShowData, List<MoveDefinition>>(
            this,
            definitions,
            () => _definitions,
            value => _definitions = value!));
    }

    public void RemoveFirstMove() => Set([.. _definitions.Skip(1)]);

    public void AddTraceScore(float traceScore) =>
        _commandInvoker.Execute(new SetPrivateValueCommand<FlightShowData, List<float>>(
            this,
            [.. _traceScores, traceScore],
            () => _traceScores,
            value => _traceScores = value!));

    public void Dispose()
    {
        _definitions = [];
        _commandInvoker.Clear();
    }
}
