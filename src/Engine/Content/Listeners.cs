using System.Reflection;

namespace Engine;

/// <summary>
/// Implemented by types that are not lists in code, but are written as a list of records in content files, such as
/// <see cref="Listeners"/>.
/// </summary>
internal interface IAuthoredList
{
    Type ItemType { get; }
    void Take(Array items, Action<string> report);
}

/// <summary>
/// An event handler from a content file. Calls a method of a component, or sets one of its properties.
/// </summary>
/// <remarks>
/// The called method receives a fixed value, a fixed object, or the arguments of the event. It can also be a method of
/// a scene object, such as "SetActive".
/// </remarks>
[Known]
public sealed class AuthoredCall
{
#pragma warning disable IDE1006 // content files use these names
    [Authored] private EngineObject? target = null;
    [Authored] private string method = "";
    [Authored] private object? argument = null;
    [Authored] private EngineObject? @object = null;
#pragma warning restore IDE1006

    private MethodInfo? _cachedMethod;

    private object? FixedArgument => @object ?? argument;

    internal AuthoredCall Redirected(Func<object?, object?> redirect) => new()
    {
        target = (EngineObject?)redirect(target),
        method = method,
        argument = argument,
        @object = (EngineObject?)redirect(@object)
    };

    /// <summary>
    /// Returns an error message if this call is invalid, or else null. The loader uses this method, so that errors are
    /// logged immediately and not when a button is pressed.
    /// </summary>
    /// <param name="eventTypes">
    /// The types of the arguments that the event passes. The called method receives these arguments, unless a fixed
    /// argument is set for this call.
    /// </param>
    internal string? FindError(Type[] eventTypes)
    {
        if (target is null) return "a call has no target";
        if (FixedArgument is not { } argument)
            return Candidates().Any(candidate => MayAccept(candidate, eventTypes)) ? null : NoSuchMethod;
        if (Find([]) is not { } called) return NoSuchMethod;
        try
        {
            ConvertTo(argument, called.GetParameters()[0].ParameterType);
            return null;
        }
        catch (Exception e) when (e is FormatException or ArgumentException)
        {
            return $"\"{method}\": {e.Message}";
        }
    }

    private string NoSuchMethod
    {
        get
        {
            var message = $"{target!.GetType().Name} \"{target.Name}\" has no method \"{method}\"";
            var overloads = string.Join(", ", Candidates().Select(Describe));
            if (overloads.Length == 0) return message;
            string arguments = FixedArgument is { } own ? $"\"{own}\"" : "the arguments of this event";
            return $"{message} that takes {arguments}; there is {overloads}";

            string Describe(MethodInfo candidate)
            {
                var types = candidate.GetParameters().Select(static parameter => parameter.ParameterType.Name);
                return $"{method}({string.Join(", ", types)})";
            }
        }
    }

    internal void Run(object?[] eventArguments)
    {
        if (EngineObject.IsMissing(target)) return;
        if ((_cachedMethod ??= Find(eventArguments)) is not { } called)
        {
            Log.WarnOnce(NoSuchMethod);
            return;
        }
        var parameters = called.GetParameters();
        object?[] arguments = parameters.Length > 0 && FixedArgument is { } argument
            ? [ConvertTo(argument, parameters[0].ParameterType)]
            : eventArguments[..parameters.Length];
        called.Invoke(target, BindingFlags.DoNotWrapExceptions, null, arguments, null);
    }

    private MethodInfo? Find(object?[] eventArguments)
    {
        if (FixedArgument is not { } argument)
            return Candidates().FirstOrDefault(candidate => Accepts(candidate, eventArguments));
        // If there are several overloads, prefers one that accepts the argument without a conversion.
        var fitting = Candidates().Where(candidate =>
            candidate.GetParameters() is [var only] && CanConvert(argument, only.ParameterType));
        return fitting.MaxBy(candidate => candidate.GetParameters()[0].ParameterType.IsInstanceOfType(argument));
    }

    private IEnumerable<MethodInfo> Candidates()
    {
        const BindingFlags any = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        var methods = target!.GetType().GetMethods(any);
        return methods.Where(candidate => candidate.Name == method || candidate.Name == "set_" + method);
    }

    private static bool Accepts(MethodInfo called, object?[] arguments)
    {
        var parameters = called.GetParameters();
        if (parameters.Length > arguments.Length) return false;
        return parameters.Zip(arguments).All(static pair =>
            pair.Second is null || pair.First.ParameterType.IsInstanceOfType(pair.Second));
    }

    /// <summary>
    /// Returns whether a method may accept the arguments of an event. Accepts all reference types, since the actual
    /// argument may have a derived type that fits.
    /// </summary>
    private static bool MayAccept(MethodInfo called, Type[] eventTypes)
    {
        var parameters = called.GetParameters();
        if (parameters.Length > eventTypes.Length) return false;
        return parameters.Zip(eventTypes).All(static pair => MayFit(pair.First.ParameterType, pair.Second));

        static bool MayFit(Type wanted, Type given) =>
            wanted.IsAssignableFrom(given) || !wanted.IsValueType && !given.IsValueType;
    }

    private static bool CanConvert(object value, Type type)
    {
        if (type.IsInstanceOfType(value)) return true;
        if (type == typeof(float) && value is int or float) return true;
        if (type.IsEnum && value is string or int) return true;
        return value is string && Values.Converter(type) is not null;
    }

    private static object ConvertTo(object value, Type type) =>
        type.IsInstanceOfType(value) ? value
        : type.IsEnum ? value is string name ? Enum.Parse(type, name) : Enum.ToObject(type, value)
        : value is string text ? Values.Converter(type)!(text)!
        : Convert.ToSingle(value, System.Globalization.CultureInfo.InvariantCulture);
}

/// <summary>The handlers of an event: first those from content files, then those that code has added.</summary>
/// <remarks>
/// Handlers from code are called in the order in which they were added, and those from a content file in the order of
/// the file. Handlers can be added and removed while the event is being raised.
/// </remarks>
public abstract class ListenerList<TAction> : IAuthoredList, ICopyable where TAction : Delegate
{
    private AuthoredCall[] _authored = [];
    private protected TAction? Listeners { get; private set; }

    public void Add(TAction listener) => Listeners = (TAction)Delegate.Combine(Listeners, listener);
    public void Remove(TAction listener) => Listeners = (TAction?)Delegate.Remove(Listeners, listener);
    /// <summary>Removes the handlers that code has added, but not those from content files.</summary>
    public void Clear() => Listeners = null;

    private protected void RunAuthored(params object?[] eventArguments)
    {
        foreach (var call in _authored) Guard.Run(() => call.Run(eventArguments));
    }

    private protected bool HasAuthored => _authored.Length > 0;

    Type IAuthoredList.ItemType => typeof(AuthoredCall);
    void IAuthoredList.Take(Array items, Action<string> report)
    {
        var eventTypes = typeof(TAction).GetGenericArguments();
        var valid = new List<AuthoredCall>();
        foreach (AuthoredCall call in items)
            if (call.FindError(eventTypes) is { } error) report(error);
            else valid.Add(call);
        _authored = [.. valid];
    }

    object ICopyable.MakeCopy(Func<object?, object?> redirect)
    {
        var copy = (ListenerList<TAction>)KnownTypes.Create(GetType());
        copy._authored = [.. _authored.Select(call => call.Redirected(redirect))];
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

    /// <summary>
    /// Calls all handlers. Those that were added by code are called only once, and are removed. Those from content
    /// files stay.
    /// </summary>
    public void InvokeOnce()
    {
        // Remove the handlers before they are called, so that a handler that is added by one of them is kept for the
        // next call.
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

/// <summary>The handlers of an event that passes its sender and a value.</summary>
public sealed class Listeners<TSender, T> : ListenerList<Action<TSender, T>>
{
    public void Invoke(TSender sender, T value)
    {
        if (HasAuthored) RunAuthored(sender, value);
        Guard.Raise(Listeners, sender, value);
    }
}
