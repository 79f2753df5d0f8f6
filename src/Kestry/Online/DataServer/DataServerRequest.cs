using Kestry.Serialization.Json;

namespace Kestry.Configurations;

public enum DataServerRequestError
{
    Unknown = -1,
    Ok = 0,
    NoInternet = 1,
    Duplicate = 2,
    Invalid = 3,
    ServerError = 4,
    VerificationError = 5
}

/// <summary>A request for the JSON document of a remote configuration.</summary>
public sealed class DataServerRequest(string key)
{
    /// <summary>Called when the server has responded, and after each failed attempt.</summary>
    /// <remarks>Without a callback, the request is not repeated.</remarks>
    public Action<DataServerRequest>? RequestCallback;

    public string Key { get; } = key;
    /// <summary>Hash of the document that is saved on this device.</summary>
    /// <remarks>If the server's document has the same hash, the server does not send it again.</remarks>
    public string? Hash { get; set; }
    /// <summary>The response: the text of the document, followed by the signature.</summary>
    public string? Data { get; set; }
    /// <summary>A label that the caller can choose. It has no effect.</summary>
    public string? Name { get; set; }
    public bool WriteToDisk { get; set; }

    public string? ErrorMessage { get; private set; }
    public DataServerRequestError ErrorType { get; private set; }
    public bool DidError => ErrorType != DataServerRequestError.Ok;

    public bool IsSent { get; internal set; }
    public bool IsCanceled { get; private set; }
    public bool IsGdprComplianceRequired { get; internal set; } = true;
    /// <summary>The document in <see cref="Data"/>, without the signature.</summary>
    public JsonFile ProcessedJsonFile { get; } = Resources.Create<JsonFile>();

    public void Send() => DataServerClient.Instance.Request(this);

    /// <summary>Marks the request, so that it is removed from the queue before the next query.</summary>
    public void Cancel() => IsCanceled = true;

    public void SetError(DataServerRequestError kind, string message) => (ErrorType, ErrorMessage) = (kind, message);

    public void Reset()
    {
        IsSent = IsCanceled = false;
        SetError(DataServerRequestError.Ok, "");
    }

    public void RequestComplete()
    {
        if (!DidError) ProcessedJsonFile.ParseFromString(Data);
        if (RequestCallback is null) Cancel();
        else Guard.Raise(RequestCallback, this);
    }
}

/// <summary>Adds a parameter to each query to the data server.</summary>
public interface IParameterProvider
{
    string? Key { get; }
    /// <summary>If null, the parameter is not added to the query.</summary>
    string? Value { get; }
}
