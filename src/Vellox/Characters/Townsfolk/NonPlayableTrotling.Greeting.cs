using Kestry.Core;
using Kestry.Tagging;
using Kestry.Triggers;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Stages;

namespace Kestry.Vellox.Trotlings;

// Somebody comes by, and is greeted.
public sealed partial class NonPlayableTrotling
{
    /// <summary>Seconds from one line to the next.</summary>
    private const float Cooldown = 5;

    private double? _interactionTimestamp;

    /// <summary>A ball that rolls past isn't greeted.</summary>
    private void OnEntered(IIntersectionTrigger trigger, SceneObject other)
    {
        if (other.Get<GameObjectTags>()?.Contains(StageTags.PlayerCharacter) == true) Interact();
    }

    public void Interact()
    {
        if (_interactionTimestamp is { } last && Clock.Time < last + Cooldown) return;
        if (!IsChildBusy) _speech?.StartSpeaking();
    }

    private static bool IsChildBusy => !StageVisibility.CanPlayVoiceover || CharacterUtilities.IsControlsLocked || CoreServices.Get<IActivitiesService>() is { IsMissionActive: true };

    /// <summary>Who was drowned out may greet again at once.</summary>
    private void OnSpeechStarted(TrotlingSpeech speech)
    {
        _interactionTimestamp = Clock.Time;
        _animator?.StartSpeaking();
        if (_emotes != null) _emotes.ShowSpeechBubble(speech.TopicImage);
    }

    private void OnSpeechStopped(TrotlingSpeech speech)
    {
        if (Object.ActiveInHierarchy) _animator?.StopSpeaking();              // a body out of sight has forgotten it, and would stop at the next line
        if (_emotes != null) _emotes.HideSpeechBubble();
    }

    private void ForgetSpeech()
    {
        if (_speech is null) return;
        _speech.Started -= OnSpeechStarted;
        _speech.Stopped -= OnSpeechStopped;
        _speech = null;
    }
}
