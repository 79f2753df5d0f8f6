namespace Kestry.Animations;

/// <summary>The name of an animator parameter, and the hash that is computed from it.</summary>
/// <remarks>Only the name is stored.</remarks>
public sealed class AnimatorParameter
{
    static AnimatorParameter() => Values.Register(static text => new AnimatorParameter(text));

    public AnimatorParameter() => _name = "";

    public AnimatorParameter(string name)
    {
        ArgumentNullException.ThrowIfNull(name);
        _name = name;
    }

    [Authored]
    private string _name
    {
        get;
        set
        {
            field = value;
            Hash = Animator.Hash(value);
        }
    }

    public string Name { get => _name; set => _name = value; }
    public int Hash { get; private set; }

    public static implicit operator int(AnimatorParameter parameter) => parameter.Hash;
}
