using System.Security.Cryptography;
using System.Web;
using Kestry.Configurations;

namespace Servers;

/// <summary>All that the game may ask of its maker, each service in a room of its own: the first part of the address names it.</summary>
public sealed class PublisherServers
{
    private readonly Dictionary<string, Func<HostRequest, string, HostResponse>> rooms;

    /// <param name="sources">What people write: "Documents", "Content", "Creatives" and "Pages". What a folder lacks comes from the next one.</param>
    public PublisherServers(params string[] sources)
    {
        var data = DevelopmentServers.Folder;
        Key = OpenKey(Path.Combine(Directory.CreateDirectory(data).FullName, "PrivateKey.pem"));
        Configurations = new ConfigurationServer(Key, ReadDocument);
        Accounts = new AccountServer(Path.Combine(data, "accounts"));
        Events = new EventServer(Path.Combine(data, "Events.jsonl"));
        Content = new ContentServer(In("Content"));
        FileServer creatives = new(In("Creatives")), pages = new(In("Pages"));
        rooms = new()
        {
            ["query"] = (call, _) => Configurations.Answer(call), ["accounts"] = (call, _) => Accounts.Answer(call), ["events"] = (call, _) => Events.Answer(call),
            ["content"] = Content.Answer, ["creatives"] = creatives.Answer, ["pages"] = (call, path) => pages.Answer(call, path == "store/apps/details" ? $"store/apps/{HttpUtility.ParseQueryString(call.Address.Query)["id"]}.html" : path)
        };

        string? ReadDocument(string name) => Path.GetFileName(name) == name && In($"Documents/{name}.json").FirstOrDefault(File.Exists) is { } file ? File.ReadAllText(file) : null;
        IEnumerable<string> In(string path) => sources.Select(source => Path.Combine(source, path));
    }

    public RSA Key { get; }
    public ConfigurationServer Configurations { get; }
    public AccountServer Accounts { get; }
    public EventServer Events { get; }
    public ContentServer Content { get; }
    public FaultInjection Mischief { get; set; } = new();

    /// <summary>Its documents are signed by somebody else.</summary>
    public bool Forges
    {
        set => Configurations.Spoil = value ? static signed => signed[..signed.IndexOf('\0')] + "\0" + Convert.ToBase64String(new byte[256]) : null;
    }

    public HostResponse Answer(HostRequest call)
    {
        var path = call.Address.AbsolutePath.TrimStart('/').Split('/', 2);
        return Mischief.Spoil(rooms.TryGetValue(path[0], out var room) ? room(call, path.ElementAtOrDefault(1) ?? "") : HostResponse.NotFound);
    }

    /// <summary>Listens to this machine, at the same place as the last time if that is free, and tells the games where.</summary>
    /// <param name="speed">In kilobytes a second; 0 for no limit.</param>
    /// <param name="told">Hears of each exchange.</param>
    public Listener Open(int speed = 0, Action<HostRequest, HostResponse>? told = null)
    {
        int port = File.Exists(DevelopmentServers.AddressFile) && Uri.TryCreate(File.ReadAllText(DevelopmentServers.AddressFile).Trim(), UriKind.Absolute, out var last) ? last.Port : 0;
        var listener = new Listener(port, call =>
        {
            var answer = Answer(call);
            told?.Invoke(call, answer);
            return answer;
        }) { Speed = speed };
        SafeFile.Write(DevelopmentServers.PublicKeyFile, Key.ToXmlString(includePrivateParameters: false));
        SafeFile.Write(DevelopmentServers.AddressFile, listener.Address.AbsoluteUri);
        return listener;
    }

    /// <summary>Made at the first start, and for the eyes of this user alone.</summary>
    private static RSA OpenKey(string file)
    {
        var key = RSA.Create(2048);
        if (File.Exists(file)) key.ImportFromPem(File.ReadAllText(file));
        else
        {
            var options = new FileStreamOptions { Mode = FileMode.CreateNew, Access = FileAccess.Write };
            if (!OperatingSystem.IsWindows()) options.UnixCreateMode = UnixFileMode.UserRead | UnixFileMode.UserWrite;
            using var writer = new StreamWriter(file, options);
            writer.Write(key.ExportRSAPrivateKeyPem());
        }
        return key;
    }
}
