using System.Security.Cryptography;
using System.Web;
using Kestry.Configurations;

namespace Servers;

/// <summary>All servers of the publisher that the game uses.</summary>
/// <remarks>The first part of the path in the URL selects the service.</remarks>
public sealed class PublisherServers
{
    private readonly Dictionary<string, Func<HostRequest, string, HostResponse>> _services;

    /// <param name="sources">
    /// Folders with the subfolders "Documents", "Content", "Creatives" and "Pages". If several of them contain the same
    /// file, the first one is used.
    /// </param>
    public PublisherServers(params string[] sources)
    {
        var folder = DevelopmentServers.Folder;
        Key = OpenKey(Path.Combine(Directory.CreateDirectory(folder).FullName, "PrivateKey.pem"));
        Configurations = new ConfigurationServer(Key, ReadDocument);
        Accounts = new AccountServer(Path.Combine(folder, "accounts"));
        Events = new EventServer(Path.Combine(folder, "Events.jsonl"));
        Content = new ContentServer(PathsOf("Content"));
        FileServer creatives = new(PathsOf("Creatives")), pages = new(PathsOf("Pages"));
        _services = new()
        {
            ["query"] = (request, _) => Configurations.Answer(request),
            ["accounts"] = (request, _) => Accounts.Answer(request),
            ["events"] = (request, _) => Events.Answer(request),
            ["content"] = Content.Answer,
            ["creatives"] = creatives.Answer,
            ["pages"] = (request, path) => pages.Answer(request, FindPage(request, path))
        };

        string? ReadDocument(string name)
        {
            if (Path.GetFileName(name) != name) return null;
            var file = PathsOf($"Documents/{name}.json").FirstOrDefault(File.Exists);
            return file is null ? null : File.ReadAllText(file);
        }
        IEnumerable<string> PathsOf(string path) => sources.Select(source => Path.Combine(source, path));
    }

    public RSA Key { get; }
    public ConfigurationServer Configurations { get; }
    public AccountServer Accounts { get; }
    public EventServer Events { get; }
    public ContentServer Content { get; }
    public FaultInjection Faults { get; set; } = new();

    /// <summary>If true, all remote configurations have an invalid signature, so games must reject them.</summary>
    public bool HasInvalidSignatures
    {
        set => Configurations.ModifyDocument = value ? ReplaceSignature : null;
    }

    public HostResponse Answer(HostRequest request)
    {
        var path = request.Address.AbsolutePath.TrimStart('/').Split('/', 2);
        if (!_services.TryGetValue(path[0], out var service)) return Faults.Apply(HostResponse.NotFound);
        return Faults.Apply(service(request, path.ElementAtOrDefault(1) ?? ""));
    }

    /// <summary>Returns the path of a page. The query of the app store's pages contains the ID of the app.</summary>
    private static string FindPage(HostRequest request, string path)
    {
        if (path != "store/apps/details") return path;
        return $"store/apps/{HttpUtility.ParseQueryString(request.Address.Query)["id"]}.html";
    }

    private static string ReplaceSignature(string signed) =>
        signed[..signed.IndexOf('\0')] + "\0" + Convert.ToBase64String(new byte[256]);

    /// <summary>
    /// Starts to listen, if possible at the same port as last time, and saves the address for the games on this
    /// machine.
    /// </summary>
    /// <param name="speed">In kilobytes per second. 0 means no limit.</param>
    /// <param name="told">Called with each request and its response.</param>
    public LocalHttpServer Open(int speed = 0, Action<HostRequest, HostResponse>? told = null)
    {
        int port = ReadLastPort();
        var listener = new LocalHttpServer(port, request =>
        {
            var response = Answer(request);
            told?.Invoke(request, response);
            return response;
        })
        { Speed = speed };
        SafeFile.Write(DevelopmentServers.PublicKeyFile, Key.ToXmlString(includePrivateParameters: false));
        SafeFile.Write(DevelopmentServers.AddressFile, listener.Address.AbsoluteUri);
        return listener;
    }

    private static int ReadLastPort()
    {
        if (!File.Exists(DevelopmentServers.AddressFile)) return 0;
        var address = File.ReadAllText(DevelopmentServers.AddressFile).Trim();
        return Uri.TryCreate(address, UriKind.Absolute, out var last) ? last.Port : 0;
    }

    /// <summary>Loads the private key. At the first start, creates it in a file that only this user can read.</summary>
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
