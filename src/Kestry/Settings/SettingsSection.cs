using Kestry.UI;

namespace Kestry.Settings;

/// <summary>A row of the settings. Remote configuration can hide it by its ID.</summary>
public class SettingsSection : KUIExpandableSection, ISettingsConfigurable, IKUIStylable
{
    [Authored] protected KUIImage? Background;
    [Authored] protected KUIText? Label;
    /// <summary>The object to deactivate when this section of the settings is hidden.</summary>
    [Authored] protected LayoutRect? SectionContainer;
    [Authored] protected string SectionId = "";

    private SettingsConfiguration? _configuration;

    internal string RowId => SectionId;

    public virtual SettingsConfiguration Configuration { set => SetConfiguration(value); }

    public virtual KUIStyleResource? Style
    {
        set
        {
            if (value == null) return;
            if (Background != null) Background.Color = value.NeutralColor;
            if (Label != null) Label.Color = value.ButtonTextColors.Normal;
        }
    }

    protected override void OnEnabled()
    {
        base.OnEnabled();
        RegisterDelegates();
    }

    protected override void OnDisabled()
    {
        base.OnDisabled();
        UnregisterDelegates();
    }

    public virtual void UpdateEnabledStatus() => SetSectionActive(IsSectionEnabled());

    protected virtual void Initialize(SettingsConfiguration configuration) { }
    protected virtual void RegisterDelegates() { }
    protected virtual void UnregisterDelegates() { }
    protected virtual bool IsSectionEnabled() =>
        _configuration is not null && _configuration.IsSectionEnabled(SectionId);

    protected virtual void SetConfiguration(SettingsConfiguration configuration)
    {
        _configuration = configuration;
        UpdateEnabledStatus();
        if (IsSectionEnabled()) Initialize(configuration);
    }

    public void SetSectionActive(bool isActive)
    {
        if (SectionContainer != null) SectionContainer.Object.SetActive(isActive);
    }
}
