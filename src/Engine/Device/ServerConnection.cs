using System.Net;
using System.Net.Http;
using System.Net.Sockets;
using System.Threading;
using System.Threading.Tasks;

namespace Engine;

/// <summary>Connects to a server that has several addresses, some of which may not respond.</summary>
/// <remarks>
/// For example, some home networks announce IPv6, but servers can only be reached over IPv4. The operating system would
/// wait for one or two minutes before it tries the next address.
/// </remarks>
public static class ServerConnection
{
    private static readonly TimeSpan s_nextAttemptDelay = TimeSpan.FromMilliseconds(250);

    internal static async ValueTask<Stream> Open(SocketsHttpConnectionContext context, CancellationToken cancellation)
    {
        var server = context.DnsEndPoint;
        var addresses = await Dns.GetHostAddressesAsync(server.Host, cancellation).ConfigureAwait(false);
        var socket = await Connect(addresses, server.Port, cancellation).ConfigureAwait(false);
        return new NetworkStream(socket, ownsSocket: true);
    }

    /// <summary>Returns the first connection that succeeds.</summary>
    /// <remarks>If an address fails or doesn't respond quickly, the next one is tried, too.</remarks>
    /// <exception cref="SocketException">Thrown if no address can be reached.</exception>
    public static async Task<Socket> Connect(IEnumerable<IPAddress> addresses, int port, CancellationToken cancellation)
    {
        using var end = CancellationTokenSource.CreateLinkedTokenSource(cancellation);
        List<Task<Socket>> attempts = [];
        // IPv6 and IPv4 addresses take turns: a server may have many of each kind, and usually all of one kind fail.
        var kinds = addresses.GroupBy(static address => address.AddressFamily);
        var numbered = kinds.SelectMany(static kind => kind.Index());
        foreach (var (_, address) in numbered.OrderBy(static entry => entry.Index))
        {
            var reachable = address.IsIPv4MappedToIPv6 ? address.MapToIPv4() : address;
            attempts.Add(Connect(new IPEndPoint(reachable, port), end));
            await Task.WhenAny(attempts[^1], Task.Delay(s_nextAttemptDelay, end.Token)).ConfigureAwait(false);
            if (end.IsCancellationRequested) break;
        }
        await Task.WhenAll((IEnumerable<Task>)attempts).ConfigureAwait(ConfigureAwaitOptions.SuppressThrowing);
        var connections = attempts.FindAll(static attempt => attempt.IsCompletedSuccessfully);
        // Several attempts may have succeeded at the same moment. One connection is enough.
        foreach (var unused in connections.Skip(1)) (await unused.ConfigureAwait(false)).Dispose();
        return await connections.FirstOrDefault(attempts[^1]).ConfigureAwait(false);
    }

    private static async Task<Socket> Connect(IPEndPoint address, CancellationTokenSource end)
    {
        var socket = new Socket(address.AddressFamily, SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        try
        {
            await socket.ConnectAsync(address, end.Token).ConfigureAwait(false);
            await end.CancelAsync().ConfigureAwait(false);   // ends the other attempts
            return socket;
        }
        catch
        {
            socket.Dispose();
            throw;
        }
    }
}
