using System.Reflection;

namespace Kestry.Tests;

public sealed class CopyTests
{
    /// <summary>Each kind of component has a copy made of it after it has lived for a while, with all that content could give it.</summary>
    [Fact]
    public void A_copy_does_as_the_first_one()
    {
        var found = new List<string>();
        using (new Play()) { }                               // knows all types
        foreach (var type in KnownTypes.FindAll(typeof(Component)))
        {
            if (type.Assembly == GetType().Assembly || type.IsAssignableTo(typeof(Transform)) || type.GetConstructor([]) is null) continue;
            using var play = new Play().ExpectErrors();      // not all can stand alone
            Objects.New("Camera").Add<Camera>().IsMain = true;
            Objects.New("Events").Add<EventSystem>();
            var template = Objects.NewTemplate("Thing", layoutRectangle: true);
            Furnish(template.Add(type), depth: 0);
            found.AddRange(new CopyComparison(play, template).Compare().Select(difference => $"{type.Name}{difference}"));
        }
        Assert.True(found.Count == 0, string.Join('\n', found));
    }

    private static void Furnish(Component one, int depth)
    {
        foreach (var member in CopyComparison.Authored(one.GetType()))
        {
            if (CopyComparison.Read(member, one) is not (null or "" or System.Collections.ICollection { Count: 0 })) continue;
            if (member is FieldInfo field) field.SetValue(one, Make(field.FieldType, member.Name, one, depth));
            else if (member is PropertyInfo property) property.SetValue(one, Make(property.PropertyType, member.Name, one, depth));
        }
    }

    private static object? Make(Type type, string name, Component one, int depth)
    {
        if (type == typeof(string)) return "Word";
        if (type.IsArray) return Array.CreateInstance(type.GetElementType()!, 0);
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>))
        {
            var list = (System.Collections.IList)Activator.CreateInstance(type)!;
            for (int i = 0; i < 2; i++)
                if (Make(type.GenericTypeArguments[0], name + i, one, depth) is { } item) list.Add(item);
            return list;
        }
        if (depth > 1 || type.IsAbstract || type != typeof(SceneObject) && !type.IsAssignableTo(typeof(Component))) return null;
        var child = Objects.NewTemplate(name, layoutRectangle: true);
        child.Transform.SetParent(one.Transform, keepWorld: false);
        if (type.IsAssignableFrom(typeof(LayoutRect))) return child.Transform;
        var part = type == typeof(SceneObject) ? child.Add<Text>() : child.Add(type);
        Furnish(part, depth + 1);
        return type == typeof(SceneObject) ? child : part;
    }
}
