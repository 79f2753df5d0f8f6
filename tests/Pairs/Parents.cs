using Kestry.Flow;
using Kestry.Saving;
using Kestry.UI;

namespace Pairs;

/// <summary>The view for parents. Displays how many games were won, and can reset this number.</summary>
public sealed class Parents : View
{
    [Authored] private KUIText? _won = null;

    protected override void OnWake()
    {
        base.OnWake();
        Show();
    }

    /// <summary>Resets the number of games that were won. Called by a button in the scene.</summary>
    private void BeginAnew()
    {
        SaveManager.Instance.Save(Table.Won, 0);
        Show();
    }

    private void Show() => _won!.Value = SaveManager.Instance.Load(Table.Won, 0).ToString();
}
