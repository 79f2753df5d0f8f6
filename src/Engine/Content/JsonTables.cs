using System.Text.Json;
using System.Text.Json.Serialization;

namespace Engine;

/// <summary>
/// How the few records are read that the very first pictures need. Worked out when the program is built: doing so at the start takes longer than
/// all the reading.
/// </summary>
[JsonSourceGenerationOptions(WriteIndented = true, NumberHandling = JsonNumberHandling.AllowNamedFloatingPointLiterals,
    ReadCommentHandling = JsonCommentHandling.Skip, AllowTrailingCommas = true)]
[JsonSerializable(typeof(Dictionary<string, int>)), JsonSerializable(typeof(Preferences.Stored))]
internal sealed partial class JsonTables : JsonSerializerContext;
