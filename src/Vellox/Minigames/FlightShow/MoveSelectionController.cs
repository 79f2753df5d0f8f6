using Kestry.UI;
using Kestry.Vellox.UI;

namespace Kestry.Vellox.Minigames.FlightShow;

/// <summary>Puts the chosen figures into the slots, one after the other. What lies in a slot stays there; a figure may be chosen again.</summary>
public sealed class MoveSelectionController : IUIElement, IDisposable
{
    private readonly MoveDefinition?[] _moves;
    private readonly MoveSelectionHandler _handler;
    private readonly Panel _panel;

    /// <summary>Once, with the last one.</summary>
    public event Action? SlotsFilled;
    public event Action<IHideable>? Hidden;
    public event Action<IShowable>? Shown;

    public MoveSelectionController(int count, MoveSelectionHandler handler, Panel panel)
    {
        (_moves, _handler, _panel) = (new MoveDefinition?[count], handler, panel);
        panel.Hidden += OnHidden;
        panel.Shown += OnShown;
        handler.Refresh(_moves);
    }

    public string ID => nameof(MoveSelectionController);
    public IReadOnlyList<MoveDefinition?> MoveDefinitions => _moves;
    public bool IsFilled => _moves.Length > 0 && !_moves.Contains(null);

    public void Show() => _panel.Show();
    public void Hide() => _panel.Hide();

    /// <summary>Into the first empty slot; without one, nothing happens.</summary>
    public void AddMove(MoveDefinition move)
    {
        ArgumentNullException.ThrowIfNull(move);
        if (Array.IndexOf(_moves, null) is >= 0 and var index) SetMove(index, move);
    }

    public void SetMove(int index, MoveDefinition move)
    {
        if (index < 0 || index >= _moves.Length) throw new ArgumentException("index is invalid.", nameof(index));
        _moves[index] = move;
        if (IsFilled) SlotsFilled?.Invoke();
        _handler.Refresh(_moves);
    }

    public void Dispose()
    {
        _panel.Hidden -= OnHidden;
        _panel.Shown -= OnShown;
        SlotsFilled = null;
        Hidden = null;
        Shown = null;
    }

    private void OnHidden(IHideable panel) => Hidden?.Invoke(this);
    private void OnShown(IShowable panel) => Shown?.Invoke(this);
}
