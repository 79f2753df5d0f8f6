using Kestry.Attachments;
using Kestry.Proxies;

namespace Kestry.Characters;

/// <summary>An attachment for a body.</summary>
/// <remarks>Its asset is loaded when it is attached, and unloaded when it is detached.</remarks>
public class CharacterAttachment : Attachment
{
    [Authored] private ObjectProxy? _proxy = null;

    /// <summary>Raised when the asset of this attachment has been loaded and is shown.</summary>
    public event Action<CharacterAttachment>? Activated;

    public T? GetProxyComponent<T>() where T : class => _proxy.OrNull()?.Object.InChildren<T>(inactive: true);

    protected override void OnFieldsRestored() => _proxy ??= Get<ObjectProxy>();

    protected override void OnEnabled()
    {
        if (_proxy == null) return;
        if (_proxy.IsActive) OnProxyActivated(_proxy);
        else _proxy.Activated += OnProxyActivated;
    }

    protected override void OnDisabled()
    {
        if (_proxy is not null) _proxy.Activated -= OnProxyActivated;
    }

    public override void OnAttached()
    {
        if (_proxy != null)
        {
            _proxy.LoadAssets();
            _proxy.Activate();
        }
        base.OnAttached();
    }

    public override void OnDetached()
    {
        if (_proxy != null)
        {
            _proxy.Deactivate();
            _proxy.UnloadAssets();
        }
        base.OnDetached();
    }

    private void OnProxyActivated(ObjectProxy proxy)
    {
        ArgumentNullException.ThrowIfNull(proxy);
        Guard.Raise(Activated, this);
    }
}
