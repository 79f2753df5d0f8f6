namespace Kestry.Tagging;

/// <summary>A name for objects that code looks for.</summary>
[Known]
public class Tag
{
    public string Value { get; set; }
    public bool IsReadOnly { get; set; }

    public Tag() : this("") { }

    public Tag(string value)
    {
        ArgumentNullException.ThrowIfNull(value);
        Value = value;
    }
}
