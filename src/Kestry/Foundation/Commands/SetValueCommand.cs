namespace Kestry.Commands;

/// <summary>Sets a value of an object. Reverting the command restores the previous value.</summary>
public abstract class SetValueCommand<TReceiver, TValue> : ICommand where TReceiver : class
{
    private TValue? _nextValue, _previousValue;
    private TReceiver? _receiver;

    protected SetValueCommand(TReceiver receiver, TValue value)
    {
        ArgumentNullException.ThrowIfNull(receiver);
        _receiver = receiver;
        _nextValue = value;
    }

    public void Execute()
    {
        _previousValue = GetValue(_receiver);
        SetValue(_receiver, _nextValue);
    }

    public void Revert() => SetValue(_receiver, _previousValue);

    public virtual void Dispose()
    {
        _nextValue = default;
        _receiver = null;
        GC.SuppressFinalize(this);
    }

    protected abstract TValue? GetValue(TReceiver? receiver);
    protected abstract void SetValue(TReceiver? receiver, TValue? value);
}

/// <summary>Sets a value that is only accessible through a getter and a setter function.</summary>
public sealed class SetPrivateValueCommand<TReceiver, TValue> : SetValueCommand<TReceiver, TValue>
    where TReceiver : class
{
    private Func<TValue?>? _getter;
    private Action<TValue?>? _setter;

    public SetPrivateValueCommand(TReceiver receiver, TValue value, Func<TValue?> getter, Action<TValue?> setter)
        : base(receiver, value)
    {
        ArgumentNullException.ThrowIfNull(getter);
        ArgumentNullException.ThrowIfNull(setter);
        (_getter, _setter) = (getter, setter);
    }

    public override void Dispose()
    {
        base.Dispose();
        _getter = null;
        _setter = null;
    }

    protected override TValue? GetValue(TReceiver? receiver)
    {
        ArgumentNullException.ThrowIfNull(receiver);
        return _getter!();
    }

    protected override void SetValue(TReceiver? receiver, TValue? value)
    {
        ArgumentNullException.ThrowIfNull(receiver);
        _setter!(value);
    }
}
