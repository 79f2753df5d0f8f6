using System.Reflection;

namespace Engine;

/// <summary>Something that content writes as a list of records, but that is more than a list.</summary>
internal interface IAuthoredList
{
    Type ItemType { get; }
    void Take(Array items, Action<string> report);
}

/// <summary>
/// What content has an event do: call a method of a component or set one of its properties, with a fixed argument, a fixed object or what the
/// event brings. The target is a component, or an object for its own methods such as "SetActive".
/// </summary>
[Known]
public sealed class AuthoredCall
{
    [Authored] private EngineObject? target = null;
    [Authored] private string method = "";
    [Authored] private object? argument = null;
    [Authored] private EngineObject? @object = null;

    private MethodInfo? found;

    private object? Fixed => @object ?? argument;

    internal AuthoredCall Redirected(Func<object?, object?> redirect) =>
        new() { target = (EngineObject?)redirect(target), method = method, argument = argument, @object = (EngineObject?)redirect(@object) };

    /// <summary>For the loader: what is written wrong is an error at once, not when somebody presses the button.</summary>
    /// <param name="brought">What the event brings where nothing is fixed.</param>
    internal string? Fault(Type[] brought)
    {
        if (target is null) return "a call has no target";
        if (Fixed is not { } own) return Candidates().Any(m => MayTake(m, brought)) ? null : Misfit;
        if (Find([]) is not { } called) return Misfit;
        try
        {
            Fit(own, called.GetParameters()[0].ParameterType);
            return null;
        }
        catch (Exception e) when (e is FormatException or ArgumentException)
        {
            return $"\"{method}\": {e.Message}";
        }
    }

    private string Misfit
    {
        get
        {
            var nothing = $"{target!.GetType().Name} \"{target.Name}\" has no method \"{method}\"";
            var there = string.Join(", ", Candidates().Select(m => $"{method}({string.Join(", ", m.GetParameters().Select(static p => p.ParameterType.Name))})"));
            return there.Length == 0 ? nothing : $"{nothing} that takes {(Fixed is { } own ? $"\"{own}\"" : "what this event brings")}; there is {there}";
        }
    }

    internal void Run(object?[] given)
    {
        if (EngineObject.IsMissing(target)) return;
        if ((found ??= Find(given)) is not { } called)
        {
            Log.WarnOnce(Misfit);
            return;
        }
        var parameters = called.GetParameters();
        called.Invoke(target, BindingFlags.DoNotWrapExceptions, null, parameters.Length == 0 ? null : Fixed is { } own ? [Fit(own, parameters[0].ParameterType)] : given[..parameters.Length], null);
    }

    private MethodInfo? Find(object?[] given) => Fixed is { } own
        // A text goes to a method that takes one rather than to one that takes what it may stand for.
        ? Candidates().Where(m => m.GetParameters() is [var only] && CanFit(own, only.ParameterType)).MaxBy(m => m.GetParameters()[0].ParameterType.IsInstanceOfType(own))
        : Candidates().FirstOrDefault(m => m.GetParameters() is var wanted && wanted.Length <= given.Length && wanted.Zip(given).All(pair => pair.Second is null || pair.First.ParameterType.IsInstanceOfType(pair.Second)));

    private IEnumerable<MethodInfo> Candidates() =>
        target!.GetType().GetMethods(BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic).Where(m => m.Name == method || m.Name == "set_" + method);

    /// <summary>What an event brings may be more than its type says.</summary>
    private static bool MayTake(MethodInfo called, Type[] brought) => called.GetParameters() is var wanted && wanted.Length <= brought.Length
        && wanted.Zip(brought).All(static pair => pair.First.ParameterType.IsAssignableFrom(pair.Second) || !pair.First.ParameterType.IsValueType && !pair.Second.IsValueType);

    private static bool CanFit(object value, Type type) =>
        type.IsInstanceOfType(value) || type == typeof(float) && value is int or float || type.IsEnum && value is string or int || value is string && Values.Converter(type) is not null;

    private static object Fit(object value, Type type) =>
        type.IsInstanceOfType(value) ? value
        : type.IsEnum ? value is string name ? Enum.Parse(type, name) : Enum.ToObject(type, value)
        : value is string text ? Values.Converter(type)!(text)!
        : Convert.ToSingle(value, System.Globalization.CultureInfo.InvariantCulture);
}

/// <summary>
/// Who is told of something: first the calls that content authored, then the listeners of code, each in their order. Listeners may come
/// and go while they are called.
/// </summary>
public abstract class ListenerList<TAction> : IAuthoredList, ICopyable where TAction : Delegate
{
    private AuthoredCall[] authored = [];
    private protected TAction? Listeners { get; private set; }

    public void Add(TAction listener) => Listeners = (TAction)Delegate.Combine(Listeners, listener);
    public void Remove(TAction listener) => Listeners = (TAction?)Delegate.Remove(Listeners, listener);
    /// <summary>Only those of code go.</summary>
    public void Clear() => Listeners = null;

    private protected void RunAuthored(params object?[] given)
    {
        foreach (var call in authored) Guard.Run(() => call.Run(given));
    }

    private protected bool HasAuthored => authored.Length > 0;

    Type IAuthoredList.ItemType => typeof(AuthoredCall);
    void IAuthoredList.Take(Array items, Action<string> report)
    {
        var brought = typeof(TAction).GetGenericArguments();
        var sound = new List<AuthoredCall>();
        foreach (AuthoredCall call in items)
            if (call.Fault(brought) is { } fault) report(fault);
            else sound.Add(call);
        authored = [.. sound];
    }

    object ICopyable.MakeCopy(Func<object?, object?> redirect)
    {
        var copy = (ListenerList<TAction>)KnownTypes.Create(GetType());
        copy.authored = [.. authored.Select(call => call.Redirected(redirect))];
        return copy;
    }
}

public sealed class Listeners : ListenerList<Action>
{
    public void Invoke()
    {
        if (HasAuthored) RunAuthored();
        Guard.Raise(Listeners);
    }

    /// <summary>Those of code hear it this one time. Who comes while it is told waits for the next.</summary>
    public void InvokeOnce()
    {
        var once = Listeners;
        Clear();
        if (HasAuthored) RunAuthored();
        Guard.Raise(once);
    }
}

public sealed class Listeners<T> : ListenerList<Action<T>>
{
    public void Invoke(T value)
    {
        if (HasAuthored) RunAuthored(value);
        Guard.Raise(Listeners, value);
    }
}

/// <summary>For events that tell who sends them and what happened.</summary>
public sealed class Listeners<TSender, T> : ListenerList<Action<TSender, T>>
{
    public void Invoke(TSender sender, T value)
    {
        if (HasAuthored) RunAuthored(sender, value);
        Guard.Raise(Listeners, sender, value);
    }
}
