using Kestry.Serialization.Json;

namespace Kestry.Configurations;

public enum DataServerRequestError { Unknown = -1, Ok = 0, NoInternet = 1, Duplicate = 2, Invalid = 3, ServerError = 4, VerificationError = 5 }

/// <summary>Somebody wants the document of a key.</summary>
public sealed class DataServerRequest(string key)
{
    public Action<DataServerRequest>? RequestCallback;

    public string Key { get; } = key;
    /// <summary>Of the copy that is here already: the server need not send the same again.</summary>
    public string? Hash { get; set; }
    /// <summary>What came: the document's text, and after it the signature.</summary>
    public string? Data { get; set; }
    /// <summary>A label of the asker's own.</summary>
    public string? Name { get; set; }
    public bool WriteToDisk { get; set; }

    public string? ErrorMessage { get; private set; }
    public DataServerRequestError ErrorType { get; private set; }
    public bool DidError => ErrorType != DataServerRequestError.Ok;

    public bool IsSent { get; internal set; }
    public bool IsCanceled { get; private set; }
    public bool IsGdprComplianceRequired { get; internal set; } = true;
    public JsonFile ProcessedJsonFile { get; } = Resources.Create<JsonFile>();

    public void Send() => DataServerClient.Instance.Request(this);

    /// <summary>It leaves the queue with the next dispatch.</summary>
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

/// <summary>Adds a fact to each question to the data server.</summary>
public interface IParameterProvider
{
    string? Key { get; }
    /// <summary>Null leaves it out.</summary>
    string? Value { get; }
}
