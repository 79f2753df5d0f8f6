using Kestry.Audio;

namespace Kestry.Vellox.Props;

/// <summary>Defines what happens when a prop enters or leaves one of its states.</summary>
public interface IEditModeTogglePropStateData
{
    void OnEnter();
    void OnExit();
}

/// <summary>Belongs to one of the states of a prop.</summary>
/// <remarks>Shows some objects and hides others when the prop enters this state.</remarks>
public class EditModeTogglePropStateData : Component, IEditModeTogglePropStateData
{
    [Authored] private List<SceneObject> _objectsToShow = [], _objectsToHide = [];

    public virtual void OnEnter()
    {
        foreach (var shown in _objectsToShow) shown.SetActive(true);
        foreach (var hidden in _objectsToHide) hidden.SetActive(false);
    }

    public virtual void OnExit() { }
}

/// <summary>Like the base class, but also sets animator triggers when the state is entered and left.</summary>
public sealed class EditModeTogglePropStateData_Animation : EditModeTogglePropStateData
{
    [Authored] private Animator? _animator = null;
    [Authored] private string _enterTrigger = "", _exitTrigger = "";

    public override void OnEnter()
    {
        base.OnEnter();
        if (_enterTrigger.Length > 0) _animator?.SetTrigger(_enterTrigger);
    }

    public override void OnExit()
    {
        if (_exitTrigger.Length > 0) _animator?.SetTrigger(_exitTrigger);
    }
}

/// <summary>Like the base class, but also enables components as long as the state lasts.</summary>
public sealed class EditModeTogglePropStateData_Behaviour : EditModeTogglePropStateData
{
    [Authored] private List<Component> _behavioursToEnable = [];

    public override void OnEnter()
    {
        base.OnEnter();
        foreach (var behaviour in _behavioursToEnable) behaviour.Enabled = true;
    }

    public override void OnExit()
    {
        foreach (var behaviour in _behavioursToEnable) behaviour.Enabled = false;
    }
}

/// <summary>Like the base class, but also emits particles and plays a sound when the state is entered.</summary>
public sealed class EditModeTogglePropStateData_Particle : EditModeTogglePropStateData
{
    [Authored] private List<ParticleSystem> _particlesToPlay = [];
    [Authored] private AudioClip? _particlePlayedSFX = null;

    public override void OnEnter()
    {
        base.OnEnter();
        foreach (var particles in _particlesToPlay) particles.Play();
        if (_particlePlayedSFX is { } sound && !AudioManager.IsInstanceNull) AudioManager.Instance.PlaySFX(sound);
    }
}
