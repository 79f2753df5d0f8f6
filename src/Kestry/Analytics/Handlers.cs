namespace Kestry.Analytics;

// Implementations of these interfaces receive the telemetry on this device, for example to display it in a developer
// console. The argument "isWhitelisted" is always true, because only the analytics services have whitelists.

public interface IEventHandler
{
    void OnEventLogged(string name, Dictionary<string, string>? parameters, bool isWhitelisted);
}

/// <summary>Receives the event names of earlier sessions.</summary>
/// <remarks>Has to be added before the telemetry is initialized, when the names are loaded.</remarks>
public interface ISavedEventHandler
{
    void OnEventLoaded(string name, Dictionary<string, string>? parameters, bool isWhitelisted);
}

public interface ITimedEventHandler
{
    void OnTimedEventEnded(string name, Dictionary<string, string>? parameters, bool isWhitelisted);
    void OnTimedEventStarted(string name, Dictionary<string, string>? parameters, bool isWhitelisted);
}

public interface IUserPropertyHandler
{
    void OnUserPropertyUpdated(string name, string? value);
    void OnUserPropertyUpdated(string name, Dictionary<string, string>? parameters);
}
