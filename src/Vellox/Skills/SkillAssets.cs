using Kestry.Characters;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Markers;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Skills;

/// <summary>What every skill needs along its trails.</summary>
public abstract class SkillAssetData : SettingsAsset
{
    /// <summary>How the friend walks on the trail.</summary>
    [Authored] private CharacterNavigatorSettings? _characterNavigatorSettings = null;
    /// <summary>Leads back to the trail.</summary>
    [Authored] private AssetReference? _markerTargetReference = null;
    [Authored] private AssetReference? _pathFollowTargetReference = null;
    /// <summary>At the end.</summary>
    [Authored] private VoiceoverResource? _wellDoneVoiceover = null;

    public CharacterNavigatorSettings? CharacterNavigatorSettings => _characterNavigatorSettings == null ? null : _characterNavigatorSettings;
    public AssetReference? MarkerTargetReference => _markerTargetReference;
    public AssetReference? PathFollowTargetReference => _pathFollowTargetReference;
    public VoiceoverResource? WellDoneVoiceover => _wellDoneVoiceover;
}

/// <summary>What the missions of all skills ask of it.</summary>
public interface ISkillAssets : IDisposable
{
    event Action? AssetsLoaded;
    bool IsDoneLoading { get; }
    MarkerTarget? AbandoningMarkerTarget { get; }
    TrailTarget? PathTarget { get; }
    CharacterNavigatorSettings? GetNavigatorSettings();
    void PlayVoiceOver(string voiceoverName);
    /// <summary>Unless it is being said already.</summary>
    void CancelVoiceOver(string voiceoverName);
}

/// <summary>Loads what a skill has, and says its lines.</summary>
public abstract class SkillAssets<TData, TTarget>(string path, string skill) : QuestAssets<TData>(path), ISkillAssets where TData : SkillAssetData where TTarget : TrailTarget
{
    private readonly Dictionary<string, VoiceoverResource> _voiceoverResources = [];

    public override bool IsDoneLoading => AssetData != null && AbandoningMarkerTarget != null && PathTarget != null;
    public MarkerTarget? AbandoningMarkerTarget { get => field == null ? null : field; private set; }
    public TrailTarget? PathTarget { get => field == null ? null : field; private set; }

    protected override void Load(TData data)
    {
        WhenLoaded<MarkerTarget>(data.MarkerTargetReference?.Instantiate(), found => AbandoningMarkerTarget = found);
        Add(data.WellDoneVoiceover);
        WhenLoaded<TTarget>(data.PathFollowTargetReference?.Instantiate(), found => PathTarget = found);
    }

    public CharacterNavigatorSettings? GetNavigatorSettings() => AssetData?.CharacterNavigatorSettings;

    /// <summary>Lines are found by their own names.</summary>
    protected void Add(VoiceoverResource? line)
    {
        if (line != null) _voiceoverResources.TryAdd(line.ResourceName, line);
    }

    public void PlayVoiceOver(string voiceoverName)
    {
        if (_voiceoverResources.TryGetValue(voiceoverName, out var line)) VoiceoverManager.Instance.Play(line);
        else Log.Warning($"The {skill} skill data does not have a voiceover resource with the name of {voiceoverName}.");
    }

    public void CancelVoiceOver(string voiceoverName)
    {
        if (!VoiceoverManager.IsInstanceNull && _voiceoverResources.TryGetValue(voiceoverName, out var line)) VoiceoverManager.Instance.Cancel(line);
    }
}
