using Kestry.Characters;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Markers;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Skills;

/// <summary>References to the assets that every skill needs for its trails.</summary>
public abstract class SkillAssetData : SettingsAsset
{
    /// <summary>Navigator settings of the character while it follows a trail.</summary>
    [Authored] private CharacterNavigatorSettings? _characterNavigatorSettings = null;
    /// <summary>The marker that leads the player back to the trail.</summary>
    [Authored] private AssetReference? _markerTargetReference = null;
    /// <summary>Template with the <see cref="TrailTarget"/> of the skill.</summary>
    [Authored] private AssetReference? _pathFollowTargetReference = null;
    /// <summary>Played when the mission has been completed.</summary>
    [Authored] private VoiceoverResource? _wellDoneVoiceover = null;

    public CharacterNavigatorSettings? CharacterNavigatorSettings => _characterNavigatorSettings.OrNull();
    public AssetReference? MarkerTargetReference => _markerTargetReference;
    public AssetReference? PathFollowTargetReference => _pathFollowTargetReference;
    public VoiceoverResource? WellDoneVoiceover => _wellDoneVoiceover;
}

/// <summary>The members of <see cref="SkillAssets{TData, TTarget}"/> that <see cref="SkillMission"/> uses.</summary>
public interface ISkillAssets : IDisposable
{
    event Action? AssetsLoaded;
    bool IsDoneLoading { get; }
    MarkerTarget? AbandoningMarkerTarget { get; }
    TrailTarget? PathTarget { get; }
    CharacterNavigatorSettings? GetNavigatorSettings();
    void PlayVoiceOver(string voiceoverName);
    /// <summary>Cancels a voiceover that is waiting to be played.</summary>
    /// <remarks>Has no effect on a voiceover that is already playing.</remarks>
    void CancelVoiceOver(string voiceoverName);
}

/// <summary>Loads the assets of a skill, and plays its voiceovers.</summary>
public abstract class SkillAssets<TData, TTarget>(string path, string skill)
    : QuestAssets<TData>(path), ISkillAssets where TData : SkillAssetData where TTarget : TrailTarget
{
    private readonly Dictionary<string, VoiceoverResource> _voiceoverResources = [];

    public override bool IsDoneLoading => AssetData != null && AbandoningMarkerTarget != null && PathTarget != null;
    public MarkerTarget? AbandoningMarkerTarget { get => field.OrNull(); private set; }
    public TrailTarget? PathTarget { get => field.OrNull(); private set; }

    protected override void Load(TData data)
    {
        var markerTarget = data.MarkerTargetReference?.Instantiate();
        WhenLoaded<MarkerTarget>(markerTarget, component => AbandoningMarkerTarget = component);
        Add(data.WellDoneVoiceover);
        WhenLoaded<TTarget>(data.PathFollowTargetReference?.Instantiate(), component => PathTarget = component);
    }

    public CharacterNavigatorSettings? GetNavigatorSettings() => AssetData?.CharacterNavigatorSettings;

    /// <summary>Adds a voiceover, which can then be played by its resource name.</summary>
    protected void Add(VoiceoverResource? voiceover)
    {
        if (voiceover != null) _voiceoverResources.TryAdd(voiceover.ResourceName, voiceover);
    }

    public void PlayVoiceOver(string voiceoverName)
    {
        if (_voiceoverResources.TryGetValue(voiceoverName, out var voiceover))
            VoiceoverManager.Instance.Play(voiceover);
        else
            Log.Warning($"The {skill} skill data does not have a voiceover resource with the name of {voiceoverName}.");
    }

    public void CancelVoiceOver(string voiceoverName)
    {
        if (!VoiceoverManager.IsInstanceNull && _voiceoverResources.TryGetValue(voiceoverName, out var voiceover))
            VoiceoverManager.Instance.Cancel(voiceover);
    }
}
