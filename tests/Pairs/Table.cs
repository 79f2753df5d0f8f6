using Kestry.Configurations;
using Kestry.Flow;
using Kestry.Saving;
using Kestry.UI;

namespace Pairs;

/// <summary>The card game: each picture is on two cards.</summary>
/// <remarks>Progress is saved. When all pairs have been found, the cards are dealt again.</remarks>
public sealed class Table : View
{
    public const string Won = "Pairs_Won";
    private const string Cards = "Pairs_Cards";

    [Authored] private Sprite[] _pictures = [];
    [Authored] private KUIText? _won = null;

    private readonly List<Card> _cards = [], _turned = [];
    private PairsConfiguration? _tuning;

    protected override void OnWake()
    {
        base.OnWake();
        _tuning = DynamicConfiguration.Create<PairsConfiguration>();
        _tuning.Load();
        Object.AllInChildren(_cards);
        foreach (var card in _cards) card.Tapped += Turn;
        Lay(SaveManager.Instance.Load(Cards, "")!);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Objects.Destroy(_tuning);
    }

    /// <param name="deal">
    /// A letter for each card, in upper case if its pair was found. If the number of letters is wrong, the cards are
    /// dealt again.
    /// </param>
    private void Lay(string deal)
    {
        if (deal.Length != _cards.Count)
        {
            var letters = Enumerable.Range(0, _cards.Count).Select(static i => (char)('a' + i / 2));
            deal = string.Concat(letters.OrderBy(static _ => Dice.Value));
        }
        foreach (var (card, letter) in _cards.Zip(deal))
        {
            char picture = char.ToLowerInvariant(letter);
            card.Lay(picture, _pictures[picture - 'a'], char.IsUpper(letter));
        }
        _won!.Value = SaveManager.Instance.Load(Won, 0).ToString();
    }

    private void Turn(Card card)
    {
        if (card.IsUp || _turned.Count == 2) return;
        card.IsUp = true;
        _turned.Add(card);
        if (_turned.Count == 2) StartTask(Compare());
    }

    private IEnumerator Compare()
    {
        bool isPair = _turned[0].Picture == _turned[1].Picture, isWon = _cards.TrueForAll(static card => card.IsUp);
        if (isPair) SaveProgress(isWon);
        if (!isPair || isWon) yield return Wait.Seconds(_tuning!.SecondsToLook);
        if (!isPair) _turned.ForEach(static card => card.IsUp = false);
        _turned.Clear();
        if (isWon) Lay("");
    }

    private void SaveProgress(bool isWon)
    {
        var saved = SaveManager.Instance;
        var cards = _cards.Select(static card => card.IsUp ? char.ToUpperInvariant(card.Picture) : card.Picture);
        saved.Save(Cards, isWon ? "" : string.Concat(cards));
        if (isWon) saved.Save(Won, saved.Load(Won, 0) + 1);
    }
}
