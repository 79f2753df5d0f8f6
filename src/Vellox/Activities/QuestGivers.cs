using Kestry.Vellox.Trotlings.Proxies;

namespace Kestry.Vellox.Activities;

/// <summary>Loads the NPCs that give quests in a stage. Their looks and voices are random on each visit.</summary>
public sealed class QuestGivers : IDisposable
{
    private readonly List<Handle<SceneObject>> _handles = [];
    private readonly List<TrotlingProxy> _all = [];
    private int _remainingLoadCount;

    /// <summary>The NPCs that were loaded successfully.</summary>
    public IReadOnlyList<TrotlingProxy> All => _all;
    public bool AreLoaded => _handles.Count > 0 && _remainingLoadCount == 0;

    public void Load(AssetReference template, int count, Transform? container, Action onAllLoaded)
    {
        _remainingLoadCount = count;
        for (int i = 0; i < count; i++)
        {
            var handle = template.Instantiate(container);
            _handles.Add(handle);
            handle.WhenDone<TrotlingProxy>(giver =>
            {
                if (giver is not null) Prepare(giver);
                if (--_remainingLoadCount == 0) onAllLoaded();
            });
        }
    }

    /// <summary>
    /// Activates an NPC below the ground, where it stays out of sight until a quest moves it to its position.
    /// </summary>
    private void Prepare(TrotlingProxy giver)
    {
        giver.Transform.LocalPosition = new(0, -10, 0);
        giver.IsInteractive = false;                        // quest givers do not greet the player character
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
