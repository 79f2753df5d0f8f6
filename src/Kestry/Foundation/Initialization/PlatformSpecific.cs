namespace Kestry.Initialization;

/// <summary>One value for each app store.</summary>
/// <remarks><see cref="Value"/> is the one for Google Play, because this app is built for that store.</remarks>
public abstract class PlatformSpecific<T>
{
    [Authored] private T? _amazon;
    [Authored] private T? _apple;
    [Authored] private T? _googlePlay;
    [Authored] private T? _standalone;

    protected PlatformSpecific() { }
    protected PlatformSpecific(T value) => _amazon = _apple = _googlePlay = _standalone = value;

    public T? Value
    {
        get => GetValue();
        set => SetValue(value);
    }

    public T? GetValue() => _googlePlay;
    public void SetValue(T? value) => _googlePlay = value;
}

public sealed class PlatformSpecificString : PlatformSpecific<string>
{
    public PlatformSpecificString() { }
    public PlatformSpecificString(string value) : base(value) { }
}
