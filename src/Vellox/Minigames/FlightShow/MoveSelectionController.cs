using Kestry.UI;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>
/// Puts the aerobatic figures that the player chooses into the slots, from the first slot to the last. They can't be
/// removed again. A figure can be chosen several times.
/// </summary>
public sealed class MoveSelectionController : IUIElement, IDisposable
{
    private readonly MoveDefinition?[] _moves;
    private MoveSelectionHandler? _handler;
    private Panel? _panel;

    /// <param name="handlerPrefabReference">A template with exactly <paramref name="count"/> slots.</param>
    public MoveSelectionController(int count, AssetReference? handlerPrefabReference, Transform? rootTransform)
    {
        _moves = new MoveDefinition?[count];
        if (rootTransform != null)
            Slots = handlerPrefabReference?.Instantiate(Vector3.Zero, Quaternion.Identity, rootTransform);
        Slots?.Completed += OnSlotsLoaded;
    }

    /// <summary>Raised when the last slot has been filled.</summary>
    public event Action? SlotsFilled;
    /// <summary>Raised when the slots have been loaded and can be shown.</summary>
    public event Action? Loaded;
    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;

    internal Handle<SceneObject>? Slots { get; }

    public string ID => nameof(MoveSelectionController);
    public IReadOnlyList<MoveDefinition?> MoveDefinitions => _moves;
    public bool IsLoaded => _handler is not null;
    public bool IsFilled => _moves.Length > 0 && !_moves.Contains(null);

    private void OnSlotsLoaded(Handle<SceneObject> handle)
    {
        if (handle.Result is not { } slots) return;
        _panel = slots.InChildren<Panel>(inactive: true);
        _panel?.Hidden += OnHidden;
        _panel?.Shown += OnShown;
        var handler = slots.Need<MoveSelectionHandler>();
        handler.Refresh(_moves);
        _handler = handler;
        Guard.Raise(Loaded);
    }

    public void Show() => _panel?.Show();
    public void Hide() => _panel?.Hide();

    /// <summary>Puts an aerobatic figure into the first empty slot. Does nothing if all slots are filled.</summary>
    public void AddMove(MoveDefinition move)
    {
        ArgumentNullException.ThrowIfNull(move);
        if (Array.IndexOf(_moves, null) is >= 0 and var index) SetMove(index, move);
    }

    public void SetMove(int index, MoveDefinition move)
    {
        if (index < 0 || index >= _moves.Length) throw new ArgumentException("index is invalid.", nameof(index));
        _moves[index] = move;
        if (IsFilled) Guard.Raise(SlotsFilled);
        _handler?.Refresh(_moves);
    }

    public void Dispose()
    {
        _panel?.Hidden -= OnHidden;
        _panel?.Shown -= OnShown;
        (_handler, _panel) = (null, null);
        Slots?.Release();
        SlotsFilled = Loaded = null;
        Hidden = null;
        Shown = null;
    }

    private void OnHidden(IHideable panel) => Guard.Raise(Hidden, this);
    private void OnShown(IShowable panel) => Guard.Raise(Shown, this);
}
