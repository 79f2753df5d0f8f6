using Kestry.Configurations;
using Kestry.Flow;
using Kestry.Saving;
using Kestry.UI;

namespace Pairs;

/// <summary>Each picture lies there twice. Who has found all pairs is dealt new ones. What is found stays so, also when the program ends.</summary>
public sealed class Table : View
{
    public const string Won = "Pairs_Won";
    private const string Cards = "Pairs_Cards";

    [Authored] private Sprite[] _pictures = [];
    [Authored] private KUIText? _won = null;

    private readonly List<Card> cards = [], open = [];
    private PairsConfiguration? tuning;

    protected override void OnWake()
    {
        base.OnWake();
        tuning = DynamicConfiguration.Create<PairsConfiguration>();
        tuning.Load();
        Object.AllInChildren(cards);
        foreach (var card in cards) card.Tapped += Turn;
        Lay(SaveManager.Instance.Load(Cards, "")!);
    }

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        Objects.Destroy(tuning);
    }

    /// <param name="deal">A letter for each card: a small one lies on its face, a capital was found. Of another length, the cards are dealt anew.</param>
    private void Lay(string deal)
    {
        if (deal.Length != cards.Count) deal = string.Concat(Enumerable.Range(0, cards.Count).Select(static i => (char)('a' + i / 2)).OrderBy(static _ => Dice.Value));
        foreach (var (card, letter) in cards.Zip(deal)) card.Lay(char.ToLowerInvariant(letter), _pictures[char.ToLowerInvariant(letter) - 'a'], char.IsUpper(letter));
        _won!.Value = SaveManager.Instance.Load(Won, 0).ToString();
    }

    private void Turn(Card card)
    {
        if (card.IsUp || open.Count == 2) return;
        card.IsUp = true;
        open.Add(card);
        if (open.Count == 2) StartTask(Compare());
    }

    private IEnumerator Compare()
    {
        bool isPair = open[0].Picture == open[1].Picture, isWon = cards.TrueForAll(static card => card.IsUp);
        if (isPair) Keep(isWon);
        if (!isPair || isWon) yield return Wait.Seconds(tuning!.SecondsToLook);
        if (!isPair) open.ForEach(static card => card.IsUp = false);
        open.Clear();
        if (isWon) Lay("");
    }

    private void Keep(bool isWon)
    {
        var saved = SaveManager.Instance;
        saved.Save(Cards, isWon ? "" : string.Concat(cards.Select(static card => card.IsUp ? char.ToUpperInvariant(card.Picture) : card.Picture)));
        if (isWon) saved.Save(Won, saved.Load(Won, 0) + 1);
    }
}
