using Kestry.Core;
using Kestry.Tagging;
using Kestry.Triggers;
using Kestry.Vellox.Activities;
using Kestry.Vellox.Audio;
using Kestry.Vellox.Characters;
using Kestry.Vellox.Stages;
using Kestry.Voiceovers;

namespace Kestry.Vellox.Trotlings;

// Greets the player character when it comes near.
public sealed partial class NonPlayableTrotling
{
    /// <summary>Minimum time in seconds from the start of one greeting to the next.</summary>
    private const float Cooldown = 5;

    private double? _interactionTimestamp;

    /// <summary>Only greets the player character, and not a ball that rolls past.</summary>
    private void OnEntered(IIntersectionTrigger trigger, SceneObject other)
    {
        if (other.Get<GameObjectTags>()?.Contains(StageTags.PlayerCharacter) == true) Interact();
    }

    /// <summary>
    /// Greets the player character, unless the player is busy, has not responded to the last reminders, or was greeted
    /// a moment ago.
    /// </summary>
    public void Interact()
    {
        if (_interactionTimestamp is { } last && Clock.Time < last + Cooldown) return;
        // While another voiceover is playing, a greeting would not be heard, but count as used. So the others would be
        // repeated sooner.
        if (!IsPlayerBusy && !ReminderLimit.IsReached && !VoiceoverManager.Instance.IsPlaying) _speech?.StartSpeaking();
    }

    private static bool IsPlayerBusy =>
        !StageVisibility.CanPlayVoiceover
        || CharacterUtilities.IsControlsLocked
        || CoreServices.Get<IActivitiesService>() is { IsMissionActive: true };

    /// <summary>
    /// Starts the cooldown when the greeting is audible, not when it is requested. If another voiceover has prevented
    /// the greeting, the NPC can therefore try again immediately.
    /// </summary>
    private void OnSpeechStarted(TrotlingSpeech speech)
    {
        _interactionTimestamp = Clock.Time;
        _animator?.StartSpeaking();
        if (_emotes != null) _emotes.ShowSpeechBubble(speech.TopicImage);
    }

    private void OnSpeechStopped(TrotlingSpeech speech)
    {
        // If the object is inactive, its animator has been reset, so the speaking animation has already ended.
        // A trigger that is set now would stay set, and stop the speaking animation of the next greeting.
        if (Object.ActiveInHierarchy) _animator?.StopSpeaking();
        if (_emotes != null) _emotes.HideSpeechBubble();
    }

    private void ReleaseSpeech()
    {
        if (_speech is null) return;
        _speech.Started -= OnSpeechStarted;
        _speech.Stopped -= OnSpeechStopped;
        _speech = null;
    }
}
