namespace Kestry.Patterns.Observer;

/// <summary>Base class for components that notify registered observers, for example of their events.</summary>
public class Subject : Component, ISubject
{
    private BaseSubject? _baseSubject;

    private BaseSubject Base => _baseSubject ??= new BaseSubject(this);

    /// <summary>True once an observer has registered. Until then, notifications do not have to be created.</summary>
    protected bool HasBeenObserved => _baseSubject is not null;

    public void RegisterObserver(IObserver observer) => Base.RegisterObserver(observer);
    public void UnregisterObserver(IObserver observer) => Base.UnregisterObserver(observer);
    public virtual void NotifyObservers(object? args) => _baseSubject?.NotifyObservers(args);

    protected override void OnDestroyed() => _baseSubject = null;
}

/// <summary>Base class for components that observe others.</summary>
/// <remarks>Registers itself with all subjects in its SubjectsList when it starts.</remarks>
public class Observer : Component, IObserver
{
    [Authored] protected List<Subject?>? SubjectsList = null;

    protected override void OnStart() => RegisterSubjectsList();

    protected override void OnDestroyed() => SubjectsList = null;

    public virtual void OnNotify(ISubject subject, object? args) { }

    public virtual void RegisterSubjectsList()
    {
        foreach (var subject in SubjectsList ?? [])
            if (subject != null) subject.RegisterObserver(this);
    }
}

/// <summary>A component that can be observed, and also observes all subjects in its SubjectsList.</summary>
public class SubjectObserver : Subject, IObserver
{
    [Authored] protected List<Subject?>? SubjectsList = [];

    protected override void OnStart() => RegisterSubjectsList();

    protected override void OnDestroyed()
    {
        base.OnDestroyed();
        SubjectsList = null;
    }

    public virtual void OnNotify(ISubject subject, object? args) { }

    public virtual void RegisterSubjectsList()
    {
        foreach (var subject in SubjectsList ?? [])
            if (subject != null) subject.RegisterObserver(this);
    }
}
