using Kestry.Flow;
using Kestry.Saving;
using Kestry.UI;

namespace Pairs;

/// <summary>The page for grown-ups: tells how many games were won, and can begin to count anew.</summary>
public sealed class Parents : View
{
    [Authored] private KUIText? _won = null;

    protected override void OnWake()
    {
        base.OnWake();
        Show();
    }

    /// <summary>A button of the page calls it.</summary>
    private void BeginAnew()
    {
        SaveManager.Instance.Save(Table.Won, 0);
        Show();
    }

    private void Show() => _won!.Value = SaveManager.Instance.Load(Table.Won, 0).ToString();
}
