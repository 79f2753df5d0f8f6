using Kestry.UI;

namespace Kestry.Settings;

/// <summary>The row to reset the game.</summary>
/// <remarks>Only shown if the app has set <see cref="SettingsConfiguration.ResetHandler"/>.</remarks>
public sealed class ResetSection : SettingsSection
{
    [Authored] private KUIButton? _resetButton = null;

    protected override bool IsSectionEnabled() =>
        base.IsSectionEnabled() && SettingsConfiguration.ResetHandler is not null;

    protected override void RegisterDelegates()
    {
        base.RegisterDelegates();
        if (_resetButton != null) _resetButton.Released += OnResetButtonReleased;
    }

    protected override void UnregisterDelegates()
    {
        base.UnregisterDelegates();
        if (_resetButton != null) _resetButton.Released -= OnResetButtonReleased;
    }

    private static void OnResetButtonReleased(IKUIButton button) =>
        SettingsConfiguration.ResetHandler?.ShowConfirmationPrompt();
}
