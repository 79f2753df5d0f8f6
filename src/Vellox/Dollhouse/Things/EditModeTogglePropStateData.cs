using Kestry.Audio;

namespace Kestry.Vellox.Props;

/// <summary>What is so in one state of a thing.</summary>
public interface IEditModeTogglePropStateData
{
    void OnEnter();
    void OnExit();
}

/// <summary>What is seen then.</summary>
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

/// <summary>And how it moves.</summary>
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

/// <summary>And what runs.</summary>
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

/// <summary>And what flies off, and is heard, when it begins.</summary>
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
