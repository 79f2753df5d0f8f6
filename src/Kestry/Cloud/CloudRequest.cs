using System.Globalization;
using System.Text;
using Kestry.Analytics;
using Kestry.Debugging;
using Newtonsoft.Json;

namespace Kestry.Saving.Cloud;

/// <param name="ResponseCode">The HTTP status. 0 if the error was not reported by the server.</param>
/// <param name="TableKeyUsed">The table that could not be read or written.</param>
public sealed record CloudRequestError(
    string ErrorMessage, WebResult Result, long ResponseCode, TableKey? TableKeyUsed = null)
{
    /// <summary>True if the service has responded, but with an error or with invalid data.</summary>
    public bool IsServerResponse => Result is WebResult.ProtocolError or WebResult.DataError;
    public bool IsTooLong => IsServerResponse && ResponseCode is 413 or 414 or 431;
    public bool IsServerError => IsServerResponse && ResponseCode is >= 500 and <= 599;
}

/// <summary>
/// Sends requests to the account service. The callbacks run in a later frame, or immediately if there is nothing to
/// send.
/// </summary>
/// <remarks>
/// The parameter "userId" is the public ID, which is sufficient to read the user's values. Uploading values also
/// requires the private ID.
/// </remarks>
public static class CloudRequest
{
    private const string ReadOperation = "read", UpdateOperation = "update";
    private const int MaxLoggedLength = 20;                 // in characters

    /// <summary>Checks the user's IDs.</summary>
    /// <remarks>The callback receives the public ID, which is null or empty if the user has none.</remarks>
    public static void Validate(
        string url,
        string userId,
        string privateId,
        string accountTableName,
        bool canAssignNewId,
        Action<string?> completed,
        Action<CloudRequestError> error)
    {
        if (userId.Length == 0 && !canAssignNewId)
        {
            completed(null);
            return;
        }
        var address = $"{url}?userId={Uri.EscapeDataString(userId)}&operation=validate"
            + $"&privateId={Uri.EscapeDataString(privateId)}&accountTable={Uri.EscapeDataString(accountTableName)}"
            + $"&canAssignNewId={canAssignNewId}";
        Send(address, "validate", WebRequest.Get, request =>
        {
            var id = request.Handler.Text.Trim();
            if (IsId(id) && !IsTruncated(id, userId))
            {
                completed(id);
                return;
            }
            var failure = InvalidResponse("validate");
            Log.WarnOnce($"{request.Address.GetLeftPart(UriPartial.Path)}: {failure.ErrorMessage}");
            error(failure);
        }, error);
    }

    /// <summary>Returns false for other responses, such as the login page of a hotel's network.</summary>
    private static bool IsId(string text) => text.Length <= 128 && text.All(IsAllowedInId);
    private static bool IsAllowedInId(char c) => char.IsAsciiLetterOrDigit(c) || "-_.:+/=@".Contains(c);

    /// <summary>Returns whether an ID was cut off when the connection broke.</summary>
    private static bool IsTruncated(string id, string expected) =>
        id.Length > 0 && id.Length < expected.Length && expected.StartsWith(id, StringComparison.Ordinal);

    public static void DoesIdExist(
        string url, string userId, string tableName, Action<bool>? completed, Action<CloudRequestError>? error) =>
        DoesIdExist(url, userId, tableName, false, completed, error);

    /// <param name="consistentRead">If true, IDs that were created a moment ago are found, too.</param>
    public static void DoesIdExist(
        string url,
        string userId,
        string tableName,
        bool consistentRead,
        Action<bool>? completed,
        Action<CloudRequestError>? error)
    {
        if (string.IsNullOrEmpty(userId))
        {
            Fail("Invalid userId used when performing the CloudRequest.DoesIdExist operation.",
                WebResult.ConnectionError);
            return;
        }
        if (completed is null)
        {
            Fail("Invalid completed callback used when performing the CloudRequest.DoesIdExist operation. "
                + "You must listen for a response from the server.", WebResult.ConnectionError);
            return;
        }
        var address = $"{url}?userId={Uri.EscapeDataString(userId)}&operation=doesidexist"
            + $"&accountTable={Uri.EscapeDataString(tableName)}&consistentRead={consistentRead}";
        Send(address, "doesidexist", WebRequest.Get, request =>
        {
            string response = request.Handler.Text;
            if (bool.TryParse(response, out bool exists))
            {
                completed(exists);
                return;
            }
            // Log only the beginning: an error page may repeat the address, which contains the user's ID.
            if (response.Length > MaxLoggedLength) response = response[..MaxLoggedLength] + "…";
            Fail("The server is not returning a valid response when performing the CloudRequest.DoesIdExist "
                + $"operation. Server sent back: {response}", WebResult.DataError);
        }, failure => Guard.Raise(error, failure));

        void Fail(string message, WebResult result)
        {
            Log.Error(message);
            Guard.Raise(error, new(message, result, 0));
        }
    }

    private static CloudRequestError InvalidResponse(string operation) =>
        new($"invalid response to \"{operation}\"", WebResult.DataError, 0);

    /// <summary>Reads the values of the keys in <paramref name="tableKey"/>.</summary>
    /// <remarks>If it contains no keys, reads all values of this table.</remarks>
    public static void Read(
        string url, string userId, TableKey tableKey, Action<TableKey> completed, Action<CloudRequestError> error) =>
        Put(ReadOperation, url, userId, "", "", tableKey, completed, error);

    /// <summary>Uploads the values of all keys in <paramref name="tableKey"/>.</summary>
    /// <remarks>The callback receives the values that the service has stored.</remarks>
    public static void Update(
        string url,
        string userId,
        string privateId,
        string accountTableName,
        TableKey tableKey,
        Action<TableKey> completed,
        Action<CloudRequestError> error) =>
        Put(UpdateOperation, url, userId, privateId, accountTableName, tableKey, completed, error);

    /// <summary>Decodes a string value, which is transferred as Base64. Null if the text is not valid Base64.</summary>
    public static string? DeserializeByteString(string? text)
    {
        if (text is null) return null;
        var bytes = new byte[text.Length];
        bool isValid = Convert.TryFromBase64String(text, bytes, out int length);
        return isValid ? Encoding.UTF8.GetString(bytes, 0, length) : null;
    }

    private static void Put(
        string operation,
        string url,
        string userId,
        string privateId,
        string accountTable,
        TableKey tableKey,
        Action<TableKey> completed,
        Action<CloudRequestError> error)
    {
        var sent = tableKey.Copy();
        sent.SaveKeys.RemoveAll(static key => key.IsWildcard);
        foreach (var key in sent.SaveKeys)
        {
            if (operation == ReadOperation) key.Value = GetDefault(key.Type);
            else if (key.Type == KeyValue.String) key.Value = Encoding.UTF8.GetBytes((string?)key.Value ?? "");
        }
        var body = JsonConvert.SerializeObject(new Dictionary<string, string>
        {
            ["operation"] = operation,
            ["userId"] = userId,
            ["privateId"] = privateId,
            ["accountTable"] = accountTable,
            ["tableName"] = sent.TableName,
            ["content"] = JsonConvert.SerializeObject(sent)
        });
        Send(url, operation, CreateRequest, request =>
        {
            var table = Parse(request.Handler.Text, operation);
            if (table is not null && table.TableName == sent.TableName) completed(table);
            else error(InvalidResponse(operation) with { TableKeyUsed = tableKey });
        }, failure => error(failure with { TableKeyUsed = tableKey }));

        WebRequest CreateRequest(Uri address) =>
            WebRequest.Put(address, Encoding.UTF8.GetBytes(body), "application/json");
    }

    private static object GetDefault(string type) => type switch
    {
        KeyValue.Int => 0,
        KeyValue.Float => 0f,
        _ => ""
    };

    private static TableKey? Parse(string response, string operation)
    {
        try
        {
            var table = JsonConvert.DeserializeObject<TableKey>(response);
            if (table?.SaveKeys is null) throw new FormatException();
            if (table.SaveKeys.Exists(static key => key is not { KeyName: not null, Type: not null }))
                throw new FormatException();
            foreach (var key in table.SaveKeys)
                if (key.Type == KeyValue.String) key.Value = DeserializeByteString(key.Value as string);
            table.SaveKeys.RemoveAll(static key => key.Value is null);
            return table;
        }
        catch (Exception e) when (e is JsonException or FormatException)
        {
            // The response itself is not logged: it may contain text that the player has written.
            Tracewell.LogError(CloudSaving.LogTag,
                $"Invalid response of the account service to \"{operation}\" ({response.Length} characters)");
            return null;
        }
    }

    private static void Send(
        string url,
        string operation,
        Func<Uri, WebRequest> createRequest,
        Action<WebRequest> completed,
        Action<CloudRequestError> error)
    {
        if (!Uri.TryCreate(url, UriKind.Absolute, out var address))
        {
            error(new("The account service has no valid address", WebResult.ConnectionError, 0));
            return;
        }
        var request = createRequest(address);
        double start = Clock.RealTime;
        request.Completed += _ =>
        {
            bool isSuccess = request.Result == WebResult.Success;
            SendOperationTelemetry(Clock.RealTime - start, operation, isSuccess);
            if (isSuccess) completed(request);
            else
            {
                string server = address.GetLeftPart(UriPartial.Path);
                Log.WarnOnce($"{server}: cloud saving operation \"{operation}\" failed: {request.Error}");
                error(new(request.Error, request.Result, request.Status));
            }
            request.Dispose();
        };
        request.Send();
    }

    public static void SendOperationTelemetry(double duration, string operation, bool success) =>
        KestryTelemetry.LogEvent("CloudSavingOperation", new()
        {
            ["duration"] = duration.ToString(CultureInfo.InvariantCulture),
            ["operation"] = operation,
            ["success"] = success.ToString()
        });
}
