using System.Reflection;

namespace Kestry.Tests;

public sealed class CopyTests
{
    /// <summary>Copies one component of each type after it has been active for a while.</summary>
    /// <remarks>All of its authored fields are set.</remarks>
    [Fact]
    public void Copy_of_a_component_behaves_like_the_original()
    {
        var differences = new List<string>();
        using (new Play()) { }                               // registers all types
        foreach (var type in KnownTypes.FindAll(typeof(Component)))
        {
            if (type.Assembly == GetType().Assembly || type.IsAssignableTo(typeof(Transform))) continue;
            if (type.GetConstructor([]) is null) continue;
            using var play = new Play().ExpectErrors();      // some components log errors if others are missing
            Objects.New("Camera").Add<Camera>().IsMain = true;
            Objects.New("Events").Add<EventSystem>();
            var template = Objects.NewTemplate("Thing", layoutRectangle: true);
            SetAuthoredFields(template.Add(type), depth: 0);
            var found = new CopyComparison(play, template).Compare();
            differences.AddRange(found.Select(difference => $"{type.Name}{difference}"));
        }
        Assert.True(differences.Count == 0, string.Join('\n', differences));
    }

    private static void SetAuthoredFields(Component component, int depth)
    {
        foreach (var member in CopyComparison.Authored(component.GetType()))
        {
            var current = CopyComparison.Read(member, component);
            if (current is not (null or "" or System.Collections.ICollection { Count: 0 })) continue;
            if (member is FieldInfo field)
                field.SetValue(component, CreateValue(field.FieldType, member.Name, component, depth));
            else if (member is PropertyInfo property)
                property.SetValue(component, CreateValue(property.PropertyType, member.Name, component, depth));
        }
    }

    private static object? CreateValue(Type type, string name, Component component, int depth)
    {
        if (type == typeof(string)) return "Word";
        if (type.IsArray) return Array.CreateInstance(type.GetElementType()!, 0);
        if (type.IsGenericType && type.GetGenericTypeDefinition() == typeof(List<>))
        {
            var list = (System.Collections.IList)Activator.CreateInstance(type)!;
            for (int i = 0; i < 2; i++)
                if (CreateValue(type.GenericTypeArguments[0], name + i, component, depth) is { } item) list.Add(item);
            return list;
        }
        bool isObject = type == typeof(SceneObject) || type.IsAssignableTo(typeof(Component));
        if (depth > 1 || type.IsAbstract || !isObject) return null;
        var child = Objects.NewTemplate(name, layoutRectangle: true);
        child.Transform.SetParent(component.Transform, keepWorld: false);
        if (type.IsAssignableFrom(typeof(LayoutRect))) return child.Transform;
        var part = type == typeof(SceneObject) ? child.Add<Text>() : child.Add(type);
        SetAuthoredFields(part, depth + 1);
        return type == typeof(SceneObject) ? child : part;
    }
}
