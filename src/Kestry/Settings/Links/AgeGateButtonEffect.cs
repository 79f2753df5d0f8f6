using Kestry.AgeGates;
using Kestry.UI;

namespace Kestry.Settings;

/// <summary>Shows an age gate when a button of the settings is tapped.</summary>
/// <remarks>Subclasses define what happens after the gate has been passed.</remarks>
public class AgeGateButtonEffect : KUIButtonEffect, ISettingsConfigurable
{
    [Authored] private AgeGateChallengeType _challengeType = AgeGateChallengeType.Default;
    /// <summary>Whether the age gate says that the player is about to leave the game.</summary>
    [Authored] private bool _showLeavingAgeGate = true;
    [Authored] private bool _useAgeGate = true;

    private SettingsConfiguration? _configuration;

    public virtual SettingsConfiguration Configuration { set => _configuration = value ?? _configuration; }

    protected SettingsConfiguration? Settings => _configuration ?? SettingsInitializer.Configuration;
    protected bool UseAgeGate { get => _useAgeGate; set => _useAgeGate = value; }

    protected override void OnButtonReleased(IKUIButton button)
    {
        base.OnButtonReleased(button);
        if (!ArePreconditionsSatisfied()) return;
        if (!_useAgeGate)
        {
            OnAgeGateSuccess();
            return;
        }
        var gate = new AgeGateBuilder { ChallengeType = _challengeType, ShowLeavingAgeGate = _showLeavingAgeGate };
        gate.Cancelled += OnAgeGateCancellation;
        gate.Failed += OnAgeGateFailure;
        gate.Succeeded += OnAgeGateSuccess;
        gate.ShowAgeGate();
    }

    protected override void OnConfigurationUpdated(KestryUIConfiguration configuration)
    {
        base.OnConfigurationUpdated(configuration);
        if (configuration.ButtonEffectsSettings.TryGetValue(ConfigID, out var settings))
            settings.UseAgeGate(ref _useAgeGate);
    }

    protected virtual bool ArePreconditionsSatisfied() => true;
    protected virtual void OnAgeGateCancellation() { }
    protected virtual void OnAgeGateFailure() { }
    protected virtual void OnAgeGateSuccess() { }
}
