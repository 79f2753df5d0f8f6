using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities;

/// <summary>Those of a place who have something to ask. Who they are is drawn anew on each visit.</summary>
public sealed class QuestGivers : IDisposable
{
    private readonly List<Handle<SceneObject>> _handles = [];
    private readonly List<TrotlingProxy> _all = [];
    private int _remainingLoadCount;

    /// <summary>Those who could come.</summary>
    public IReadOnlyList<TrotlingProxy> All => _all;
    public bool AreLoaded => _handles.Count > 0 && _remainingLoadCount == 0;

    public void Load(AssetReference template, int count, Transform? container, Action whenAllAreThere)
    {
        _remainingLoadCount = count;
        for (int i = 0; i < count; i++)
        {
            var handle = template.Instantiate(container);
            _handles.Add(handle);
            handle.WhenDone<TrotlingProxy>(giver =>
            {
                if (giver is not null) Welcome(giver);
                if (--_remainingLoadCount == 0) whenAllAreThere();
            });
        }
    }

    /// <summary>Out of sight until somebody puts them into their place.</summary>
    private void Welcome(TrotlingProxy giver)
    {
        giver.Transform.LocalPosition = new(0, -10, 0);
        giver.IsInteractive = false;                        // who has something to ask does not greet
        giver.LoadAssets();
        giver.Activate();
        _all.Add(giver);
    }

    public void Dispose()
    {
        foreach (var handle in _handles) handle.Release();
        _handles.Clear();
    }
}
