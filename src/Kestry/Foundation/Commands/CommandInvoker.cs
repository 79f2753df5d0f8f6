namespace Kestry.Commands;

public interface ICommand : IDisposable
{
    void Execute();
    void Revert();
}

/// <summary>A command that finishes later, and then raises an event.</summary>
public interface IAsyncCommand : ICommand
{
    event Action<IAsyncCommand>? Executed;
    event Action<IAsyncCommand>? Reverted;
}

public interface ICommandInvoker
{
    bool HasPrevious { get; }
    void Execute(ICommand command);
    ICommand? RevertPrevious();
}

/// <summary>Executes commands and can revert the latest one.</summary>
public sealed class CommandInvoker : ICommandInvoker
{
    private readonly Stack<ICommand> _next = new(), _previous = new();

    public bool HasPrevious => _previous.Count > 0;

    public void Execute(ICommand command)
    {
        ArgumentNullException.ThrowIfNull(command);
        command.Execute();
        _previous.Push(command);
        _next.Clear();
    }

    public ICommand? RevertPrevious()
    {
        if (!_previous.TryPop(out var command)) return null;
        command.Revert();
        _next.Push(command);
        return command;
    }

    /// <summary>Disposes all commands without reverting them.</summary>
    public void Clear()
    {
        while (_next.TryPop(out var reverted)) reverted.Dispose();
        while (_previous.TryPop(out var executed)) executed.Dispose();
    }
}
